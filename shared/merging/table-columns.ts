import { Unmergeable } from './merge-sequences'
import { hasMovedColumns } from './merge-tables'
import type { PagePart } from './page-part'
import type { Heirs } from './part-heirs'

type Texts = readonly [old: PagePart, one: PagePart, other: PagePart]

// Where one column stands in each of the three texts. -1: nowhere.
type Column = readonly [old: number, one: number, other: number]

// One has put columns into a table, or taken some out, while the other wrote in it. Where all three texts get
// the same columns, the new ones empty, each cell has its place again. Null: all have the same ones, or nobody
// can tell which are new or gone.
// `isWanted`: which columns stay though one has deleted them.
export function withSameColumns(
  texts: Texts,
  heirs: readonly [Heirs, Heirs],
  isWanted?: (table: PagePart, column: number) => boolean,
): [string, string, string] | null {
  // A table that one has left as it was becomes the other's.
  const isOpen = ({ html }: PagePart, now: readonly PagePart[]) =>
    isWanted ? now.some(table => table.html !== html) : now.every(table => table.html !== html)
  const found = tablesIn(texts[0], heirs, isOpen).flatMap(tables => {
    const isAlone = ({ html }: PagePart, text: number) =>
      texts[text]!.html.indexOf(html) === texts[text]!.html.lastIndexOf(html)
    const columns = tables.every(isAlone) ? columnsOf(tables, heirs, isWanted) : null
    return columns ? [{ tables, columns }] : []
  })
  if (found.length === 0) return null
  return texts.map(({ html }, text) =>
    found.reduce((page, { tables, columns }) => {
      const now = withColumns(tables, text, columns, heirs)
      return page.replace(tables[text]!.html, () => now)
    }, html),
  ) as [string, string, string]
}

export function hasColumn(table: PagePart | null, old: PagePart, column: number): boolean {
  return !!table && [table, old].every(isEven) && !!originsIn(table, old)?.includes(column)
}

// In all three texts.
function tablesIn(
  part: PagePart,
  heirs: readonly [Heirs, Heirs],
  isOpen: (old: PagePart, now: readonly PagePart[]) => boolean,
): Texts[] {
  return part.kids.flatMap((old): Texts[] => {
    const [one, other] = heirs.map(each => each.heirOf(old))
    if (!one || !other || !isOpen(old, [one, other])) return []
    if (old.kind !== 'table') return tablesIn(old, heirs, isOpen)
    const tables = [old, one, other] as const
    // Most have none: their rows needn't be read.
    const widths = new Set(tables.map(table => rowsOf(table)[0]?.kids.length))
    return widths.size > 1 && tables.every(isEven) ? [tables] : []
  })
}

function rowsOf(table: PagePart): readonly PagePart[] {
  return table.kids[0]?.kids ?? []
}

function widthOf(table: PagePart): number {
  return rowsOf(table)[0]!.kids.length
}

function isEven(table: PagePart): boolean {
  const [first, ...rows] = rowsOf(table)
  const isSpanned = / (?:col|row)span="/.test(table.html)
  return !!first && !isSpanned && rows.every(row => row.kids.length === first.kids.length)
}

function columnsOf(
  tables: Texts,
  heirs: readonly [Heirs, Heirs],
  isWanted?: (table: PagePart, column: number) => boolean,
): Column[] | null {
  const [old, one, other] = tables
  const isMixed = (table: PagePart, at: number) =>
    widthOf(table) === widthOf(old) && hasMovedColumns(old, heirs[at]!)
  if ([one, other].some(isMixed)) return null
  const [mine, theirs] = [one, other].map(table => originsIn(table, old))
  if (!mine || !theirs) return null
  const columns: Column[] = []
  for (let before = -1; before < widthOf(old); before++) {
    if (before >= 0) {
      const [at, otherAt] = [mine.indexOf(before), theirs.indexOf(before)]
      // Whoever wrote in it didn't know that it was deleted: all of it comes back.
      const isWritten =
        (at >= 0 && hasNewIn(one, at, old, before)) ||
        (otherAt >= 0 && hasNewIn(other, otherAt, old, before)) ||
        isWanted?.(old, before)
      if ((at >= 0 && otherAt >= 0) || isWritten) columns.push([before, at, otherAt])
    }
    // Both can have one of them from a third text.
    const theirNew = newBehind(theirs, before)
    for (const column of newBehind(mine, before)) {
      const same = theirNew.findIndex(place => headOf(one, column) === headOf(other, place))
      for (const place of theirNew.splice(0, Math.max(0, same))) columns.push([-1, -1, place])
      columns.push([-1, column, same < 0 ? -1 : theirNew.shift()!])
    }
    for (const place of theirNew) columns.push([-1, -1, place])
  }
  // Each can have deleted another one of two.
  return columns.length > 0 ? columns : null
}

function headOf(table: PagePart, column: number): string {
  return rowsOf(table)[0]!.kids[column]!.html
}

// Whether a column holds something that it didn't hold before.
function hasNewIn(table: PagePart, column: number, old: PagePart, before: number): boolean {
  const left = rowsOf(old).map(({ kids }) => kids[before]!.content)
  return rowsOf(table).some(({ kids }) => {
    const { content, words } = kids[column]!
    const at = left.indexOf(content)
    if (at >= 0) left.splice(at, 1)
    return at < 0 && words.length > 0
  })
}

// The new columns right behind an old one.
function newBehind(origins: readonly number[], before: number): number[] {
  const behind: number[] = []
  let last = -1
  for (const [at, origin] of origins.entries()) {
    if (origin >= 0) last = origin
    else if (last === before) behind.push(at)
  }
  return behind
}

// Of each column the old one that it is. -1: it is new. Null: nobody can tell.
function originsIn(table: PagePart, old: PagePart): number[] | null {
  const columns = Array.from({ length: widthOf(old) }, (_, column) => column)
  const count = widthOf(table) - widthOf(old)
  if (count === 0) return columns
  const more = count > 0 ? columnsOnlyIn(table, old) : columnsOnlyIn(old, table)
  if (!more) return null
  if (count < 0) return columns.filter(column => !more.includes(column))
  return more.reduce((origins, column) => origins.toSpliced(column, 0, -1), columns)
}

// Each choice of columns takes its time: two of forty can be found, or three of twelve.
const MAX_CHOICES = 2000

// Without them the rows are those of the other one.
function columnsOnlyIn(table: PagePart, narrow: PagePart): number[] | null {
  const count = widthOf(table) - widthOf(narrow)
  if (widthOf(table) ** count > MAX_CHOICES) return null
  const choices = choicesOf(widthOf(table), count)
  const textOf = (cells: readonly PagePart[]) => cells.map(({ content }) => content).join('\0')
  const known = new Set(rowsOf(narrow).map(({ kids }) => textOf(kids)))
  const counts = choices.map(columns => {
    const rows = rowsOf(table).map(({ kids }) =>
      textOf(kids.filter((_, at) => !columns.includes(at))),
    )
    return new Set(rows.filter(row => known.has(row))).size
  })
  const most = Math.max(...counts)
  const isPlain = most > 0 && counts.indexOf(most) === counts.lastIndexOf(most)
  return isPlain ? choices[counts.indexOf(most)]! : null
}

// So many of the columns, each time others.
function choicesOf(width: number, count: number, from = 0): number[][] {
  if (count === 0) return [[]]
  return Array.from({ length: width - from }, (_, at) => from + at).flatMap(column =>
    choicesOf(width, count - 1, column + 1).map(rest => [column, ...rest]),
  )
}

function withColumns(
  tables: Texts,
  text: number,
  columns: readonly Column[],
  heirs: readonly [Heirs, Heirs],
): string {
  const table = tables[text]!
  const originOf = text > 0 ? originsOfRows(tables, text, columns, heirs[text - 1]!) : () => null
  const rows = rowsOf(table).map((row, at) => {
    const cells = columns.map(column => {
      const own = row.kids[column[text]!]
      if (own) return own.html
      const from = column.findIndex(place => place >= 0)
      const origin = from === 0 ? originOf(row) : null
      if (origin?.kids[column[0]]) return origin.kids[column[0]]!.html
      const like = rowsOf(tables[from]!)[at === 0 ? 0 : 1]?.kids[column[from]!]
      const { open, close } = like ?? { open: '<td>', close: '</td>' }
      return `${open}<p><br></p>${close}`
    })
    return row.open + cells.join('') + row.close
  })
  const open = withColumnsTold(
    table.open,
    columns.map(column => column[text]!),
  )
  const body = table.kids[0]!
  return open + body.open + rows.join('') + body.close + table.close
}

// Without a long text that stood in a deleted column a row can have too little left to be known by. So it is
// first looked for by its other cells.
function originsOfRows(
  tables: Texts,
  text: number,
  columns: readonly Column[],
  heirs: Heirs,
): (row: PagePart) => PagePart | null {
  const shared = columns.filter(column => column[0] >= 0 && column[text]! >= 0)
  const sayingOf = ({ kids }: PagePart, at: number) =>
    shared.map(column => kids[column[at]!]?.content).join('\0')
  const known = new Map<string, PagePart[]>()
  for (const row of rowsOf(tables[0])) {
    const saying = sayingOf(row, 0)
    known.set(saying, [...(known.get(saying) ?? []), row])
  }
  const origins = new Map(
    rowsOf(tables[text]!).map(row => [row, known.get(sayingOf(row, text))?.shift()]),
  )
  const found = new Set(origins.values())
  return row => {
    const origin = heirs.originOf(row)
    return origins.get(row) ?? (origin && found.has(origin) ? null : origin)
  }
}

// What a table keeps for each of its columns, and what for one that has nothing.
const LISTS = { filters: '', aggs: 'none', formats: 'text' }

// Sums, filters and the order of a table are told by the number of their column. `columns`: where each one
// stood. Written as the editor does it, so that it doesn't look like a change.
function withColumnsTold(open: string, columns: readonly number[]): string {
  const sorted = open.replace(/ data-sort-col="(\d+)"( data-sort-dir="\w+")?/, (_, column, dir) => {
    const place = columns.indexOf(Number(column))
    return place < 0 ? '' : ` data-sort-col="${place}"${dir ?? ''}`
  })
  return Object.entries(LISTS).reduce((tag, [name, none]) => {
    const [attribute = '', value = ''] = new RegExp(` data-note-${name}="([^"]*)"`).exec(tag) ?? []
    if (!attribute) return tag
    const entries = entriesOf(value)
    const list = columns.map(column => entries[column] ?? none)
    while (list.at(-1) === none) list.pop()
    const told = JSON.stringify(list).replaceAll('"', '&quot;')
    return tag.replace(attribute, () => (list.length > 0 ? ` data-note-${name}="${told}"` : ''))
  }, sorted)
}

function entriesOf(value: string): unknown[] {
  try {
    const list: unknown = JSON.parse(value.replaceAll('&quot;', '"'))
    if (Array.isArray(list)) return list
  } catch {}
  throw new Unmergeable()
}
