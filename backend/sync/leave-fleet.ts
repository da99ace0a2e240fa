import type { Store } from '../store/store'

// D4. Inside a write that replaces everything: nothing of it counts as a deletion, and the fleet's
// records come back when sync is set up again.
export function leaveFleet(store: Store): void {
  const tables = store.all<{ name: string }>(
    `SELECT name FROM sqlite_schema WHERE type = 'table' AND name GLOB 'sync_*'`,
  )
  for (const { name } of tables) store.run(`DELETE FROM ${name}`)
}
