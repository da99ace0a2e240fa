import { randomInt } from 'node:crypto'
import type Database from 'better-sqlite3-multiple-ciphers'

// SQLite doesn't tell whether a log belongs to the file beside it. So the first write after all of the log
// was taken in leaves a new mark, which names the former one too: the file has one of the two, whatever
// a crash interrupts. They share the number that is free for programs in the first page, 16 bits each.

const BITS = 16
const MOST = 2 ** BITS

// Those that the file doesn't have yet. Not within a transaction.
export function pagesInLog(db: Database.Database): number {
  const [pages] = db.pragma('wal_checkpoint(NOOP)') as { log: number; checkpointed: number }[]
  return pages ? pages.log - pages.checkpointed : 0
}

export function writeLogMark(db: Database.Database): void {
  const former = readLogMark(db) >>> BITS
  db.pragma(`application_id = ${(randomInt(1, MOST) << BITS) | former}`)
}

export function readLogMark(db: Database.Database): number {
  return Number(db.pragma('application_id', { simple: true }))
}

// `file`: what the file says without its log. An older version has left no mark.
export function belongsTo(file: number, withLog: number | null): boolean {
  const mark = file >>> BITS
  if (mark === 0) return true
  return withLog !== null && (mark === withLog >>> BITS || mark === (withLog & (MOST - 1)))
}
