import { widthOfTable } from '../text/html-parts'
import { Unmergeable } from './merge-sequences'
import type { PagePart } from './page-part'
import { type Heirs, shareKept } from './part-heirs'
import type { Versions } from './part-order'

// Each column of a table has its place: where one has moved some, or deleted one that the other has written in,
// nobody knows where that belongs.

export function hasMovedColumns(table: PagePart, heirs: Heirs): boolean {
  const rows = table.open.startsWith('<table') ? (table.kids[0]?.kids ?? []) : []
  if (hasReplacedColumn(rows, heirs)) return true
  return rows.some(row => {
    const now = heirs.heirOf(row)
    if (!now || now.html === row.html || now.kids.length !== row.kids.length) return false
    const changed = row.kids.filter((cell, at) => cell.html !== now.kids[at]?.html)
    const [before, cells] = [row, now].map(({ kids }) => new Set(kids.map(({ html }) => html)))
    // Whoever fills an empty row leaves some of it empty.
    const isFilled = changed.every(({ words }) => words.length === 0)
    // "Anna Berger" in the place of "Anna", who is in the next cell, too, was written there.
    const hasMoved = ({ html, place }: PagePart) =>
      cells!.has(html) && before!.has(now.kids[place]!.html)
    if (changed.length < 2 || isFilled || !changed.every(hasMoved)) return false
    // A name that was put into another cell leaves the other rows as they were.
    const places = changed.map(({ place }) => place)
    return !rows.some(other => standsThere(other, places, heirs))
  })
}

function standsThere(row: PagePart, places: readonly number[], heirs: Heirs): boolean {
  const now = heirs.heirOf(row)
  const cells = places.map(place => row.kids[place]?.html)
  return new Set(cells).size > 1 && cells.every((html, at) => html === now?.kids[places[at]!]?.html)
}

// It has another name, and nothing in it any more, or has gone to the place of another one.
function hasReplacedColumn([head, ...rows]: readonly PagePart[], heirs: Heirs): boolean {
  const now = head && heirs.heirOf(head)
  if (!now || now.html === head.html) return false
  const left = rows.filter(row => heirs.heirOf(row))
  const isFilledAt = (at: number) => (row: PagePart | null) => !!row?.kids[at]?.words.length
  const isEmptied = (at: number) =>
    left.some(isFilledAt(at)) && !left.map(row => heirs.heirOf(row)).some(isFilledAt(at))
  const names = new Set(now.kids.map(({ html }) => html))
  const hasMoved = ({ html, words }: PagePart) =>
    html.startsWith('<th') && words.length > 0 && names.has(html)
  return head.kids.some(
    (cell, at) => cell.html !== now.kids[at]?.html && (hasMoved(cell) || isEmptied(at)),
  )
}

// A column that was empty has another name now, or another one stands in its place: nobody can tell where
// something belongs that the other has written there.
export function isFilledUnderOther(table: PagePart, namer: Heirs, writer: Heirs): boolean {
  const rowsIn = (part: PagePart | null) =>
    part?.open.startsWith('<table') ? (part.kids[0]?.kids ?? []) : []
  const [head, ...rows] = rowsIn(table)
  const now = head && namer.heirOf(head)
  if (!now || now.html === head.html || !head.content.startsWith('<th')) return false
  const isFilledAt = (at: number) => (row: PagePart) => !!row.kids[at]?.words.length
  const written = rowsIn(writer.heirOf(table)).slice(1)
  return head.kids.some((cell, at) => {
    const name = now.kids[at]
    const isOther = cell.words.length > 0 && !!name?.words.length && shareKept(cell, name) === 0
    return isOther && !rows.some(isFilledAt(at)) && written.some(isFilledAt(at))
  })
}

export function checkTable(open: string, content: string, texts: readonly PagePart[]): void {
  const widths = () => new Set(texts.map(({ html }) => widthOfTable(html)))
  // A sum belongs to the third column, say.
  const isOther = open !== texts[0]?.open && widths().size > 1
  // One has moved the row that was the other's head.
  const hasHead = /^<tbody><tr[^>]*><th/.test(content)
  if (isOther || open.includes(' data-header-row') !== hasHead) throw new Unmergeable()
}

// Each has written another row where an empty one was. Null: that isn't so.
export function rowsInstead(
  { old, one, other }: Versions,
  mine: readonly PagePart[],
  theirs: readonly PagePart[],
): string[] | null {
  if (!old?.isEmptyRow || !old.html.includes('<td') || !one || !other) return null
  if (one.isEmptyRow || other.isEmptyRow) return null
  const textAt = (row: PagePart, at: number) => row.kids[at]?.words.join(' ') ?? ''
  const goesOn = (row: PagePart, from: PagePart) =>
    from.kids.every((_, at) => textAt(row, at).startsWith(textAt(from, at)))
  if (goesOn(one, other) || goesOn(other, one)) return null
  // The other can have both of them already.
  const isIn = (rows: readonly PagePart[], { html }: PagePart) =>
    rows.some(row => row.html === html)
  return [...(isIn(theirs, one) ? [] : [one.html]), ...(isIn(mine, other) ? [] : [other.html])]
}
