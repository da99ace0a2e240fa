import { dirname } from 'node:path'
import type Database from 'better-sqlite3-multiple-ciphers'
import type { MessageKey } from '../../shared/translate'
import { partFromOthers } from '../disk/own-database'
import {
  copyFileSync,
  existsSync,
  linkSync,
  mkdirSync,
  renameSync,
  rmSync,
  statSync,
} from '../disk/own-files'
import { syncFolder } from '../disk/replace-file'
import { isDiskFull, UserError } from '../errors'
import { noteChanges } from './change-notes'
import { connect, type DatabaseFile, type DatabaseKey } from './connect'
import { belongsTo, pagesInLog, readLogMark, writeLogMark } from './log-mark'
import { migrations } from './migrations'
import { Store } from './store'

export type StoreTrouble = 'damaged' | 'newer' | 'full' | 'read-only' | 'busy' | 'exposed'

// The store can't be used. Its file was left as it is.
export class StoreError extends UserError {
  constructor(
    readonly kind: StoreTrouble,
    readonly path: string,
  ) {
    super(troubleKeys[kind], { path })
  }
}

// Opens the database at `path`, or makes it. `:memory:` gives one for tests.
export function openStore(path: string, key: DatabaseKey = null): Store {
  return new Store(openDatabase(path, key), key)
}

// Until it is unlocked, every use of it is refused.
export function lockedStore(): Store {
  return new Store(null)
}

export function unlockStore(store: Store, path: string, key: DatabaseKey): void {
  store.unlock({ database: openDatabase(path, key), key })
}

// `isKept`: in its former version, before an update.
function openDatabase(path: string, key: DatabaseKey, isKept = false): Database.Database {
  const isNew = path === ':memory:' || !existsSync(path)
  let db: Database.Database | undefined
  try {
    partFromOthers(path)
    if (!isNew) settleLog({ path, key })
    db = connect({ path, key })
    if (!isNew) requireOwnTables(db, path)
    // Can only be chosen while the file is empty.
    if (isNew) db.pragma('auto_vacuum = INCREMENTAL')
    // An answered write survives a crash and a power cut.
    db.pragma('journal_mode = WAL')
    db.pragma('synchronous = FULL')
    db.pragma('foreign_keys = ON')
    db.pragma('temp_store = MEMORY')
    // What was deleted or written over stays nowhere in the file. `FAST` would leave pieces of it, also
    // between what is stored there later.
    db.pragma('secure_delete = ON')
    if (!isNew) checkFile(db, path)
    if (!isNew && !isKept && keepVersion(db, path)) return openDatabase(path, key, true)
    migrate(db, path)
    tryWriting(db)
    beginLog(db)
    return db
  } catch (error) {
    db?.close()
    throw storeError(error, path)
  }
}

// Puts the closed database `next` in the place of the one at `path`, which goes on under the name
// `former`. The one rename is the whole step: until it is done the old database is there, from
// then on the new one. Neither has a log beside it, since closing takes that in.
export function replaceDatabase(
  store: Store,
  path: string,
  next: string,
  former: string,
  nextKey = store.key,
): void {
  const { key } = store
  let failure: unknown
  store.exchange(() => {
    try {
      requireNoLog({ path, key })
      keepFile(path, former)
      try {
        renameSync(next, path)
        syncFolder(dirname(path))
        return { database: openDatabase(path, nextKey), key: nextKey }
      } catch (error) {
        renameSync(former, path)
        throw error
      }
    } catch (error) {
      failure = error
      return { database: openDatabase(path, key), key }
    }
  })
  if (failure !== undefined) throw failure
}

// All that an open store holds, for when nobody finds its file any more. It goes on being read.
export function saveLost(store: Store, copy: string): void {
  mkdirSync(dirname(copy), { recursive: true, mode: 0o700 })
  const part = `${copy}.part`
  rmSync(part, { force: true })
  store.copyTo(part)
  renameSync(part, copy)
  syncFolder(dirname(copy))
  store.leavePlace()
}

// Gives it that copy as its file.
export function writeAnew(store: Store, path: string, copy: string): void {
  const { key } = store
  renameSync(copy, path)
  syncFolder(dirname(path))
  store.exchange(() => ({ database: openDatabase(path, key), key }))
}

// Under a second name where the disk can do that: it needs no space.
export function keepFile(path: string, copy: string): void {
  try {
    linkSync(path, copy)
  } catch {
    copyFileSync(path, `${copy}.part`)
    renameSync(`${copy}.part`, copy)
  }
  syncFolder(dirname(copy))
}

// Only a crash leaves a log. If the file was exchanged since, by a copy of an earlier day or by a cloud,
// SQLite would write the one into the other.
function settleLog(file: DatabaseFile): void {
  const { path } = file
  if (!statSync(`${path}-wal`, { throwIfNoEntry: false })?.size) return
  // Under another name no log lies beside it.
  const alone = `${path}.part`
  rmSync(alone, { force: true })
  try {
    linkSync(path, alone)
  } catch {
    // Not every disk can do that. As before, both are taken as they are.
    return
  }
  try {
    const mark = lookInto({ ...file, path: alone }, readLogMark)
    if (mark !== null && !belongsTo(mark, lookInto(file, readLogMark))) setLogAside(path)
  } catch {
    // What else is wrong with them is told when they are opened.
  } finally {
    for (const end of ['', '-wal', '-shm']) rmSync(alone + end, { force: true })
  }
}

// Null: it is damaged.
function lookInto<T>(file: DatabaseFile, read: (db: Database.Database) => T): T | null {
  const db = connect(file, { readonly: true, fileMustExist: true })
  try {
    return read(db)
  } catch (error) {
    if (isStoreDamaged(error)) return null
    throw error
  } finally {
    db.close()
  }
}

// Before another file takes the place of this one, which is closed: its log would belong to that.
export function requireNoLog(file: DatabaseFile): void {
  const { path } = file
  if (!existsSync(`${path}-wal`)) return
  // Somebody reads from it. Or nothing could take it into this file.
  const found = lookInto(file, db => db.pragma('quick_check(1)', { simple: true }))
  if (found === 'ok') throw new StoreError('busy', path)
  setLogAside(path)
}

// Somebody may read more of it one day.
function setLogAside(path: string): void {
  renameSync(`${path}-wal`, `${path}.former-${Date.now()}-wal`)
}

// A second connection, for a worker that only reads: it sees what is committed and holds up no
// write.
export function openReader(file: DatabaseFile): Store {
  const database = connect(file, { readonly: true, fileMustExist: true })
  database.pragma('temp_store = MEMORY')
  database.pragma(`cache_size = -${READER_CACHE_KB}`)
  return new Store(database, file.key)
}

const READER_CACHE_KB = 64 * 1024

// Another program's database would get our tables among its own.
function requireOwnTables(db: Database.Database, path: string): void {
  const names = db.prepare('SELECT name FROM sqlite_schema').pluck().all()
  if (names.length > 0 && !names.includes('store_settings')) throw new StoreError('damaged', path)
}

// Touches every table and index once: a full check would read the whole file at
// every start.
function checkFile(db: Database.Database, path: string): void {
  if (schemaVersion(db) > migrations.length) throw new StoreError('newer', path)
  const tables = db.prepare(`SELECT name FROM sqlite_schema WHERE type = 'table'`).pluck().all()
  for (const name of tables) db.prepare(`SELECT * FROM "${name}" LIMIT 1`).get()
}

// A file that can only be read opens like any other, and every save would fail.
function tryWriting(db: Database.Database): void {
  db.exec('BEGIN')
  try {
    db.pragma(`user_version = ${migrations.length}`)
  } finally {
    db.exec('ROLLBACK')
  }
}

// On a full disk nothing can be written, and everything read.
function beginLog(db: Database.Database): void {
  try {
    if (pagesInLog(db) === 0) writeLogMark(db)
  } catch (error) {
    if (!isDiskFull(error)) throw error
  }
}

// Copies a database that is to be updated. True: it is closed now, for SQLite loses its locks on a file
// that somebody else in this process opens and closes.
function keepVersion(db: Database.Database, path: string): boolean {
  const from = schemaVersion(db)
  if (from === 0 || from === migrations.length) return false
  if (db.pragma('quick_check(1)', { simple: true }) !== 'ok') throw new StoreError('damaged', path)
  db.pragma('wal_checkpoint(TRUNCATE)')
  db.close()
  // Written whole before it gets its name: a copy is complete or isn't there.
  const copy = `${path}.version-${from}`
  try {
    copyFileSync(path, `${copy}.part`)
    renameSync(`${copy}.part`, copy)
  } catch (error) {
    // Half a copy would keep a full disk full.
    rmSync(`${copy}.part`, { force: true })
    throw error
  }
  return true
}

function migrate(db: Database.Database, path: string): void {
  const from = schemaVersion(db)
  if (from === migrations.length) {
    noteChanges(db)
    return
  }
  db.transaction(() => {
    for (const step of migrations.slice(from)) db.exec(step)
    db.pragma(`user_version = ${migrations.length}`)
    if (from === 0) writeLogMark(db)
    noteChanges(db)
  }).exclusive()
  // One way back is enough: in older copies, deleted pages would live on.
  for (let version = 1; version < from; version++) {
    rmSync(`${path}.version-${version}`, { force: true })
  }
}

function schemaVersion(db: Database.Database): number {
  return Number(db.pragma('user_version', { simple: true }))
}

export function storeError(error: unknown, path: string): unknown {
  const kind = storeTrouble(error)
  return kind ? new StoreError(kind, path) : error
}

export function isStoreDamaged(error: unknown): boolean {
  const known = storeError(error, '')
  return known instanceof StoreError && known.kind === 'damaged'
}

// What lies behind a failure of the database or of the file system.
function storeTrouble(error: unknown): StoreTrouble | null {
  if (isDiskFull(error)) return 'full'
  const code = error instanceof Error && 'code' in error ? String(error.code) : ''
  if (code === 'EACCES' || code === 'EPERM' || code === 'EROFS') return 'read-only'
  if (code.startsWith('SQLITE_CORRUPT') || code === 'SQLITE_NOTADB') return 'damaged'
  // A sector of the disk that has died.
  if (code === 'SQLITE_IOERR_READ') return 'damaged'
  if (code.startsWith('SQLITE_READONLY') || code.startsWith('SQLITE_CANTOPEN')) return 'read-only'
  if (code.startsWith('SQLITE_BUSY')) return 'busy'
  return null
}

const troubleKeys = {
  damaged: 'storeTrouble.damaged',
  newer: 'storeTrouble.newer',
  full: 'storeTrouble.full',
  'read-only': 'storeTrouble.readOnly',
  busy: 'storeTrouble.busy',
  exposed: 'storeTrouble.exposed',
} as const satisfies Record<StoreTrouble, MessageKey>
