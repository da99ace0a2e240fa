const LOOK_MS = 10_000

// The runtime keeps the time zone that it began with, while the window follows the system. Whoever
// travels with the program open would miss the evening of each day in the calendar.
export function followTimeZone(): void {
  setInterval(readTimeZone, LOOK_MS).unref()
}

// The runtime looks again whenever this variable is written, or removed although there is none.
export function readTimeZone(): void {
  const { TZ } = process.env
  if (TZ === undefined) delete process.env.TZ
  else process.env.TZ = TZ
}
