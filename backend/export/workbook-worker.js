// Makes a workbook beside the main thread. Plain JavaScript, for Node runs this file as it stands
// when the program is started from its sources.
import { parentPort, workerData } from 'node:worker_threads'
import { utils, write } from '@e965/xlsx'

const MAX_COLUMN_CHARS = 60

const book = utils.book_new()
for (const { name, rows, merges } of workerData) {
  // Texts stay texts, also those that begin as a formula does. An empty cell is none.
  const sheet = utils.aoa_to_sheet(rows.map(row => row.map(cell => (cell === '' ? null : cell))))
  for (const cell of Object.values(sheet)) if (cell.t === 'n') showWhole(cell)
  sheet['!merges'] = merges
  sheet['!cols'] = rows[0]?.map((_, column) => ({ wch: widthOf(rows, column) }))
  utils.book_append_sheet(book, sheet, name)
}
parentPort.postMessage(write(book, { type: 'buffer', bookType: 'xlsx', compression: true }))

// Without a format a number gets eleven signs: an account would be shown as 7.70812E+11.
function showWhole(cell) {
  if (Math.abs(cell.v) < 1e8) return
  const [, fraction = ''] = String(cell.v).split('.')
  cell.z = fraction ? `0.${'0'.repeat(fraction.length)}` : '0'
}

function widthOf(rows, column) {
  const lines = rows.flatMap(row => String(row[column] ?? '').split('\n'))
  const longest = lines.reduce((most, line) => Math.max(most, line.length), 0)
  return Math.min(MAX_COLUMN_CHARS, Math.max(8, longest + 2))
}
