import type { Store } from './store'

const DAY_MS = 24 * 60 * 60 * 1000
const WEEK_MS = 7 * DAY_MS
const YEAR_MS = 365 * DAY_MS
const STEADY = 'steady-clock'
const LASTING = 'lasting-time'

// By which things are old enough to be deleted, in milliseconds. A wrong clock must not empty the
// trash: neither here nor, where there are other devices, on them (D5).
export function agreedTime(store: Store, now: Date): number {
  const own = now.getTime()
  const others = newestHead(store)
  const steady = steadyTime(store, own)
  if (others === null) return steady
  if (own <= others) return own
  const isAlone = own - others > WEEK_MS && isLeftAlone(store, own)
  return isAlone ? Math.max(others, steady) : others
}

// From when on something counts as old. A clock that is behind must not make it older than it is.
export function latestTime(store: Store, now: Date): number {
  return Math.max(now.getTime(), newestHead(store) ?? 0)
}

// A clock for durations: the differences of its times tell how long something lasted. It never goes
// back, and goes on under a clock that is years behind: putting that right makes nothing older.
export function lastingTime(store: Store, now: Date): number {
  const agreed = agreedTime(store, now)
  const known = readMeta<Lasting>(store, LASTING) ?? { time: agreed, clock: agreed }
  const { time, clock, behind } = known
  const passed = agreed - clock
  const goesOn = time - clock > WEEK_MS && passed <= WEEK_MS
  const isBehind = time - agreed > WEEK_MS
  // What comes now is later than what came before the clock fell behind.
  const least = isBehind && behind === undefined ? time + 1 : time
  const next: Lasting = {
    time: Math.max(least, goesOn ? time + passed : agreed),
    clock: agreed,
    behind: isBehind ? (behind ?? time) : undefined,
    leap: known.leap,
  }
  if (behind !== undefined && !isBehind) next.leap = { from: behind, until: time, to: next.time }
  writeMeta(store, LASTING, next)
  return next.time
}

// As it stood within the last hour, without a write.
export function lastLastingTime(store: Store): number {
  return readMeta<Lasting>(store, LASTING)?.time ?? 0
}

// Where this time went on under a clock that was behind, it lacks the pause before that. What it said
// `from` there `until` the clock was put right happened as late as `to`, for all that is known.
export function lastLeap(store: Store): Leap | undefined {
  return readMeta<Lasting>(store, LASTING)?.leap
}

interface Lasting {
  time: number
  // What was agreed on at that moment.
  clock: number
  // As it stood when the clock fell behind.
  behind?: number | undefined
  leap?: Leap | undefined
}

interface Leap {
  from: number
  until: number
  to: number
}

// Where a clock leaps ahead, that may be a pause of the program or an error. So what it says counts
// when it has gone on for a week from there. Two more leaps vouch for what was said before them: one
// alone can be an error, and so can two in a row, but they don't vouch for each other.
function steadyTime(store: Store, own: number): number {
  const known = readMeta<Steady>(store, STEADY)
  let time = known?.time ?? own
  // The clock went back: the rest was an error.
  const ahead = (known?.ahead ?? []).filter(({ from }) => from <= own)
  const last = ahead.at(-1)
  if (last && own - last.to <= DAY_MS) last.to = own
  else ahead.push({ from: own, to: own })
  for (const [place, { from, to }] of ahead.entries()) {
    const leapsSince = ahead.length - 1 - place
    // A broken clock says something else at each start.
    const isVouchedFor = leapsSince >= 2 && own - to < YEAR_MS
    if (own - from >= WEEK_MS && (leapsSince === 0 || isVouchedFor)) time = Math.max(time, to)
  }
  const isSteady = own - time <= DAY_MS
  const next: Steady = isSteady
    ? { time: own, ahead: [] }
    : { time, ahead: ahead.filter(({ to }) => to > time).slice(-MOST_LEAPS) }
  writeMeta(store, STEADY, next)
  return next.time
}

const MOST_LEAPS = 10

interface Steady {
  time: number
  // What the clock said since, further ahead: from each leap to the next.
  ahead?: { from: number; to: number }[]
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
