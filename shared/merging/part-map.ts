import type { PagePart } from './page-part'

// Something about parts of a page, in a row for each list or frame: long ones have tens of thousands, for which
// a Map takes several times as long.
export class PartMap<Value> {
  private readonly rows = new Map<PagePart | null, (Value | undefined)[]>()

  get({ parent, place }: PagePart): Value | undefined {
    return this.rows.get(parent)?.[place]
  }

  has(part: PagePart): boolean {
    return this.get(part) !== undefined
  }

  set({ parent, place }: PagePart, value: Value): void {
    let row = this.rows.get(parent)
    if (!row) {
      row = new Array(parent?.kids.length ?? 1)
      this.rows.set(parent, row)
    }
    row[place] = value
  }
}
