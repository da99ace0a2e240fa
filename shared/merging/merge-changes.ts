import { isSameValue } from '../lists/same-value'
import { asShown, dropAmong, mergeOrders } from './merge-orders'
import { isTickedElse } from './ticked-else'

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
  return isTickedElse(merged, mine, stored) ? { ...merged, done: false } : merged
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
  const ids = (entries: Entries) => [...entries.keys()]
  const order = mergeOrders({ began: ids(before), mine: ids(wanted), stored: ids(now) })
  return order.map(id => merged.get(id)).filter(entry => entry !== undefined)
}

function isWrittenIn({ began, stored }: Pick<Sides<unknown>, 'began' | 'stored'>): boolean {
  return isRecord(began) && isRecord(stored) && began.text !== stored.text
}

// `wanted` is a list as a page showed it when its user dragged one row there. What isn't in the list
// any more doesn't come back by it. Without `dragged` the whole order is meant. `stored`: by which number
// or rank each stands. Two computers can give the same one twice: pages show these by their names.
export function orderAfterDrag(
  stored: ReadonlyMap<string, number | string | null>,
  wanted: readonly string[],
  dragged: string | undefined,
): readonly string[] {
  if (dragged === undefined) return wanted
  const order = asShown(stored, wanted)
  return stored.has(dragged) ? dropAmong(order, wanted, new Set([dragged])) : order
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
