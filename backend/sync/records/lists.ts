import type { Store } from '../../store/store'
import { type Field, isSameValue, type RecordState } from '../merge'
import {
  beganFrom,
  changeList,
  commonOrder,
  type Entry,
  isSameList,
  knowsWhole,
  mergeLists,
  NEVER,
  newList,
  withUsed,
  withWhole,
  writtenAnew,
} from '../merge-lists'
import { makeStamp, ownNode } from '../self'
import { nodeOf, type Stamp, timeOf } from '../stamps'
import { type EarlierList, earlierLists, keepEarlierList } from './earlier-lists'
import type { Local } from './news'
import {
  type Fields,
  isUnchanged,
  listNames,
  readList,
  unchangedList,
  writeList,
} from './stored-lists'

// What happens to the lists in records (docs/sync.md: E).

interface Written extends Field {
  // D8. It stands as it was before: that counts as written, too.
  isRestored?: boolean
}

// What somebody made of a field here. In a list only the entries that he changed count as written.
export function changeField(
  store: Store,
  id: string,
  fields: Fields,
  name: string,
  { isRestored = false, stamp, value }: Written,
): void {
  const written = readList(id, { [name]: { stamp, value } }, name)
  const isAtFirst = isRestored && isUnchanged(id, { [name]: { stamp, value } }, name)
  const entries = written?.entries ?? (isAtFirst ? unchangedList(store, id, name) : null)
  const before = entries && listBefore(store, id, fields, name)
  if (!before) {
    fields[name] = { stamp, value }
    return
  }
  if (isRestored) {
    const [former] = earlierLists(store, id, name)
    // What it took the place of, if anybody could compare the two (`noteRestored`).
    const list =
      former && former.stamp > before.stamp
        ? changeList(former.list, entries, stamp)
        : writtenAnew({ ...before.list, entries }, stamp)
    writeList(id, fields, name, list, stamp)
    return
  }
  if (before.stamp !== NEVER) {
    // The change was taken back before anybody heard of it.
    if (isSameValue([...entries], [...before.list.entries])) return
    keepEarlierList(store, id, name, before)
  }
  writeList(id, fields, name, changeList(before.list, entries, stamp), stamp)
}

// E6. Answers whether any of them is in the list.
export function markUsedInList(
  store: Store,
  id: string,
  fields: Fields,
  name: string,
  { entries, stamp }: { entries: readonly string[]; stamp: Stamp },
): boolean {
  const before = listBefore(store, id, fields, name)?.list
  if (!before || !entries.some(entry => before.entries.has(entry))) return false
  writeList(id, fields, name, withUsed(before, entries, stamp), stamp)
  return true
}

// E2. What merging gave of two states, with their lists put together. `isApart`: nobody else has seen
// `mine` yet.
export function withBothLists(
  { now, store }: Pick<Local, 'now' | 'store'>,
  id: string,
  [mine, theirs]: readonly [RecordState | null, RecordState],
  merged: RecordState,
  isApart: boolean,
): RecordState {
  if (!mine?.live || !theirs.live || !merged.live) return merged
  const fields = { ...merged.live.fields }
  for (const name of listNames(id, fields)) {
    const [own, other] = [mine.live.fields, theirs.live.fields]
    // Two copies of one home can give different lists the same stamp.
    if (!own[name] || !other[name] || isSameValue({ ...own[name] }, { ...other[name] })) continue
    // J6. The board of a device that joins is older than all others.
    if ([own, other].some(side => timeOf(side[name]!.stamp) === 0)) continue
    const isOwnHeld = fields[name] === own[name]
    const [held, lost] = isOwnHeld ? [own, other] : [other, own]
    const before = listIn(store, id, lost, name)
    // What this device wrote before it read the other one has not begun from that.
    const isUnseen = isOwnHeld ? nodeOf(held[name]!.stamp) === ownNode(store) : isApart
    const after = listIn(store, id, held, name, isUnseen ? null : before)
    // Sealed, or from a newer program: the later one holds.
    if (!before || !after) continue
    for (const list of [before, after]) {
      if (list.stamp !== NEVER) keepEarlierList(store, id, name, list)
    }
    const [isStamped, wasStamped] = [held, lost].map(side => readList(id, side, name)?.stamps)
    if (!wasStamped && knowsWhole(after.list, before.list, before.stamp)) continue
    const earlier = [...earlierLists(store, id, name), listAtFirst(store, id, name)]
    const lists = earlier.flatMap(each => (each ? [each.list] : []))
    const began = commonOrder(after.list, before.list, lists)
    const both = mergeLists(after.list, before.list, began)
    if (isSameList(both, after.list) && (isStamped || !wasStamped)) continue
    writeList(id, fields, name, both, makeStamp(store, now().getTime()))
  }
  return { ...merged, live: { ...merged.live, fields } }
}

// T1. Every word of the one list still stands in the other.
export function holdsList(id: string, name: string, after: Fields, before: Fields): boolean {
  const [old, now] = [readList(id, before, name), readList(id, after, name)]
  if (!old || !now) return false
  const isThere = (entry: Entry, key: string) =>
    Object.entries(entry).every(
      ([part, value]) => typeof value !== 'string' || now.entries.get(key)?.[part] === value,
    )
  return [...old.entries].every(([key, entry]) => isThere(entry, key))
}

function listBefore(store: Store, id: string, fields: Fields, name: string): EarlierList | null {
  const stored = readList(id, fields, name)
  if (stored && (stored.stamps || stored.entries.size > 0)) return listIn(store, id, fields, name)
  return listAtFirst(store, id, name) ?? (stored && listIn(store, id, fields, name))
}

function listAtFirst(store: Store, id: string, name: string): EarlierList | null {
  const entries = unchangedList(store, id, name)
  return entries && { stamp: NEVER, list: newList(entries, NEVER) }
}

// `known`: one that its writer can have had, besides those that stood here before.
export function listIn(
  store: Store,
  id: string,
  fields: Fields,
  name: string,
  known: EarlierList | null = null,
): EarlierList | null {
  const stored = readList(id, fields, name)
  // With a new stamp too, when its project came back: nobody has changed it.
  if (!stored) return isUnchanged(id, fields, name) ? listAtFirst(store, id, name) : null
  const { entries, stamps } = stored
  const { stamp } = fields[name]!
  const whole = newList(entries, stamp)
  // Two devices that joined with settings of their own have one stamp for them (J6): then the list can be
  // the one's and the stamps of its entries the other's, and no entry may go for want of one.
  if (stamps) return { stamp, list: { entries, stamps: { ...whole.stamps, ...stamps } } }
  // The list came with the record.
  if (stamp === fields.made?.stamp) return { stamp, list: withWhole(whole, stamp) }
  // E4. A program wrote it that knows no entries.
  const earlier = earlierLists(store, id, name)
  const same = earlier.find(list => list.stamp === stamp)
  if (same) return same
  const lists = [known, ...earlier, listAtFirst(store, id, name)].flatMap(before =>
    before && before.stamp < stamp ? [before.list] : [],
  )
  const began = beganFrom(lists, entries)
  return { stamp, list: withWhole(began ? changeList(began, entries, stamp) : whole, stamp) }
}
