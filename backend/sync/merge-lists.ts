import { mergeOrders, moveAmong } from '../../shared/merging/merge-orders'
import { isTickedElse } from '../../shared/merging/ticked-else'
import { isSameValue, type Value } from './merge'
import { joined, knows, nodeOf, type Stamp, type Stamps, timeOf } from './stamps'

// A list that several devices change, entry by entry (docs/sync.md: E). No clock, no store.

export type Entry = Record<string, Value>
// By their ids, in their order.
export type Entries = ReadonlyMap<string, Entry>

export interface List {
  entries: Entries
  // Of the order, of each entry that was ever in the list, and of what was changed in one since. What
  // was taken out keeps the stamps that its remover knew.
  stamps: Stamps
}

// The stamp of what nobody has written: it was there at first. Older than any other.
export const NEVER = '0'

// Names of stamps. Those of an entry's parts hold no slash.
const ORDER = ''
const ofWriter = (node: string) => `@${node}`
// The last time that this device changed the order.
const ofOrder = (node: string) => `~${node}`
const ofEntry = (id: string) => `/${id}`
const ofPart = (id: string, part: string) => `${part}/${id}`
// The last time that this device used the entry.
const ofUse = (id: string, node: string) => ofPart(id, ofWriter(node))
const idIn = (name: string) => (name.includes('/') ? name.slice(name.indexOf('/') + 1) : null)

// With what was written as a whole, by a program that gives entries no stamps.
export function withWhole(list: List, stamp: Stamp): List {
  return { ...list, stamps: { ...list.stamps, [ofWriter(nodeOf(stamp))]: stamp } }
}

// Two copies of one home write under one name: what only the other one has put in this one doesn't know.
export function knowsWhole({ stamps }: List, { entries }: List, stamp: Stamp): boolean {
  const isKnown = (id: string) => stamps[ofEntry(id)] !== undefined
  return stamp <= (stamps[ofWriter(nodeOf(stamp))] ?? '') && [...entries.keys()].every(isKnown)
}

// As if all of it had been written at once.
export function newList(entries: Entries, stamp: Stamp): List {
  const names = [ORDER, ...[...entries.keys()].map(ofEntry)]
  return { entries, stamps: Object.fromEntries(names.map(name => [name, stamp])) }
}

// What somebody made of it: only what he changed counts as written by him.
export function changeList(before: List, entries: Entries, stamp: Stamp): List {
  const stamps = { ...before.stamps }
  for (const [id, entry] of entries) {
    const old = before.entries.get(id)
    // Back again, it is as he put it there.
    const isBack = !old && before.stamps[ofEntry(id)] !== undefined
    if (!old) stamps[ofEntry(id)] = stamp
    for (const part of old ? changedParts(old, entry) : isBack ? Object.keys(entry) : []) {
      stamps[ofPart(id, part)] = stamp
    }
  }
  if (isReordered(before.entries, entries)) stamps[ORDER] = stamps[ofOrder(nodeOf(stamp))] = stamp
  return { entries, stamps }
}

// Written once more as it is: all that it holds counts as changed now.
export function writtenAnew({ entries, stamps }: List, stamp: Stamp): List {
  const anew = changeList({ entries: new Map(), stamps }, entries, stamp)
  const order = { [ORDER]: stamp, [ofOrder(nodeOf(stamp))]: stamp }
  return { entries, stamps: { ...anew.stamps, ...order } }
}

// Whoever takes one of them out without knowing of this keeps it, also when his clock is ahead.
export function withUsed(list: List, ids: readonly string[], stamp: Stamp): List {
  const used = ids.filter(id => list.entries.has(id))
  const stamps = Object.fromEntries(used.map(id => [ofUse(id, nodeOf(stamp)), stamp]))
  return { ...list, stamps: { ...list.stamps, ...stamps } }
}

// Of lists that stood here before, the newest first, the one whose order both have begun from.
export function commonOrder(one: List, other: List, earlier: readonly List[]): Entries | null {
  if (one.stamps[ORDER] === other.stamps[ORDER]) return null
  const found = earlier.find(({ stamps }) => {
    const names = Object.keys(stamps).filter(name => name === ORDER || name.startsWith(ofOrder('')))
    const known = Object.fromEntries(names.map(name => [name, stamps[name]!]))
    return [one, other].every(list => knows(list.stamps, known))
  })
  return found?.entries ?? null
}

// With what was changed in either. `held`: the one that holds where neither was later. `began`: see
// `commonOrder`; without it the later order holds.
export function mergeLists(held: List, other: List, began: Entries | null = null): List {
  const isOtherLater = (held.stamps[ORDER] ?? '') < (other.stamps[ORDER] ?? '')
  const before = began ?? (isOtherLater ? held : other).entries
  const entries = new Map<string, Entry>()
  const stamps = joined(held.stamps, other.stamps)
  // Of what both added in one place the earlier stands first.
  const [mine, stored] = [held, other].map(list => [...list.entries.keys()])
  for (const id of mergeOrders({ began: [...before.keys()], mine: mine!, stored: stored! })) {
    const entry = mergeEntry(id, held, other)
    if (entry) entries.set(id, entry)
  }
  // What was changed in an entry that is gone isn't in the older one that keeps it.
  for (const name of Object.keys(stamps)) {
    const id = idIn(name)
    if (id === null || !entries.has(id)) continue
    const [one, two] = [held, other].map(list => list.entries.has(id))
    const stamp = one === two ? stamps[name] : (one ? held : other).stamps[name]
    if (stamp) stamps[name] = stamp
    else delete stamps[name]
  }
  joinTwins(entries, stamps, held, other)
  return { entries, stamps }
}

// Of tasks that both have put there in the same words one stays, done if either is.
function joinTwins(entries: Map<string, Entry>, stamps: Stamps, held: List, other: List): void {
  const idsByText = new Map<Value | undefined, string>()
  for (const [id, { text }] of entries) if (!other.entries.has(id)) idsByText.set(text, id)
  for (const [id, { text }] of [...entries]) {
    const twin = text && !held.entries.has(id) && idsByText.get(text)
    if (!twin) continue
    idsByText.delete(text)
    const [kept, gone] = id < twin ? [id, twin] : [twin, id]
    if (entries.get(gone)!.done && !entries.get(kept)!.done) {
      entries.set(kept, { ...entries.get(kept), done: true })
      stamps[ofPart(kept, 'done')] = stamps[ofPart(gone, 'done')] ?? stamps[ofEntry(gone)]!
    }
    entries.delete(gone)
  }
}

// J6. With the entries that somebody had made in a list of his own before his device joined, and with what
// he had changed in those that were there at first. What the fleet has ever changed or taken out stays so.
export function withOwnEntries(list: List, own: List): Map<string, Entry> {
  const isOlder = (name: string) => timeOf(list.stamps[name] ?? '') <= 0
  const entries = new Map(list.entries)
  const added = new Set<string>()
  for (const [id, entry] of own.entries) {
    if (!isOlder(ofEntry(id))) continue
    const there = list.entries.get(id)
    if (there) {
      const parts = changedParts(there, entry).filter(
        part => own.stamps[ofPart(id, part)] && isOlder(ofPart(id, part)),
      )
      entries.set(id, withParts(there, entry, parts))
    } else if (own.stamps[ofEntry(id)] !== NEVER) {
      entries.set(id, entry)
      added.add(id)
    }
  }
  const order = moveAmong([...list.entries.keys()], [...own.entries.keys()], added)
  return new Map(order.map(id => [id, entries.get(id)!]))
}

// What came with a device that joined counts like anything else from now on.
export function asWritten({ entries, stamps }: List, stamp: Stamp): List {
  const written = Object.entries(stamps).map(([name, each]) => {
    const id = idIn(name)
    const isThere = id === null || entries.has(id)
    return [name, isThere && each !== NEVER && timeOf(each) === 0 ? stamp : each]
  })
  return { entries, stamps: Object.fromEntries(written) }
}

export function isSameList(one: List, other: List): boolean {
  return isSameValue(one.stamps, other.stamps) && changesBetween(one.entries, other.entries) === 0
}

// A program that knows no entries writes a list as a whole. It had one of these before, the newest
// first, and has changed something in it: rather the one that is most like what it wrote.
export function beganFrom(earlier: readonly List[], written: Entries): List | null {
  const changes = earlier.map(list => changesBetween(list.entries, written))
  const least = Math.min(...changes.filter(count => count > 0))
  return earlier[changes.indexOf(least)] ?? earlier[0] ?? null
}

function mergeEntry(id: string, held: List, other: List): Entry | null {
  const [one, two] = [held.entries.get(id), other.entries.get(id)]
  if (!one) return two && !knowsEntry(held, other, id, two) ? two : null
  if (!two) return knowsEntry(other, held, id, one) ? null : one
  const later = changedParts(one, two).filter(part => isLater(other, held, id, part))
  const entry = withParts(one, two, later)
  return isTickedElse(entry, one, two) ? { ...entry, done: false } : entry
}

function withParts(one: Entry, other: Entry, parts: readonly string[]): Entry {
  if (parts.length === 0) return one
  const { ...entry } = one
  for (const part of parts) {
    if (other[part] === undefined) delete entry[part]
    else entry[part] = other[part]
  }
  return entry
}

// Whoever took it out knew it as it stands in the other list. What is older than any fleet everybody
// has known (J6). A later stamp of the entry alone came with a device that joined: whoever puts one back
// stamps its parts.
function knowsEntry(list: List, other: List, id: string, entry: Entry): boolean {
  const isKnown = (name: string, known: Stamp) => {
    const stamp = other.stamps[name] ?? ''
    return timeOf(stamp) <= 0 || stamp <= known
  }
  const known = list.stamps[ofEntry(id)]
  // One that a device brought along when it joined can have gone without anybody having seen it.
  const wasHere = known === NEVER || timeOf(known ?? '') > 0
  if (!wasHere && !isKnown(ofEntry(id), '')) return false
  const uses = Object.keys(other.stamps).filter(name => name.startsWith('@') && idIn(name) === id)
  const parts = Object.keys(entry).map(part => ofPart(id, part))
  return [...parts, ...uses].every(name => isKnown(name, list.stamps[name] ?? ''))
}

// An entry that was written twice as a whole came with a device that joined: how old its parts are there
// nobody knows. So what somebody has changed in it holds.
function isLater({ stamps }: List, than: List, id: string, part: string): boolean {
  const names = [ofPart(id, part), ofEntry(id)]
  const name = names.find(name => stamps[name] !== than.stamps[name])
  return name !== undefined && (stamps[name] ?? '') > (than.stamps[name] ?? '')
}

// What is off can also be left out.
function changedParts(one: Entry, other: Entry): string[] {
  const parts = new Set([...Object.keys(one), ...Object.keys(other)])
  return [...parts].filter(part => !isSameValue(one[part] || null, other[part] || null))
}

function changesBetween(before: Entries, after: Entries): number {
  const ids = [...new Set([...before.keys(), ...after.keys()])]
  const changed = ids.filter(id => {
    const [old, now] = [before.get(id), after.get(id)]
    return !old || !now || changedParts(old, now).length > 0
  })
  return changed.length + Number(isReordered(before, after))
}

function isReordered(before: Entries, after: Entries): boolean {
  const [old, now] = [[...before.keys()], [...after.keys()]]
  return !isSameValue(
    old.filter(id => after.has(id)),
    now.filter(id => before.has(id)),
  )
}
