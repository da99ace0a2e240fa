import { randomId } from '../ids'
import type { Store } from '../store/store'
import { newSelf } from './self'

// D4. Inside a write that replaces everything: nothing of it counts as a deletion, and the fleet's
// records come back when sync is set up again.
export function leaveFleet(store: Store): void {
  for (const table of syncTables(store)) store.run(`DELETE FROM ${table}`)
}

// What was written, and what it was like when it was exchanged: without it nobody could open a page
// that another device has locked, and whoever joins again would meet each of his texts as a new one.
const CONTENT = [
  'sync_self',
  'sync_records',
  'sync_changes',
  'sync_conflicts',
  'sync_texts',
  'sync_lists',
]

// N4. For a store that somebody else may have made: it belongs to no fleet, is about to found or join
// none, and is a device that nobody has the secret of.
export function becomeStranger(store: Store): void {
  store.write(() => {
    for (const table of syncTables(store)) {
      if (!CONTENT.includes(table)) store.run(`DELETE FROM ${table}`)
    }
    const { node, secret } = newSelf(randomId)
    // Columns that aren't named here begin anew.
    store.run(
      `REPLACE INTO sync_self
         (id, node, signing_key, last_stamp, last_mark, former_node, former_since)
       SELECT id, ?, ?, last_stamp, last_mark, former_node, former_since FROM sync_self`,
      ...[node, secret],
    )
  })
}

function syncTables(store: Store): string[] {
  return store
    .all<{ name: string }>(
      `SELECT name FROM sqlite_schema WHERE type = 'table' AND name GLOB 'sync_*'`,
    )
    .map(({ name }) => name)
}
