import { MAX_CELL_SPAN } from '../../limits'
import { textsIn } from './lines'

// Tables of spreadsheets and web pages, whose rows need not be whole.

// With cells over several rows, the editor compares all rows with each other at every key.
const MAX_MERGED_ROWS = 500
const NO_BREAK = '\u00a0'

export function settleTables(root: Element, isForCells: boolean): void {
  // Below a picture, spreadsheets write the cell as a table of its own.
  for (const cell of root.querySelectorAll('[style*="vglayout2" i] > table td')) {
    cell.closest('table')?.replaceWith(...cell.childNodes)
  }
  for (const table of root.querySelectorAll('table')) {
    if (table.caption) placeTitle(table, table.caption)
    const rows = [...table.rows]
    const places = placesOf(rows)
    const isSplit = rows.length > MAX_MERGED_ROWS || (isForCells && endsInTallCell(places))
    if (isSplit && table.querySelector('[rowspan]')) splitTallCells(rows, places)
    fillRows(rows, places)
    // Of one without cells the editor finds no place to write.
    if (!table.querySelector('td, th') && !table.textContent?.trim()) {
      table.remove()
      continue
    }
    // Spreadsheets fill up cells and part numbers with blanks that do not break.
    for (const text of textsIn(table)) {
      if (text.nodeValue?.includes(NO_BREAK)) {
        text.nodeValue = text.nodeValue.replaceAll(NO_BREAK, ' ')
      }
    }
  }
}

// Within the table it would become its first row, and the names of the columns the second.
function placeTitle(table: Element, title: Element): void {
  const line = table.ownerDocument.createElement('div')
  line.append(...title.childNodes)
  table.before(line)
  title.remove()
}

// By row and column: which cell stands there.
type Places = (Element | undefined)[][]

function placesOf(rows: readonly HTMLTableRowElement[]): Places {
  const places: Places = rows.map(() => [])
  for (const [at, row] of rows.entries()) {
    let column = 0
    for (const cell of row.cells) {
      while (places[at]?.[column]) column += 1
      const width = spanOf(cell, 'colspan', MAX_CELL_SPAN)
      const height = spanOf(cell, 'rowspan', rows.length - at)
      for (const taken of places.slice(at, at + height)) {
        for (let next = column; next < column + width; next++) taken[next] = cell
      }
      column += width
    }
  }
  return places
}

function spanOf(cell: Element, name: string, max: number): number {
  const written = Number.parseInt(cell.getAttribute(name) ?? '', 10) || 1
  const span = Math.min(max, Math.max(1, written))
  if (span !== written) cell.setAttribute(name, String(span))
  return span
}

// The editor fails to select what it has written into a table when its last place is taken
// by a cell that begins above.
function endsInTallCell(places: Places): boolean {
  const last = places.at(-1)?.at(-1)
  return last !== undefined && last === places.at(-2)?.[(places.at(-1)?.length ?? 0) - 1]
}

// Empty ones take the places below them.
function splitTallCells(rows: readonly HTMLTableRowElement[], places: Places): void {
  for (const [at, row] of rows.entries()) {
    let next: Element | null = null
    for (const cell of (places[at] ?? []).toReversed()) {
      if (!cell) continue
      const isOwn: boolean = cell.parentElement === row
      next = isOwn ? cell : row.insertBefore(row.ownerDocument.createElement('td'), next)
    }
  }
  for (const cell of places.flat()) cell?.removeAttribute('rowspan')
}

// What is missing stands at the end of a row. The editor would put it at the beginning of
// some, and their cells below the wrong heading.
function fillRows(rows: readonly HTMLTableRowElement[], places: Places): void {
  const width = places.reduce((widest, { length }) => Math.max(widest, length), 0)
  for (const [at, row] of rows.entries()) {
    const taken = places[at]?.filter(Boolean).length ?? 0
    if (taken === 0) row.remove()
    else for (let missing = width - taken; missing > 0; missing--) row.insertCell()
  }
}
