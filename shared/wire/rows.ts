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
    const places = new Map(this.last.map((row, place) => [row, place]))
    const entries: string[] = []
    let from = 0
    let to = 0
    const closeRun = () => {
      if (to > from) entries.push(`[${from},${to}]`)
      from = to = 0
    }
    for (const row of rows) {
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
