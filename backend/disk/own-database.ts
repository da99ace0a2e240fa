import { closeSync, readSync } from 'node:fs'
import {
  copyFileSync,
  existsSync,
  openSync,
  renameSync,
  requireOwn,
  rmSync,
  statSync,
} from './own-files'

// SQLite opens what lies beside a database as its own, and a journal can name another one, which it
// then deletes wherever that is. Only transactions over several databases write such a name, and the
// program has none.
export function requireOwnDatabase(path: string): void {
  if (path === ':memory:') return
  for (const end of ['', '-journal', '-wal', '-shm']) requireOwn(path + end, 'file')
  const journal = `${path}-journal`
  if (existsSync(journal) && namesAnother(journal)) rmSync(journal)
}

// SQLite writes over what lies beside a database, and that may be another file's second name. What it
// had begun goes on in a file of its own. Only while nobody has the database open.
export function partFromOthers(path: string): void {
  if (path === ':memory:') return
  for (const [end, beginnings] of Object.entries(BEGINNINGS)) {
    const beside = path + end
    const stats = statSync(beside, { throwIfNoEntry: false })
    if (!stats || stats.nlink === 1) continue
    const isBegun = beginnings.includes(readBytes(beside, 0, 4).toString('hex'))
    if (isBegun) {
      copyFileSync(beside, `${beside}.part`)
      renameSync(`${beside}.part`, beside)
    } else rmSync(beside)
  }
}

// The last holds nothing that SQLite can't make out of the log.
const BEGINNINGS = {
  '-journal': ['d9d505f9'],
  '-wal': ['377f0682', '377f0683'],
  '-shm': [] as string[],
}

// The name stands at the end, and after it what each journal begins with.
const MARK = Buffer.from('d9d505f920a163d7', 'hex')

function namesAnother(journal: string): boolean {
  const { size } = statSync(journal)
  return size > MARK.length && readBytes(journal, size - MARK.length, MARK.length).equals(MARK)
}

function readBytes(path: string, from: number, count: number): Buffer {
  const file = openSync(path, 'r')
  try {
    const bytes = Buffer.alloc(count)
    return bytes.subarray(0, readSync(file, bytes, 0, count, from))
  } finally {
    closeSync(file)
  }
}
