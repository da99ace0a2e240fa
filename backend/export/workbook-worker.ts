import { parentPort, workerData } from 'node:worker_threads'
import { type CellObject, SSF, utils, write } from '@e965/xlsx'
import type { XlsxSheet } from '../../shared/channels/export'

// Makes a workbook beside the main thread.

type Cell = XlsxSheet['rows'][number][number]

const MAX_COLUMN_CHARS = 60

const book = utils.book_new()
for (const { name, rows, merges } of workerData as readonly XlsxSheet[]) {
  const cells = rows.map(row => row.map(toCell))
  const sheet = utils.aoa_to_sheet(cells)
  sheet['!merges'] = merges
  sheet['!cols'] = rows[0]?.map((_, column) => ({ wch: widthOf(cells, column) }))
  utils.book_append_sheet(book, sheet, name)
}
parentPort?.postMessage(write(book, { type: 'buffer', bookType: 'xlsx', compression: true }))

// Texts stay texts, also those that begin as a formula does. An empty cell is none.
function toCell(cell: Cell): CellObject | null {
  if (cell === '') return null
  if (typeof cell === 'string') return { t: 's', v: cell }
  if (typeof cell === 'number') return { t: 'n', v: cell, z: wholeFormat(cell) }
  return { t: 'n', v: cell.value, z: cell.format }
}

// Without a format a number gets eleven signs: an account would be shown as 7.70812E+11.
function wholeFormat(value: number): string | undefined {
  if (Math.abs(value) < 1e8) return undefined
  const [, fraction = ''] = String(value).split('.')
  return fraction ? `0.${'0'.repeat(fraction.length)}` : '0'
}

function widthOf(rows: readonly (CellObject | null)[][], column: number): number {
  const lines = rows.flatMap(row => shownText(row[column]).split('\n'))
  const longest = lines.reduce((most, line) => Math.max(most, line.length), 0)
  return Math.min(MAX_COLUMN_CHARS, Math.max(8, longest + 2))
}

function shownText(cell: CellObject | null | undefined): string {
  if (!cell) return ''
  return cell.z ? SSF.format(cell.z, cell.v) : String(cell.v)
}
