import type { Store } from './store'

const WEEK_MS = 7 * 24 * 60 * 60 * 1000

// D5. In milliseconds. One wrong clock alone must not empty the trash of all devices.
export function agreedTime(store: Store, now: Date): number {
  const own = now.getTime()
  const others = newestHead(store) ?? own
  if (own <= others) return own
  return own - others > WEEK_MS && isLeftAlone(store, own) ? own : others
}

// From when on something counts as old. A clock that is behind must not make it older than it is.
export function latestTime(store: Store, now: Date): number {
  return Math.max(now.getTime(), newestHead(store) ?? 0)
}

function newestHead(store: Store): number | null {
  const sql = 'SELECT max(time) AS time FROM sync_read_heads'
  return store.get<{ time: number | null }>(sql)?.time ?? null
}

// The others have been silent for a week: that can also be an error of this clock. Somebody has a
// week to notice it, and every sign of the others begins it anew.
function isLeftAlone(store: Store, own: number): boolean {
  store.run(
    'UPDATE sync_self SET alone_since = :own WHERE alone_since IS NULL OR alone_since > :own',
    { own },
  )
  return store.get('SELECT 1 FROM sync_self WHERE alone_since <= ?', own - WEEK_MS) !== undefined
}
