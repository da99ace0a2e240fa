import type { Store } from './store'

// Notes in a temporary table which items change from now on, whoever changes them: their `columns` as
// they were and as they are. The notes live as long as the connection, and a write that is taken back
// takes its own along.
export function noteChangedItems(store: Store, notes: string, columns: readonly string[]): void {
  store.run(
    `CREATE TEMP TABLE IF NOT EXISTS ${notes} (${columns}, PRIMARY KEY (${columns})) WITHOUT ROWID`,
  )
  for (const [event, row] of [
    ['INSERT', 'NEW'],
    ['UPDATE', 'OLD'],
    ['UPDATE', 'NEW'],
    ['DELETE', 'OLD'],
  ]) {
    store.run(
      `CREATE TEMP TRIGGER IF NOT EXISTS ${notes}_${event}_${row} AFTER ${event} ON main.items BEGIN
         INSERT OR REPLACE INTO ${notes} VALUES (${columns.map(column => `${row}.${column}`)});
       END`,
    )
  }
}
