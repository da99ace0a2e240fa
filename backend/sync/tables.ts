import type { Store } from '../store/store'

// What a device knows of its fleet. Not among the store's migrations yet: when the records are
// joined to the tables of the items, `state` keeps their stamps alone.
export function createSyncTables(store: Store): void {
  for (const table of TABLES) store.run(table)
}

const TABLES = [
  // `last_mark` counts the marks: what changed again while it went up has a newer one.
  `CREATE TABLE sync_self (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    node TEXT NOT NULL,
    signing_key BLOB NOT NULL,
    last_stamp TEXT NOT NULL DEFAULT '',
    last_mark INTEGER NOT NULL DEFAULT 0,
    looked_at INTEGER NOT NULL DEFAULT 0
  )`,
  // `home`: the device in whose log this state lies; here also the segment and the length there.
  // `lost_from`: the record whose text lost a conflict, when this is such a text.
  `CREATE TABLE sync_records (
    id TEXT PRIMARY KEY,
    state TEXT NOT NULL,
    is_written_here INTEGER NOT NULL DEFAULT 0,
    lost_from TEXT,
    home TEXT,
    segment TEXT,
    length INTEGER NOT NULL DEFAULT 0,
    mark INTEGER
  )`,
  'CREATE INDEX sync_records_mark ON sync_records (mark) WHERE mark IS NOT NULL',
  'CREATE INDEX sync_records_home ON sync_records (home, segment, mark, length)',
  'CREATE INDEX sync_records_lost ON sync_records (lost_from) WHERE lost_from IS NOT NULL',
  `CREATE TABLE sync_versions (
    record TEXT NOT NULL,
    text TEXT NOT NULL,
    fields TEXT NOT NULL,
    PRIMARY KEY (record, text, fields)
  ) WITHOUT ROWID`,
  // Its own heads, written down before they go out.
  `CREATE TABLE sync_own_heads (
    number INTEGER PRIMARY KEY,
    name TEXT NOT NULL,
    last_stamp TEXT NOT NULL,
    is_confirmed INTEGER NOT NULL DEFAULT 0
  )`,
  // Its own files in the storage; `unnamed_since`: no head names it any more.
  `CREATE TABLE sync_own_segments (
    name TEXT PRIMARY KEY,
    length INTEGER NOT NULL,
    hash TEXT NOT NULL,
    content_length INTEGER NOT NULL,
    unnamed_since INTEGER
  )`,
  // The others' heads: the one read last, whether a head of ours named it, since when something
  // of theirs doesn't arrive, and since when an older head than that lies there.
  `CREATE TABLE sync_read_heads (
    node TEXT PRIMARY KEY,
    number INTEGER NOT NULL DEFAULT 0,
    name TEXT NOT NULL DEFAULT '',
    is_whole INTEGER NOT NULL DEFAULT 0,
    is_told INTEGER NOT NULL DEFAULT 0,
    late_since INTEGER,
    old_since INTEGER
  )`,
  `CREATE TABLE sync_read_segments (
    node TEXT NOT NULL,
    name TEXT NOT NULL,
    PRIMARY KEY (node, name)
  ) WITHOUT ROWID`,
]
