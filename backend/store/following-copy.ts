import { closeSync, fsyncSync } from 'node:fs'
import { setImmediate as nextTurn } from 'node:timers/promises'
import type Database from 'better-sqlite3-multiple-ciphers'
import { openSync } from '../disk/own-files'
import { connect, type DatabaseFile } from './connect'
import type { ChangedRow, RowNotes } from './row-notes'
import { Store } from './store'

// How long the copy works at a stretch: other requests come between.
const TURN_MS = 10

// A copy that was made of the database while others went on writing to that. It counts once it is
// finished.
export class FollowingCopy {
  private readonly database: Database.Database
  private readonly store: Store
  // What they would do is noted itself.
  private readonly triggers: readonly { name: string; sql: string }[]

  constructor(
    private readonly file: DatabaseFile,
    private readonly notes: RowNotes,
    // Does for the virtual tables of the copy what follows from the changed rows, and pauses too.
    private readonly bringRest: (copy: Store, changed: readonly ChangedRow[]) => Iterator<void>,
  ) {
    const database = connect(file, { fileMustExist: true })
    for (const setting of ['journal_mode = OFF', 'synchronous = OFF', 'foreign_keys = OFF']) {
      database.pragma(setting)
    }
    this.triggers = database
      .prepare<[], { name: string; sql: string }>(
        "SELECT name, sql FROM sqlite_schema WHERE type = 'trigger'",
      )
      .all()
    for (const { name } of this.triggers) database.exec(`DROP TRIGGER "${name}"`)
    this.database = database
    this.store = new Store(database, file.key)
  }

  // Answers whether what is left can be brought at once.
  async follow(): Promise<boolean> {
    const work = this.bring()
    for (let turn = 0; ; turn++) {
      if (this.goOn(work, performance.now() + TURN_MS)) return turn === 0
      await nextTurn()
    }
  }

  // From now on nobody may write to the database.
  finish(): void {
    this.goOn(this.bring(), Number.POSITIVE_INFINITY)
    for (const { sql } of this.triggers) this.database.exec(sql)
    this.close()
    const file = openSync(this.file.path, 'r+')
    try {
      fsyncSync(file)
    } finally {
      closeSync(file)
    }
  }

  close(): void {
    this.store.close()
  }

  private *bring(): Generator<void> {
    const changed: ChangedRow[] = []
    for (const row of this.notes.bringInto(this.database)) {
      changed.push(row)
      yield
    }
    const rest = this.bringRest(this.store, changed)
    while (!rest.next().done) yield
  }

  // Answers whether all is done.
  private goOn(work: Generator<void>, end: number): boolean {
    return this.store.write(() => {
      while (!work.next().done) if (performance.now() > end) return false
      return true
    })
  }
}
