import { isSameDay } from 'date-fns'
import { isSameValue } from '../../../shared/lists/same-value'
import type { Item } from '../../../shared/records'
import { commonValues } from '../../../shared/text/common-ends'

// The list of items as the pages hold it: many thousand rows, changed one at a time.

export type ItemList = readonly Item[]

export function itemById(items: ItemList, id: string | null | undefined): Item | undefined {
  return id ? items[placeOf(items, id)] : undefined
}

export function setRow(items: ItemList, item: Item): ItemList {
  const place = placeOf(items, item.id)
  return place < 0 ? withRowsBehind(items, [item]) : withRows(items, new Map([[place, item]]))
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
  if (place < 0) return items
  const next = items.toSpliced(place, 1)
  handOnPlaces(items, next, NOWHERE_ELSE, 1)
  return next
}

// A fresh list from the backend. Rows of open tabs that it lacks stay at its end, and
// rows that say the same as before keep their identity: what draws them can skip them.
export function adoptList(
  items: ItemList,
  incoming: ItemList,
  openTabIds: readonly string[],
): ItemList {
  const { start, end } = commonValues(items, incoming)
  let merged: Item[] | undefined
  const elsewhere = new Map<string, number>()
  let shift = end > 0 ? Math.abs(items.length - incoming.length) : 0
  // Most rows follow one another as before.
  let next = start
  for (let place = start; place < incoming.length - end; place++) {
    const row = incoming[place]!
    const former = row === items[next] ? next : placeOf(items, row.id)
    const before = items[former]
    if (before && before !== row && isListed(before) && isSameValue(before, row)) {
      merged ??= incoming.slice()
      merged[place] = before
    }
    if (before && Math.abs(former - place) <= MAX_SHIFT) {
      shift = Math.max(shift, Math.abs(former - place))
      next = former + 1
    } else elsewhere.set(row.id, place)
  }
  const rows = merged ?? incoming
  handOnPlaces(items, rows, elsewhere, shift)
  const kept = openTabIds
    .filter(id => placeOf(rows, id) < 0)
    .map(id => placeOf(items, id))
    .filter(place => place >= 0)
  const adopted = withRowsBehind(
    rows,
    [...new Set(kept)].sort((a, b) => a - b).map(place => unlistedRow(items[place]!)),
  )
  const isSame = adopted.length === items.length && adopted.every((row, at) => row === items[at])
  return isSame ? items : adopted
}

// The rows of both lists between the first and the last place where they are different.
export function whatDiffers(one: ItemList, other: ItemList): ItemList {
  const { start, end } = commonValues(one, other)
  return [...one.slice(start, one.length - end), ...other.slice(start, other.length - end)]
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
  handOnPlaces(items, next, NOWHERE_ELSE, 0)
  return next
}

function withRowsBehind(items: ItemList, rows: readonly Item[]): ItemList {
  if (rows.length === 0) return items
  const next = items.concat(rows)
  const places = new Map(rows.map(({ id }, place) => [id, items.length + place]))
  handOnPlaces(items, next, places, 0)
  return next
}

// Where the rows of a list stand, or stood some changes ago. To count thousands of them takes longer
// than all else that a change costs: the next list takes them over, until too much has moved. They
// are never written to, for older lists are still asked.
interface Places {
  counted: ReadonlyMap<string, number>
  // Of rows that came since, or moved far.
  newer: ReadonlyMap<string, number>
  // How far a row can be from there by now.
  shift: number
}

const MAX_SHIFT = 100

const placesOf = new WeakMap<ItemList, Places>()

const NOWHERE_ELSE: ReadonlyMap<string, number> = new Map()

// `elsewhere`: where the rows of `next` stand that weren't in `items`, or more than `shift` away.
function handOnPlaces(
  items: ItemList,
  next: ItemList,
  elsewhere: ReadonlyMap<string, number>,
  shift: number,
): void {
  const places = placesOf.get(items)
  if (!places || places.shift + shift > MAX_SHIFT) return
  if (places.newer.size + elsewhere.size > MAX_SHIFT) return
  const newer = elsewhere.size > 0 ? new Map([...places.newer, ...elsewhere]) : places.newer
  placesOf.set(next, { ...places, newer, shift: places.shift + shift })
}

function placeOf(items: ItemList, id: string): number {
  let places = placesOf.get(items)
  if (!places) {
    const counted = new Map(items.map((item, place) => [item.id, place]))
    places = { counted, newer: new Map(), shift: 0 }
    placesOf.set(items, places)
  }
  const place = places.newer.get(id) ?? places.counted.get(id)
  if (place === undefined) return -1
  for (let away = 0; away <= places.shift; away++) {
    if (items[place - away]?.id === id) return place - away
    if (items[place + away]?.id === id) return place + away
  }
  return -1
}
