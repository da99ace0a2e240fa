import { commonValues } from '../text/common-ends'

// How a long list travels. Pages ask for all items after each change, and of thousands only
// one or two are new then: a row that the page has from the list before is not sent again,
// only where it stood there.

// A list whose records the database has written as JSON already: thousands of them are
// never made into objects only to become text again.
export class JsonRows<Row extends object = object> {
  declare readonly row?: Row

  constructor(readonly rows: readonly string[]) {}
}

// A record, or the places of rows in the list before: from the first up to the second.
export type RowEntry = object | Places

// The sender's end of one connection.
export class SentRows {
  private last: readonly string[] = []

  // The list as JSON texts of its entries.
  next({ rows }: JsonRows): string[] {
    const entries = entriesOf(rows, this.last)
    this.last = rows
    return entries.map(entry => (typeof entry === 'string' ? entry : `[${entry}]`))
  }
}

type Places = [from: number, to: number]

// What `rows` are, said by what stood in the list before.
export function entriesOf(rows: readonly string[], last: readonly string[]): (string | Places)[] {
  // As a rule both ends are as they were, and so is what lies between the few rows that were
  // changed, moved or removed: no table of thousands of texts is needed then.
  const { start, end } = commonValues(rows, last)
  let places: Map<string, number> | undefined
  const placeOf = (row: string) => {
    places ??= new Map(last.slice(start, last.length - end).map((text, at) => [text, start + at]))
    return places.get(row)
  }
  const entries: (string | Places)[] = []
  let from = 0
  // Where the row is expected.
  let next = start
  const closeRun = () => {
    if (next > from) entries.push([from, next])
  }
  for (let at = start; at < rows.length - end; at++) {
    const row = rows[at]!
    if (row !== last[next]) {
      closeRun()
      from = next
      const follower = rows[at + 1]
      const isAlone = follower === last[next] || follower === last[next + 1]
      const place = row === last[next + 1] ? next + 1 : isAlone ? undefined : placeOf(row)
      if (place === undefined) {
        entries.push(row)
        continue
      }
      from = next = place
    }
    next += 1
  }
  closeRun()
  if (end > 0) entries.push([last.length - end, last.length])
  return entries
}

// The receiver's end of the same connection.
export class ReceivedRows {
  private last: object[] = []

  next(entries: readonly RowEntry[]): object[] {
    if (!this.patch(entries)) {
      const { last } = this
      const isPlaces = (entry: RowEntry): entry is Places => Array.isArray(entry)
      const lengths = entries.map(entry => (isPlaces(entry) ? entry[1] - entry[0] : 1))
      // Of tens of thousands `flatMap` makes a list in five times the time.
      const next = new Array<object>(lengths.reduce((sum, length) => sum + length, 0))
      let place = 0
      for (const entry of entries) {
        if (!isPlaces(entry)) next[place++] = entry
        else for (let at = entry[0]; at < entry[1]; at++) next[place++] = last[at]!
      }
      this.last = next
    }
    // A copy, for whoever gets the list may sort it.
    return this.last.slice()
  }

  // Exchanges what is new in a few places. False: there are many, or rows have changed their order.
  private patch(entries: readonly RowEntry[]): boolean {
    if (entries.length > MAX_ARGUMENTS) return false
    const { length } = this.last
    const changes: [from: number, to: number, fresh: object[]][] = []
    let fresh: object[] = []
    let end = 0
    for (const entry of [...entries, [length, length]]) {
      if (!Array.isArray(entry)) {
        fresh.push(entry)
        continue
      }
      const [from, to] = entry as [number, number]
      if (from < end || changes.length === MAX_PLACES) return false
      changes.push([end, from, fresh])
      fresh = []
      end = to
    }
    // From behind: the places before it stay.
    for (const [from, to, fresh] of changes.reverse()) this.last.splice(from, to - from, ...fresh)
    return true
  }
}

const MAX_PLACES = 100
// Of `splice`: the stack holds a hundred thousand or so.
const MAX_ARGUMENTS = 10_000
