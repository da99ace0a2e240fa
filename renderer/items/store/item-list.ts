import { isSameDay } from 'date-fns'
import type { Item } from '../../../shared/records'

// The list of items as the pages hold it: many thousand rows, changed one at a time.
// Each list has an index of its rows' places, built when first asked for and handed on
// to the next list where the places stay.

export type ItemList = readonly Item[]

const placesOf = new WeakMap<ItemList, Map<string, number>>()

export function itemById(items: ItemList, id: string | null | undefined): Item | undefined {
  return id ? items[placeOf(items, id)] : undefined
}

export function setRow(items: ItemList, item: Item): ItemList {
  const place = placeOf(items, item.id)
  if (place < 0) {
    const next = [...items, item]
    const places = placesOf.get(items)
    // An older list may still be asked: `placeOf` checks what it finds here.
    if (places) placesOf.set(next, places.set(item.id, items.length))
    return next
  }
  return withRows(items, new Map([[place, item]]))
}

// Rows that the list doesn't have are not added.
export function replaceRows(items: ItemList, changed: readonly Item[]): ItemList {
  const rows = new Map<number, Item>()
  for (const item of changed) {
    const place = placeOf(items, item.id)
    if (place >= 0) rows.set(place, item)
  }
  return rows.size === 0 ? items : withRows(items, rows)
}

export function removeRow(items: ItemList, id: string): ItemList {
  const place = placeOf(items, id)
  return place < 0 ? items : items.toSpliced(place, 1)
}

// A fresh list from the backend. Rows of open tabs that it lacks stay at its end, and
// rows that say the same as before keep their identity: what draws them can skip them.
export function adoptList(
  items: ItemList,
  incoming: ItemList,
  openTabIds: readonly string[],
): ItemList {
  const kept = openTabIds
    .filter(id => placeOf(incoming, id) < 0)
    .map(id => placeOf(items, id))
    .filter(place => place >= 0)
  // Most rows follow one another as before.
  let next = 0
  const rows = incoming.map(row => {
    const place = items[next]?.id === row.id ? next : placeOf(items, row.id)
    const before = items[place]
    if (!before) return row
    next = place + 1
    return isListed(before) && isSameValue(before, row) ? before : row
  })
  rows.push(...[...new Set(kept)].sort((a, b) => a - b).map(place => unlistedRow(items[place]!)))
  const isSame = rows.length === items.length && rows.every((row, place) => row === items[place])
  if (isSame) return items
  const places = placesOf.get(incoming)
  if (places) {
    for (let place = incoming.length; place < rows.length; place++) {
      places.set(rows[place]!.id, place)
    }
    placesOf.set(rows, places)
  }
  return rows
}

// False: only its open tab still holds the row. It was deleted, or the list is that of another project.
export function isListed(item: Item): boolean {
  return !unlisted.has(item)
}

const unlisted = new WeakSet<Item>()

function unlistedRow(row: Item): Item {
  if (unlisted.has(row)) return row
  const own = { ...row }
  unlisted.add(own)
  return own
}

// For what shows an item beside its page, and isn't to be drawn anew while somebody writes there:
// the same row until something else than the time of day of its last change is new.
export function faceOf(item: Item): Item {
  return faces.get(item) ?? item
}

const faces = new WeakMap<Item, Item>()

function withRows(items: ItemList, rows: ReadonlyMap<number, Item>): ItemList {
  const next = items.slice()
  for (const [place, item] of rows) {
    const face = faceOf(items[place]!)
    const { updated_at } = item
    if (isSameDay(face.updated_at, updated_at) && isSameValue({ ...face, updated_at }, item)) {
      faces.set(item, face)
    }
    next[place] = item
  }
  const places = placesOf.get(items)
  if (places) placesOf.set(next, places)
  return next
}

function placeOf(items: ItemList, id: string): number {
  let places = placesOf.get(items)
  if (!places) {
    places = new Map(items.map((item, place) => [item.id, place]))
    placesOf.set(items, places)
  }
  const place = places.get(id)
  return place !== undefined && items[place]?.id === id ? place : -1
}

// Of JSON values. Runs over every field of every row at each refresh: lists of keys would
// take three times as long.
function isSameValue(a: unknown, b: unknown): boolean {
  if (a === b) return true
  if (typeof a !== 'object' || typeof b !== 'object' || a === null || b === null) return false
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((value, index) => isSameValue(value, b[index]))
  }
  const [left, right] = [a as Record<string, unknown>, b as Record<string, unknown>]
  let surplus = 0
  for (const key in left) {
    const value = left[key]
    if (value !== right[key] && !isSameValue(value, right[key])) return false
    surplus += 1
  }
  for (const _ in right) surplus -= 1
  return surplus === 0
}
