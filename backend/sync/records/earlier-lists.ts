import type { Store } from '../../store/store'
import type { Entry, List } from '../merge-lists'
import type { Stamp, Stamps } from '../stamps'

// Lists that stood in a record before (docs/sync.md: E4). A program that knows no entries has begun
// from one of them.

export interface EarlierList {
  stamp: Stamp
  list: List
}

// Begins the field of those that wait for their place among the fleet's (J6).
export const OWN = 'own/'

const KEPT_LISTS = 20
const KEPT_MS = 30 * 24 * 60 * 60 * 1000

// The newest first.
export function earlierLists(store: Store, record: string, field: string): EarlierList[] {
  return store
    .all<{ stamp: Stamp; entries: string; stamps: string }>(
      `SELECT stamp, entries, stamps FROM sync_lists
       WHERE record = ? AND field = ? ORDER BY stamp DESC`,
      ...[record, field],
    )
    .map(({ stamp, entries, stamps }) => ({
      stamp,
      list: {
        entries: new Map(JSON.parse(entries) as [string, Entry][]),
        stamps: JSON.parse(stamps) as Stamps,
      },
    }))
}

// Inside a write. What a lock hides isn't kept.
export function keepEarlierList(
  store: Store,
  record: string,
  field: string,
  { list, stamp }: EarlierList,
): void {
  store.run(
    `INSERT OR REPLACE INTO sync_lists (record, field, stamp, entries, stamps)
     SELECT ?, ?, ?, ?, ? WHERE NOT EXISTS (SELECT 1 FROM items WHERE id = substr(?, 6) AND locked)`,
    ...[record, field, stamp],
    ...[JSON.stringify([...list.entries]), JSON.stringify(list.stamps), record],
  )
  store.run(
    `DELETE FROM sync_lists WHERE record = :record AND field = :field AND stamp NOT IN (
       SELECT stamp FROM sync_lists WHERE record = :record AND field = :field
       ORDER BY stamp DESC LIMIT ${KEPT_LISTS})`,
    { record, field },
  )
}

export function forgetOldLists(store: Store, nowMs: number): void {
  store.run(
    `DELETE FROM sync_lists WHERE kept_at < ? AND field NOT GLOB '${OWN}*'`,
    nowMs - KEPT_MS,
  )
}
