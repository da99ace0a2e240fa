import type { Part } from './page'

// A page as the lines, rows and frames in it, in their order.
export interface Entry {
  id: string
  kind: string
  // The kinds of what it stands in.
  where: string
  // One text; of a row one for each column.
  texts: Readonly<Record<string, string>>
  isDone: boolean
  // Holds others, and says nothing itself.
  isFrame: boolean
  around: readonly string[]
  endOf?: string | undefined
  joined?: readonly string[] | undefined
  sortedBy?: string | undefined
}

export function entriesOf(
  parts: readonly Part[],
  where = '',
  around: readonly string[] = [],
): Entry[] {
  return parts.flatMap(part => {
    const { cells, columns = [], endOf, id, isDone = false, joined, kind, text } = part
    const { parts: inside = [], sortedBy } = part
    const path = `${where}/${kind}`
    const isFrame = text === undefined && !cells
    const texts = cells ?? { '': text ?? '' }
    const within = [...around, id]
    const names = columns.map(name => ({
      id: `${id}/${name}`,
      kind: 'name',
      where: `${path}/name`,
      texts: { '': name },
      isDone: false,
      isFrame: false,
      around: within,
    }))
    const entry = { id, kind, where: path, texts, isDone, isFrame, around, endOf, joined, sortedBy }
    return [entry, ...names, ...entriesOf(inside, path, within)]
  })
}

export function isBlank(entry: Entry): boolean {
  return !entry.isFrame && Object.values(entry.texts).every(text => text === '')
}

export function isCode({ where }: Entry): boolean {
  return where.endsWith('/line')
}

export function isSame(one: Entry, other: Entry): boolean {
  return (
    one.where === other.where &&
    one.isDone === other.isDone &&
    one.sortedBy === other.sortedBy &&
    isSameSaying(one, other)
  )
}

// Rows can say the same in other columns.
export function isSameSaying(one: Entry, other: Entry): boolean {
  const names = Object.keys({ ...one.texts, ...other.texts })
  return names.every(name => (one.texts[name] ?? '') === (other.texts[name] ?? ''))
}

export function sayingOf({ texts }: Entry): string {
  return said(Object.entries(texts))
}

export function said(texts: readonly [string, string][]): string {
  return texts
    .toSorted(([one], [other]) => (one < other ? -1 : 1))
    .map(([, text]) => text)
    .filter(Boolean)
    .join(' | ')
}
