import { longestRise } from './longest-rise'
import { isSameValue } from './same-value'

// What two hands have made of one value, put together: records by their fields, lists by the ids of
// their entries. Where both changed the same field of the same entry, `mine` holds: it is the later one.
// What one took out is gone, unless the other has written in it.

export interface Sides<Value> {
  // What both went on from.
  began: Value
  mine: Value
  stored: Value
}

export function mergeChanges<Value>({ began, mine, stored }: Sides<Value>): Value {
  if (isSameValue(mine, began)) return stored
  if (isSameValue(stored, began)) return mine
  // Each branch makes what it was given.
  if (Array.isArray(mine) && Array.isArray(stored)) {
    return mergeLists({ began: Array.isArray(began) ? began : [], mine, stored }) as Value
  }
  if (isRecord(mine) && isRecord(stored)) {
    return mergeRecords({ began: isRecord(began) ? began : {}, mine, stored }) as Value
  }
  return mine
}

type Fields = Readonly<Record<string, unknown>>

function mergeRecords({ began, mine, stored }: Sides<Fields>): Fields {
  const merged: Record<string, unknown> = {}
  for (const key of Object.keys({ ...stored, ...mine })) {
    const value = mergeChanges({ began: began[key], mine: mine[key], stored: stored[key] })
    if (value !== undefined) merged[key] = value
  }
  return merged
}

type Entries = ReadonlyMap<string, unknown>

function mergeLists({ began, mine, stored }: Sides<readonly unknown[]>): unknown[] {
  const [before, wanted, now] = [entriesOf(began), entriesOf(mine), entriesOf(stored)]
  const merged = new Map<string, unknown>()
  for (const id of new Set([...now.keys(), ...wanted.keys()])) {
    const sides = { began: before.get(id), mine: wanted.get(id), stored: now.get(id) }
    if (wanted.has(id)) merged.set(id, mergeChanges(sides))
    else if (!before.has(id) || isWrittenIn(sides)) merged.set(id, sides.stored)
  }
  const order = moveAmong([...now.keys()], [...wanted.keys()], movedBetween(before, wanted, now))
  return order.map(id => merged.get(id)).filter(entry => entry !== undefined)
}

function isWrittenIn({ began, stored }: Pick<Sides<unknown>, 'began' | 'stored'>): boolean {
  return isRecord(began) && isRecord(stored) && began.text !== stored.text
}

// The stored order, with the moved ids where the wanted order has them: behind the same neighbour,
// and behind what others have put there. Those that come first stand before the first neighbour that
// both orders know. Ids that are new to the stored order are moved ones, too.
export function moveAmong(
  stored: readonly string[],
  wanted: readonly string[],
  moved: ReadonlySet<string>,
): string[] {
  const standing = new Set(stored.filter(id => !moved.has(id)))
  const behind = new Map<string, string[]>()
  const first: string[] = []
  let row = first
  for (const id of wanted) {
    if (moved.has(id)) row.push(id)
    else if (standing.has(id)) {
      row = []
      behind.set(id, row)
    }
  }
  const order: string[] = []
  let waiting: readonly string[] = first
  for (const id of standing) {
    const next = behind.get(id)
    if (next) {
      order.push(...waiting)
      waiting = next
    }
    order.push(id)
  }
  return [...order, ...waiting]
}

// `wanted` is a list as a page showed it when its user dragged one row there. What isn't in the list
// any more doesn't come back by it. Without `dragged` the whole order is meant.
export function orderAfterDrag(
  stored: readonly string[],
  wanted: readonly string[],
  dragged: string | undefined,
): readonly string[] {
  if (dragged === undefined) return wanted
  return stored.includes(dragged) ? moveAmong(stored, wanted, new Set([dragged])) : stored
}

// As few as lead from the one order to the other.
function movedBetween(before: Entries, wanted: Entries, now: Entries): Set<string> {
  const places = new Map([...before.keys()].map((id, place) => [id, place]))
  const ids = [...wanted.keys()]
  const kept = longestRise(ids.map(id => (now.has(id) ? (places.get(id) ?? null) : null)))
  return new Set(ids.filter((_, index) => !kept.has(index)))
}

// Old lists can hold an id twice, and lose nothing by it.
function entriesOf(list: readonly unknown[]): Entries {
  const entries = new Map<string, unknown>()
  for (const entry of list) {
    let id = idOf(entry)
    while (entries.has(id)) id += '\0'
    entries.set(id, entry)
  }
  return entries
}

// A label has only its name, in whatever letters.
function idOf(entry: unknown): string {
  if (!isRecord(entry)) return String(entry)
  return typeof entry.id === 'string' ? entry.id : String(entry.name).trim().toLowerCase()
}

function isRecord(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}
