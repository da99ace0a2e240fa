import type { Store } from './store'

const DAY_MS = 24 * 60 * 60 * 1000
const WEEK_MS = 7 * DAY_MS
const STEADY = 'steady-clock'
const LASTING = 'lasting-time'

// By which things are old enough to be deleted, in milliseconds. A wrong clock must not empty the
// trash: neither here nor, where there are other devices, on them (D5).
export function agreedTime(store: Store, now: Date): number {
  const own = now.getTime()
  const others = newestHead(store)
  if (others === null) return steadyTime(store, own)
  if (own <= others) return own
  return own - others > WEEK_MS && isLeftAlone(store, own) ? own : others
}

// From when on something counts as old. A clock that is behind must not make it older than it is.
export function latestTime(store: Store, now: Date): number {
  return Math.max(now.getTime(), newestHead(store) ?? 0)
}

// Its differences tell how long something lasted. It never goes back, and goes on under a clock that
// is years behind: putting that right makes nothing older.
export function lastingTime(store: Store, now: Date): number {
  const agreed = agreedTime(store, now)
  const { time, clock } = readMeta<Lasting>(store, LASTING) ?? { time: agreed, clock: agreed }
  const passed = agreed - clock
  const isBehind = time - clock > WEEK_MS && passed <= WEEK_MS
  const next: Lasting = {
    time: Math.max(time, isBehind ? time + passed : agreed),
    clock: agreed,
  }
  writeMeta(store, LASTING, next)
  return next.time
}

// As it stood within the last hour, without a write.
export function lastLastingTime(store: Store): number {
  return readMeta<Lasting>(store, LASTING)?.time ?? 0
}

interface Lasting {
  time: number
  // What was agreed on at that moment.
  clock: number
}

// A clock that leapt ahead is believed after a week, like one that went on by itself while the
// program wasn't used.
function steadyTime(store: Store, own: number): number {
  const { time, leaptAt } = readMeta<Steady>(store, STEADY) ?? { time: own, leaptAt: null }
  const isLeap = own - time > DAY_MS
  const since = Math.min(leaptAt ?? own, own)
  const next: Steady =
    isLeap && own - since < WEEK_MS ? { time, leaptAt: since } : { time: own, leaptAt: null }
  writeMeta(store, STEADY, next)
  return next.time
}

interface Steady {
  time: number
  // What the clock said when it was first seen so far ahead of it.
  leaptAt: number | null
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

function readMeta<Value>(store: Store, key: string): Value | null {
  const row = store.get<{ value: string }>('SELECT value FROM meta WHERE key = ?', key)
  return row ? JSON.parse(row.value) : null
}

function writeMeta(store: Store, key: string, value: object): void {
  const sql = 'INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)'
  store.run(sql, key, JSON.stringify(value))
}
