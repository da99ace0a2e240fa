// Larger ones stay text: nobody could work with such a page.
const MAX_ROWS = 500
const MAX_COLUMNS = 50

// Notes have commas in some lines only, and tables with semicolons or tabs have them in their numbers.
export function isRegularCsv(text: string): boolean {
  const [header = [], ...others] = parseCsv(text)
  const isOther = header.length === 1 || header.some(cell => /[;\t]/.test(cell))
  return !isOther && others.every(row => row.length === header.length)
}

// `toMarkdown`: of what a cell says. Null: it isn't fit to be a table of a page.
export function csvToMarkdown(text: string, toMarkdown: (cell: string) => string): string | null {
  const rows = parseCsv(text)
  const width = rows.reduce((most, row) => Math.max(most, row.length), 0)
  if (rows.length > MAX_ROWS || width > MAX_COLUMNS || width === 0) return null
  const cellOf = (cell = '') =>
    toMarkdown(cell.trim()).replaceAll('|', '\\|').replace(/\r?\n/g, '<br>')
  const line = (cells: readonly string[]) =>
    `| ${Array.from({ length: width }, (_, column) => cellOf(cells[column])).join(' | ')} |`
  const [header = [], ...others] = rows
  const rule = `|${' --- |'.repeat(width)}`
  return [line(header), rule, ...others.map(line)].join('\n')
}

// A cell in quotes can hold commas, line breaks and doubled quotes.
function parseCsv(text: string): string[][] {
  const rows: string[][] = []
  let row: string[] = []
  for (const [whole, quoted, plain = '', end] of text.matchAll(CELL)) {
    if (whole === '' && row.length === 0) break
    row.push(quoted?.replaceAll('""', '"') ?? plain)
    if (end === ',') continue
    rows.push(row)
    row = []
  }
  return rows.filter(cells => cells.some(cell => cell.trim() !== ''))
}
const CELL = /(?:"((?:[^"]|"")*)"|([^,\r\n]*))(,|\r\n?|\n|$)/g
