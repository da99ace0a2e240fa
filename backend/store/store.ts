import { dirname } from 'node:path'
import type Database from 'better-sqlite3-multiple-ciphers'
import { UserError } from '../errors'
import type { DatabaseFile, DatabaseKey } from './connect'
import type { LogKeeper } from './log-keeper'
import { pagesInLog, writeLogMark } from './log-mark'
import { Place } from './place'
import { RowNotes } from './row-notes'

// Some milliseconds of work: other requests wait for it.
const PAGES_AT_ONCE = 500

// In the log alone: so many are taken in, and so many long work waits for.
const MANY_PAGES = 2000
const TOO_MANY_PAGES = 16_000
// Should that fail, the writes take them in themselves.
const MOST_PAGES = 100_000

export type Sql = Database.Statement<unknown[]>

export interface Connection {
  database: Database.Database
  key: DatabaseKey
}

// One connection on the user's database. Everything that is written goes
// through `write`: one transaction, without an await inside. While it is locked, whoever uses it
// gets the refusal that the user reads.
export class Store {
  private readonly statements = new Map<string, Sql>()
  private lastWriteAt = Number.NEGATIVE_INFINITY
  private place: Place | null = null
  private logKeeper: LogKeeper | null = null
  private readonly copies = new Set<RowNotes>()
  // Names what the open file holds. Whoever remembers something of it by this forgets it with the file.
  content = {}

  constructor(
    // null: it is locked.
    private database: Database.Database | null,
    private databaseKey: DatabaseKey = null,
  ) {
    this.keepPlace()
  }

  get isLocked(): boolean {
    return this.database === null
  }

  // For another connection; null: it lies in memory.
  get file(): DatabaseFile | null {
    const { memory, name } = this.db
    return memory ? null : { path: name, key: this.databaseKey }
  }

  get key(): DatabaseKey {
    return this.db && this.databaseKey
  }

  private get db(): Database.Database {
    if (!this.database) throw new UserError('storage.locked')
    return this.database
  }

  // False: its file was moved or deleted under it, and nothing is written until it is back.
  get isInPlace(): boolean {
    return this.place?.isKept ?? true
  }

  get isDeleted(): boolean {
    return this.place?.isDeleted ?? false
  }

  // Another file lies in its place.
  get isReplaced(): boolean {
    return this.place?.isTaken ?? false
  }

  leavePlace(): void {
    this.place?.leave()
  }

  private keepPlace(): void {
    const { memory, name } = this.database ?? { memory: true, name: '' }
    this.place = memory ? null : new Place(name)
  }

  private requirePlace(): void {
    if (this.isInPlace) return
    const key = this.isReplaced ? 'storeTrouble.replaced' : 'storeTrouble.gone'
    throw new UserError(key, { path: dirname(this.db.name) })
  }

  // A prepared statement, kept for the next call with the same text. Values are
  // always bound, never written into the text.
  sql(text: string): Sql {
    let statement = this.statements.get(text)
    if (!statement) {
      statement = this.db.prepare(text)
      this.statements.set(text, statement)
    }
    return statement
  }

  get<Row>(text: string, ...values: unknown[]): Row | undefined {
    // The columns of a query are known where its text stands, not here.
    return this.sql(text).get(...values) as Row | undefined
  }

  all<Row>(text: string, ...values: unknown[]): Row[] {
    return this.sql(text).all(...values) as Row[]
  }

  run(text: string, ...values: unknown[]): number {
    return this.sql(text).run(...values).changes
  }

  // What is read now may still be taken back.
  get isWriting(): boolean {
    return this.db.inTransaction
  }

  // All or nothing. A write inside a write joins it.
  write<T>(change: () => T): T {
    if (this.db.inTransaction) return change()
    this.requirePlace()
    this.lastWriteAt = performance.now()
    const answer = this.transact(change)
    this.tendLog()
    return answer
  }

  private transact<T>(change: () => T): T {
    const isLogNew = this.place !== null && pagesInLog(this.db) === 0
    const all = () => {
      if (isLogNew) writeLogMark(this.db)
      return change()
    }
    return this.db.transaction(all).immediate()
  }

  // Somebody is at work: more writes are likely to come.
  get isBusy(): boolean {
    return performance.now() - this.lastWriteAt < 2000
  }

  // The same for long work that can be done again: a power cut may take the last of such writes,
  // each as a whole, until `write` makes them lasting. While the user saves, they last at once:
  // his next save would have to wait for all of them.
  writeBehind<T>(change: () => T): T {
    if (this.db.inTransaction) return change()
    this.requirePlace()
    const isLight = !this.isBusy
    if (isLight) this.db.pragma('synchronous = NORMAL')
    let answer: T
    try {
      answer = this.transact(change)
    } finally {
      if (isLight) this.db.pragma('synchronous = FULL')
    }
    this.tendLog()
    return answer
  }

  keepLogBy(keeper: LogKeeper): void {
    this.logKeeper = keeper
    this.leaveLog()
  }

  // For long work, between two writes: the log would get longer than it can be taken in.
  async waitForLog(): Promise<void> {
    if (this.pagesInLog > TOO_MANY_PAGES) await this.takeInLog()
  }

  // Has what was written behind last, so that the next write needn't wait for it.
  async takeInLog(): Promise<void> {
    const { file } = this
    if (file) await this.logKeeper?.takeIn(file)
  }

  private get pagesInLog(): number {
    return this.logKeeper && this.database ? pagesInLog(this.database) : 0
  }

  private tendLog(): void {
    if (this.pagesInLog > MANY_PAGES) void this.takeInLog()
  }

  private leaveLog(): void {
    if (this.logKeeper) this.database?.pragma(`wal_autocheckpoint = ${MOST_PAGES}`)
  }

  // Gives unused pages of the file back to the disk, some of them at a time. False: it is done.
  giveBack(): boolean {
    const unused = () => Number(this.db.pragma('freelist_count', { simple: true }))
    const before = unused()
    if (before === 0) return false
    this.db.pragma(`incremental_vacuum(${PAGES_AT_ONCE})`)
    const left = unused()
    if (left > 0 && left < before) return true
    // The file gets shorter when the log is taken in. This way waits for no reader.
    if (this.logKeeper) void this.takeInRest(this.logKeeper)
    else this.db.pragma('wal_checkpoint(PASSIVE)')
    return false
  }

  // A run that is under way began too early for what was written last, and others may write during
  // the next.
  private async takeInRest(keeper: LogKeeper): Promise<void> {
    for (let tries = 0; tries < 5; tries++) {
      await keeper.settle()
      if (!this.database?.open || this.pagesInLog === 0) return
      await this.takeInLog()
    }
  }

  // What was overwritten can be read there still. False: somebody reads from it now.
  emptyLog(): boolean {
    const wait = this.db.pragma('busy_timeout', { simple: true })
    this.db.pragma('busy_timeout = 0')
    try {
      return this.db.pragma('wal_checkpoint(TRUNCATE)', { simple: true }) === 0
    } finally {
      this.db.pragma(`busy_timeout = ${wait}`)
    }
  }

  // All that it holds, in a new file.
  copyTo(path: string): void {
    this.sql('VACUUM INTO ?').run(path)
  }

  // From now on, for a copy that is made while it is written to.
  noteRows(): RowNotes {
    const notes = new RowNotes(this.db, () => this.copies.delete(notes))
    this.copies.add(notes)
    return notes
  }

  // What is written only into an index meanwhile doesn't come into the copy.
  get isBeingCopied(): boolean {
    return this.copies.size > 0
  }

  // Closes the database for a change of its file. What `change` answers is used from then on.
  exchange(change: () => Connection): void {
    if (this.db.inTransaction) throw new Error('A write is under way')
    this.close()
    this.unlock(change())
  }

  lock(): void {
    this.close()
    this.database = null
    this.databaseKey = null
    this.place = null
  }

  unlock({ database, key }: Connection): void {
    this.database = database
    this.databaseKey = key
    this.keepPlace()
    this.leaveLog()
  }

  close(): void {
    this.statements.clear()
    this.content = {}
    this.database?.close()
  }
}
