import type Database from 'better-sqlite3-multiple-ciphers'

export interface ChangedRow {
  table: string
  // What its primary key says; of a table without one, the whole row.
  key: readonly unknown[]
}

const TAKEN_AT_ONCE = 1000

// Notes which rows of an open database change, for a copy that is begun after that. The notes and
// their triggers belong to the connection alone: the file knows nothing of them. Virtual tables can't
// be watched.
export class RowNotes {
  private readonly tables: readonly NotedTable[]

  constructor(
    private readonly database: Database.Database,
    private readonly ended: () => void,
  ) {
    const names = database
      .prepare<[], string>(
        `SELECT name FROM pragma_table_list
         WHERE schema = 'main' AND type = 'table' AND name NOT GLOB 'sqlite_*'`,
      )
      .pluck()
      .all()
    this.tables = names.map((name, index) => notedTable(database, name, `noted_${index}`))
    database.exec(this.tables.map(({ begin }) => begin).join(''))
  }

  end(): void {
    this.ended()
    if (this.database.open) this.database.exec(this.tables.map(({ end }) => end).join(''))
  }

  // Takes out what was noted, some rows more than once. Pauses after each.
  *take(): Generator<ChangedRow> {
    for (const { notes, table } of this.tables) {
      const some = `SELECT rowid FROM ${notes} LIMIT ${TAKEN_AT_ONCE}`
      const take = this.database
        .prepare<[], unknown[]>(`DELETE FROM ${notes} WHERE rowid IN (${some}) RETURNING *`)
        .raw()
      for (let keys = take.all(); keys.length > 0; keys = take.all()) {
        for (const key of keys) yield { table, key }
      }
    }
  }

  // As if they had changed just now. Pauses after each row.
  *add(rows: Iterable<ChangedRow>): Generator<void> {
    const notes = new Map(this.tables.map(({ notes, table }) => [table, notes]))
    const writes = new Map<string, Database.Statement>()
    for (const { key, table } of rows) {
      const values = key.map(() => '?')
      const write =
        writes.get(table) ??
        this.database.prepare(`INSERT INTO ${notes.get(table)} VALUES (${values})`)
      writes.set(table, write)
      write.run(...key)
      yield
    }
  }

  // Brings each changed row into the copy as it is now, and pauses after it. What changes meanwhile
  // is noted for the next time.
  *bringInto(copy: Database.Database): Generator<ChangedRow> {
    for (const { columns, notes, table, where } of this.tables) {
      const keys = this.database.prepare(`SELECT DISTINCT * FROM ${notes}`).raw().all()
      if (keys.length === 0) continue
      this.database.exec(`DELETE FROM ${notes}`)
      const read = this.database.prepare(`SELECT ${columns} FROM "${table}" WHERE ${where}`)
      const remove = copy.prepare(`DELETE FROM "${table}" WHERE ${where}`)
      // What stands in the way of a new row has changed as well.
      const write = copy.prepare(
        `REPLACE INTO "${table}" (${columns}) VALUES (${columns.map(() => '?')})`,
      )
      for (const key of keys as unknown[][]) {
        remove.run(...key)
        for (const row of read.raw().all(...key) as unknown[][]) write.run(...row)
        yield { table, key }
      }
    }
  }
}

interface NotedTable {
  table: string
  notes: string
  columns: readonly string[]
  // Of one key.
  where: string
  begin: string
  end: string
}

function notedTable(database: Database.Database, table: string, notes: string): NotedTable {
  const all = database
    .prepare<[string], { name: string; pk: number }>('SELECT name, pk FROM pragma_table_info(?)')
    .all(table)
  const quoted = (columns: typeof all) => columns.map(({ name }) => `"${name}"`)
  const columns = quoted(all)
  const primary = quoted(all.filter(({ pk }) => pk > 0))
  // Rows without a key come and go together with those that equal them.
  const keys = primary.length > 0 ? primary : columns
  const note = (row: string) => `INSERT INTO ${notes} VALUES (${keys.map(key => `${row}.${key}`)});`
  const triggers = [
    ['INSERT', note('NEW')],
    ['UPDATE', note('OLD') + note('NEW')],
    ['DELETE', note('OLD')],
  ] as const
  return {
    ...{ table, columns, notes: `temp.${notes}` },
    where: keys.map(key => `${key} IS ?`).join(' AND '),
    begin: [
      `CREATE TEMP TABLE ${notes} (${keys});`,
      ...triggers.map(
        ([event, sql]) =>
          `CREATE TEMP TRIGGER ${notes}_${event} AFTER ${event} ON main."${table}" BEGIN ${sql} END;`,
      ),
    ].join(''),
    end: [
      ...triggers.map(([event]) => `DROP TRIGGER temp.${notes}_${event};`),
      `DROP TABLE temp.${notes};`,
    ].join(''),
  }
}
