import type { PagePart } from './page-part'
import type { Heirs } from './part-heirs'

// One has put a column into a table while the other wrote in it. Where the two others get it, too, empty as it
// was, each cell has its place again. Null: no column is new, or nobody can tell which.
export function withNewColumns(
  texts: readonly [old: PagePart, one: PagePart, other: PagePart],
  heirs: readonly [Heirs, Heirs],
): [string, string, string] | null {
  const found = tablesIn(texts[0], heirs).flatMap(tables => {
    const [old] = tables
    const columns = tables.map(table => newColumnIn(table, old!))
    const wide = tables.find((_, text) => columns[text] !== null)
    const column = columns.find(each => each !== null) ?? null
    if (!wide || column === null) return []
    const isFitting = (table: PagePart, text: number) =>
      columns[text] === null
        ? // Its sums and filters are told by the number of their column.
          table.open === old!.open && widthOf(table) === widthOf(old!)
        : columns[text] === column && headOf(table, column) === headOf(wide, column)
    const isAlone = ({ html }: PagePart, text: number) =>
      texts[text]!.html.indexOf(html) === texts[text]!.html.lastIndexOf(html)
    return tables.every(isFitting) && tables.every(isAlone)
      ? [{ column, columns, tables, wide }]
      : []
  })
  if (found.length === 0) return null
  return texts.map(({ html }, text) => {
    const narrow = found.filter(({ columns }) => columns[text] === null)
    return narrow.reduce((page, { column, tables, wide }) => {
      const now = withColumn(tables[text]!, column, wide)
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

// Without it the rows are the old ones.
function newColumnIn(table: PagePart, old: PagePart): number | null {
  if (widthOf(table) !== widthOf(old) + 1) return null
  const textOf = (cells: readonly PagePart[]) => cells.map(({ content }) => content).join('\0')
  const known = new Set(rowsOf(old).map(({ kids }) => textOf(kids)))
  const counts = rowsOf(table)[0]!.kids.map((_, at) => {
    const rows = rowsOf(table).map(({ kids }) => textOf(kids.toSpliced(at, 1)))
    return new Set(rows.filter(row => known.has(row))).size
  })
  const most = Math.max(...counts)
  const isPlain = most > 0 && counts.indexOf(most) === counts.lastIndexOf(most)
  return isPlain ? counts.indexOf(most) : null
}

function withColumn(table: PagePart, column: number, wide: PagePart): string {
  const rows = rowsOf(table).map((row, at) => {
    const like = rowsOf(wide)[at === 0 ? 0 : 1]?.kids[column]
    const { open, close } = like ?? { open: '<td>', close: '</td>' }
    const cells = row.kids
      .map(({ html }) => html)
      .toSpliced(column, 0, `${open}<p><br></p>${close}`)
    return row.open + cells.join('') + row.close
  })
  const body = table.kids[0]!
  return table.open + body.open + rows.join('') + body.close + table.close
}
