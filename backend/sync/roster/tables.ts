import type { Store } from '../../store/store'

// Who belongs to the fleet, its keys, and requests to join it. Not among the store's migrations
// yet, like the tables of the records.
export function createRosterTables(store: Store): void {
  for (const table of TABLES) store.run(table)
}

const TABLES = [
  // `heard_revoked`: additions that others call revoked in heads that this device can't open.
  `CREATE TABLE sync_fleet (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    fleet TEXT NOT NULL,
    heard_revoked TEXT NOT NULL DEFAULT '[]'
  )`,
  `CREATE TABLE sync_statements (
    id TEXT PRIMARY KEY,
    text TEXT NOT NULL,
    signature TEXT NOT NULL
  ) WITHOUT ROWID`,
  `CREATE TABLE sync_fleet_keys (
    key TEXT PRIMARY KEY,
    number INTEGER NOT NULL,
    without TEXT NOT NULL
  ) WITHOUT ROWID`,
  // A fleet whose founding didn't come to its end.
  `CREATE TABLE sync_founding (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    secret BLOB NOT NULL,
    text TEXT NOT NULL,
    signature TEXT NOT NULL
  )`,
  // This device's own request to join a fleet. `answer`: the first that came; none other counts.
  `CREATE TABLE sync_joining (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    request TEXT NOT NULL,
    fleet TEXT NOT NULL,
    secret BLOB NOT NULL,
    random TEXT NOT NULL,
    asked_at INTEGER NOT NULL,
    answer TEXT,
    is_applied INTEGER NOT NULL DEFAULT 0
  )`,
  // Requests of other devices. `answer`: the file, when this device made it. Once the device
  // revealed its keys: the code that it shows, and what lets it in. `approval`: the file that does.
  `CREATE TABLE sync_requests (
    request TEXT PRIMARY KEY,
    seen_at INTEGER NOT NULL,
    answer BLOB,
    code TEXT,
    revealed TEXT,
    approval BLOB,
    is_closed INTEGER NOT NULL DEFAULT 0,
    is_withdrawn INTEGER NOT NULL DEFAULT 0
  ) WITHOUT ROWID`,
]
