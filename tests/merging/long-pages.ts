import { mergeTexts } from '../../shared/text/merge-texts'
import { cpuTimeOf } from '../cpu-time'
import { Random } from '../sync/random'
import { type Change, changed, TOP } from './changes'
import { htmlOf, type Part } from './page'
import { Writer } from './writer'

const SIZE = 1_000_000

// How long it takes to put two changes to a page of 1 MB together.
export function costsOfLongPages(): [page: string, milliseconds: number][] {
  const writer = new Writer(new Random(1), 'o')
  const many = (kind: 'paragraphs' | 'bullets' | 'table' | 'all of it') => {
    const parts: Part[] = []
    for (let size = 0; size < SIZE; ) {
      const more = writer.page(kind)
      parts.push(...more)
      size += htmlOf(more).length
    }
    return parts
  }
  const joined = (parts: readonly Part[]): Part[] => {
    const [first] = parts.filter(part => part.parts)
    const same = parts.filter(({ kind }) => kind === first?.kind)
    const rows = same.flatMap(part => part.parts ?? [])
    return first ? [{ ...first, parts: rows }] : []
  }
  const list = joined(many('bullets'))
  const [table] = many('table').filter(({ kind }) => kind === 'table')
  const row = table?.parts?.[0]
  const rows = Array.from({ length: SIZE / 100 }, (_, at) => {
    const cells = Object.entries(row?.cells ?? {}).map(([name]) => [
      name,
      `${(at * 7919) % 99_991}`,
    ])
    return { id: `r${at}`, kind: 'row' as const, cells: Object.fromEntries(cells) }
  })
  const long: Part[] = table ? [{ ...table, parts: rows }] : []
  const column = table?.columns?.[0] ?? ''
  const sort: Change = { kind: 'sort', id: table?.id ?? '', column }
  return [
    ['blocks of all kinds', costOf(many('all of it'))],
    ['paragraphs', costOf(many('paragraphs'))],
    ['one list', costOf(list, list[0]?.id)],
    ['one table', costOf(long, table?.id)],
    ['one table, sorted by one', costOf(long, table?.id, sort)],
  ]
}

// Both ends by one of them, and the middle by the other.
function costOf(page: readonly Part[], list = TOP, ...more: Change[]): number {
  const parts = (list === TOP ? page : page[0]?.parts) ?? []
  const ends = [parts[0], parts.at(-1)].flatMap(part => part?.id ?? [])
  const middle = parts[Math.floor(parts.length / 2)]?.id ?? ''
  const one = changed(
    page,
    ends.map(id => ({ kind: 'delete', id })),
  )
  const other = changed(page, [{ kind: 'delete', id: middle }, ...more])
  const texts = [page, one, other].map(htmlOf) as [string, string, string]
  return Math.round(cpuTimeOf(() => mergeTexts(...texts, 'html')))
}
