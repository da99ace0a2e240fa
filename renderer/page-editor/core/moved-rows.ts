// The rows of a table, or the entries of a list, in another order: `order` names the old place of each.
// What stands in one goes along with it, and nothing else moves.
export class MovedRows {
  // `at`: where the first one begins.
  constructor(
    readonly at: number,
    readonly sizes: readonly number[],
    readonly order: readonly number[],
  ) {}

  startOf(row: number): number {
    return this.at + sum(this.sizes.slice(0, row))
  }

  newStartOf(row: number): number {
    const before = this.order.slice(0, this.order.indexOf(row))
    return this.at + sum(before.map(each => this.sizes[each] ?? 0))
  }

  // The row in which all of that stands. -1: in none.
  rowAround(from: number, to = from): number {
    let start = this.at
    return this.sizes.findIndex(size => {
      start += size
      return from >= start - size && to <= start && (from < start || to < start)
    })
  }

  map(position: number): number {
    const row = this.rowAround(position)
    return row < 0 ? position : position + this.newStartOf(row) - this.startOf(row)
  }
}

function sum(sizes: readonly number[]): number {
  return sizes.reduce((all, size) => all + size, 0)
}
