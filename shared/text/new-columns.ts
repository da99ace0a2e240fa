import type { PagePart } from './page-part'
import type { Heirs } from './part-heirs'

// One has put columns into a table while the other wrote in it. Where the two others get them, too, empty as
// they were, each cell has its place again. Null: no column is new, or nobody can tell which.
export function withNewColumns(
  texts: readonly [old: PagePart, one: PagePart, other: PagePart],
  heirs: readonly [Heirs, Heirs],
): [string, string, string] | null {
  const found = tablesIn(texts[0], heirs).flatMap(tables => {
    const [old] = tables
    const columns = tables.map(table => newColumnsIn(table, old!))
    const wide = tables.find((_, text) => columns[text] !== null)
    const added = columns.find(each => each !== null)
    if (!wide || !added) return []
    const isFitting = (table: PagePart, text: number) =>
      columns[text] === null
        ? // Its sums and filters are told by the number of their column.
          table.open === old!.open && widthOf(table) === widthOf(old!)
        : String(columns[text]) === String(added) &&
          added.every(column => headOf(table, column) === headOf(wide, column))
    const isAlone = ({ html }: PagePart, text: number) =>
      texts[text]!.html.indexOf(html) === texts[text]!.html.lastIndexOf(html)
    return tables.every(isFitting) && tables.every(isAlone)
      ? [{ added, columns, tables, wide }]
      : []
  })
  if (found.length === 0) return null
  return texts.map(({ html }, text) => {
    const narrow = found.filter(({ columns }) => columns[text] === null)
    return narrow.reduce((page, { added, tables, wide }) => {
      const now = withColumns(tables[text]!, added, wide)
      return page.replace(tables[text]!.html, () => now)
    }, html)
  }) as [string, string, string]
}

// In all three texts, and each time another one.
function tablesIn(part: PagePart, heirs: readonly [Heirs, Heirs]): PagePart[][] {
  return part.kids.flatMap(old => {
    const [one, other] = heirs.map(each => each.heirOf(old))
    if (!one || !other || [one, other].some(({ html }) => html === old.html)) return []
    const tables = [old, one, other]
    if (old.kind !== 'table') return tablesIn(old, heirs)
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

function headOf(table: PagePart, column: number): string {
  return rowsOf(table)[0]!.kids[column]!.html
}

function isEven(table: PagePart): boolean {
  const [first, ...rows] = rowsOf(table)
  const isSpanned = / (?:col|row)span="/.test(table.html)
  return !!first && !isSpanned && rows.every(row => row.kids.length === first.kids.length)
}

// Each choice of columns takes its time: two of forty can be found, or three of twelve.
const MAX_CHOICES = 2000

// Without them the rows are the old ones.
function newColumnsIn(table: PagePart, old: PagePart): number[] | null {
  const count = widthOf(table) - widthOf(old)
  if (count <= 0 || widthOf(table) ** count > MAX_CHOICES) return null
  const choices = choicesOf(widthOf(table), count)
  const textOf = (cells: readonly PagePart[]) => cells.map(({ content }) => content).join('\0')
  const known = new Set(rowsOf(old).map(({ kids }) => textOf(kids)))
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

function withColumns(table: PagePart, added: readonly number[], wide: PagePart): string {
  const rows = rowsOf(table).map((row, at) => {
    const cells = row.kids.map(({ html }) => html)
    for (const column of added) {
      const like = rowsOf(wide)[at === 0 ? 0 : 1]?.kids[column]
      const { open, close } = like ?? { open: '<td>', close: '</td>' }
      cells.splice(column, 0, `${open}<p><br></p>${close}`)
    }
    return row.open + cells.join('') + row.close
  })
  const body = table.kids[0]!
  return table.open + body.open + rows.join('') + body.close + table.close
}
