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
export type RowEntry = object | [from: number, to: number]

// The sender's end of one connection.
export class SentRows {
  private last: readonly string[] = []

  // The list as JSON texts of its entries.
  next({ rows }: JsonRows): string[] {
    const { last } = this
    // As a rule both ends are as they were: no table of thousands of texts is needed then.
    const shorter = Math.min(rows.length, last.length)
    let start = 0
    while (start < shorter && rows[start] === last[start]) start += 1
    let end = 0
    while (end < shorter - start && rows.at(-1 - end) === last.at(-1 - end)) end += 1
    const places = new Map(
      last.slice(start, last.length - end).map((row, place) => [row, start + place]),
    )
    const entries: string[] = []
    let from = 0
    let to = start
    const closeRun = () => {
      if (to > from) entries.push(`[${from},${to}]`)
      from = to = 0
    }
    for (const row of rows.slice(start, rows.length - end)) {
      const place = places.get(row)
      if (place === undefined) {
        closeRun()
        entries.push(row)
      } else {
        if (place !== to) {
          closeRun()
          from = place
        }
        to = place + 1
      }
    }
    closeRun()
    if (end > 0) entries.push(`[${last.length - end},${last.length}]`)
    this.last = rows
    return entries
  }
}

// The receiver's end of the same connection.
export class ReceivedRows {
  private last: readonly object[] = []

  next(entries: readonly RowEntry[]): object[] {
    const { last } = this
    const rows = entries.flatMap(entry =>
      Array.isArray(entry) ? last.slice(entry[0], entry[1]) : entry,
    )
    this.last = rows
    // Its receiver may sort it.
    return [...rows]
  }
}
