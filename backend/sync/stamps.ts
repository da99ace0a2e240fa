// "<time, 11 digits><count, 4 digits>.<node>" in base 36: stamps compare as strings.
export type Stamp = string

// By the name of a field, or by the id of a device.
export type Stamps = Record<string, Stamp>

const TIME_DIGITS = 11
const COUNT_DIGITS = 4
const MAX_COUNT = 36 ** COUNT_DIGITS - 1

// `last` is the greatest stamp that this device ever made or read.
export function nextStamp(last: Stamp, clockMs: number, node: string): Stamp {
  const time = Math.max(0, Math.floor(clockMs))
  const lastTime = timeOf(last)
  if (time > lastTime) return written(time, 0, node)
  const count = Number.parseInt(last.slice(TIME_DIGITS, TIME_DIGITS + COUNT_DIGITS), 36)
  return count < MAX_COUNT ? written(lastTime, count + 1, node) : written(lastTime + 1, 0, node)
}

// -1 for no stamp at all.
export function timeOf(stamp: Stamp): number {
  return stamp === '' ? -1 : Number.parseInt(stamp.slice(0, TIME_DIGITS), 36)
}

export function nodeOf(stamp: Stamp): string {
  return stamp.slice(TIME_DIGITS + COUNT_DIGITS + 1)
}

export function madeBy(node: string, stamp: Stamp): Stamp {
  return stamp.slice(0, TIME_DIGITS + COUNT_DIGITS + 1) + node
}

export function later(one: Stamp = '', other: Stamp = ''): Stamp {
  return one > other ? one : other
}

export function earlier(one: Stamp, other: Stamp): Stamp {
  return one < other ? one : other
}

// Everything that `known` holds, `knower` knows too.
export function knows(knower: Stamps, known: Stamps): boolean {
  return Object.entries(known).every(([name, stamp]) => stamp <= (knower[name] ?? ''))
}

export function joined(one: Stamps, other: Stamps): Stamps {
  const stamps = { ...one }
  for (const [name, stamp] of Object.entries(other)) stamps[name] = later(stamps[name], stamp)
  return stamps
}

function written(time: number, count: number, node: string): Stamp {
  const digits = (value: number, length: number) => value.toString(36).padStart(length, '0')
  return `${digits(time, TIME_DIGITS)}${digits(count, COUNT_DIGITS)}.${node}`
}
