import { closeSync, fstatSync, readSync } from 'node:fs'
import { existsSync, openSync, requireOwn, rmSync } from './own-files'

// SQLite opens what lies beside a database as its own, and a journal can name another one, which it
// then deletes wherever that is. Only transactions over several databases write such a name, and the
// program has none.
export function requireOwnDatabase(path: string): void {
  if (path === ':memory:') return
  for (const end of ['', '-journal', '-wal', '-shm']) requireOwn(path + end, 'file')
  const journal = `${path}-journal`
  if (existsSync(journal) && namesAnother(journal)) rmSync(journal)
}

// The name stands at the end, and after it what each journal begins with.
const MARK = Buffer.from('d9d505f920a163d7', 'hex')

function namesAnother(journal: string): boolean {
  const file = openSync(journal, 'r')
  try {
    const { size } = fstatSync(file)
    const end = Buffer.alloc(MARK.length)
    if (size > MARK.length) readSync(file, end, 0, end.length, size - end.length)
    return end.equals(MARK)
  } finally {
    closeSync(file)
  }
}
