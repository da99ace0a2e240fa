import { isDeepStrictEqual } from 'node:util'
import { earlier, joined, knows, later, nodeOf, type Stamp, type Stamps } from './stamps'

// Two states of a record give one (docs/sync.md: R, T2, D1). No clock, no store.

export type Value = string | number | boolean | null | Value[] | { [name: string]: Value }

export interface Field {
  stamp: Stamp
  value: Value
}

// For each device those of its edits that came after the first stamp, up to the second.
export type Edits = Record<string, [Stamp, Stamp]>

export interface Text extends Field {
  // For each device its last edit that this text has seen.
  seen: Stamps
  // What of that isn't in it, since it lost a conflict (T2). Rather too much than too little.
  without?: Edits | undefined
  // How often devices put two texts together since somebody wrote in it (T7).
  merges?: number | undefined
  // It stood in a backup, and is older than what it takes the place of (D8).
  isRestored?: boolean | undefined
}

export interface LiveState {
  fields: Record<string, Field>
  text: Text | null
}

export interface Tombstone {
  fields: Stamps
  seen: Stamps
}

// A record can have both: somebody edited it who didn't know of the deletion.
export interface RecordState {
  live: LiveState | null
  tombstone: Tombstone | null
}

export interface Merged {
  state: RecordState
  // The text that lost a conflict, and the one that held.
  conflict: { lost: Text; held: Text } | null
}

export function merge(mine: RecordState | null, theirs: RecordState): Merged {
  const tombstone = mergeTombstones(mine?.tombstone ?? null, theirs.tombstone)
  const { live, conflict } = mergeLive(mine?.live ?? null, theirs.live)
  if (live && tombstone && deletes(tombstone, live)) {
    return { state: { live: null, tombstone }, conflict: null }
  }
  return { state: { live, tombstone }, conflict }
}

// Whoever has `one` needs nothing of `other`.
export function covers(one: RecordState, other: RecordState): boolean {
  if (other.tombstone) {
    if (!one.tombstone || !knows(one.tombstone.fields, other.tombstone.fields)) return false
    if (!knows(one.tombstone.seen, other.tombstone.seen)) return false
  }
  if (!other.live) return true
  if (!one.live) return one.tombstone !== null && deletes(one.tombstone, other.live)
  const { fields, text } = one.live
  for (const [name, field] of Object.entries(other.live.fields)) {
    if (wins(field, fields[name])) return false
  }
  if (!other.live.text) return true
  return text !== null && knows(text.seen, other.live.text.seen) && !wins(other.live.text, text)
}

export function tombstoneOf({ live, tombstone }: RecordState): Tombstone {
  const own = { fields: live ? stampsOf(live) : {}, seen: live?.text?.seen ?? {} }
  return mergeTombstones(tombstone, own) ?? own
}

function stampsOf(live: LiveState): Stamps {
  return Object.fromEntries(Object.entries(live.fields).map(([name, { stamp }]) => [name, stamp]))
}

export function greatestStamp({ live, tombstone }: RecordState): Stamp {
  const known = [tombstone?.fields, tombstone?.seen, live?.text?.seen, live && stampsOf(live)]
  return known.flatMap(stamps => Object.values(stamps ?? {})).reduce(later, live?.text?.stamp ?? '')
}

export function isSameValue(one: Value | undefined, other: Value | undefined): boolean {
  return one === other || isDeepStrictEqual(one, other)
}

function deletes(tombstone: Tombstone, live: LiveState): boolean {
  return knows(tombstone.fields, stampsOf(live)) && knows(tombstone.seen, live.text?.seen ?? {})
}

function mergeTombstones(one: Tombstone | null, other: Tombstone | null): Tombstone | null {
  if (!one || !other) return one ?? other
  return { fields: joined(one.fields, other.fields), seen: joined(one.seen, other.seen) }
}

function mergeLive(
  mine: LiveState | null,
  theirs: LiveState | null,
): { live: LiveState | null; conflict: Merged['conflict'] } {
  if (!mine || !theirs) return { live: mine ?? theirs, conflict: null }
  const fields = { ...mine.fields }
  for (const [name, field] of Object.entries(theirs.fields)) {
    if (wins(field, fields[name])) fields[name] = field
  }
  if (!mine.text || !theirs.text) {
    return { live: { fields, text: mine.text ?? theirs.text }, conflict: null }
  }
  const [held, lost] = wins(theirs.text, mine.text)
    ? [theirs.text, mine.text]
    : [mine.text, theirs.text]
  const text = { ...held, seen: joined(held.seen, lost.seen), without: withoutOf(held, lost) }
  const isConflict = !isSameValue(held.value, lost.value) && !hasSeen(held, lost)
  return { live: { fields, text }, conflict: isConflict ? { lost, held } : null }
}

// Where both say the same, what went into one went into the other.
function withoutOf(held: Text, lost: Text): Text['without'] {
  const isSame = isSameValue(held.value, lost.value)
  return bothEdits(held.without, isSame ? lost.without : editsSince(held.seen, lost.seen))
}

export function editsSince(known: Stamps, seen: Stamps): Edits {
  const edits: Edits = {}
  for (const [node, stamp] of Object.entries(seen)) {
    const last = known[node] ?? ''
    if (stamp > last) edits[node] = [last, stamp]
  }
  return edits
}

// With those between them.
export function bothEdits(one: Edits = {}, other: Edits = {}): Text['without'] {
  const edits = { ...one }
  for (const [node, [after, last]] of Object.entries(other)) {
    const [first, end] = edits[node] ?? [after, last]
    edits[node] = [earlier(after, first), later(last, end)]
  }
  return Object.keys(edits).length > 0 ? edits : undefined
}

// Whether what was written under this stamp went into the text.
export function holdsEdit(
  { seen, without }: Pick<Text, 'seen' | 'without'>,
  stamp: Stamp,
): boolean {
  const node = nodeOf(stamp)
  const [after, last] = without?.[node] ?? ['', '']
  return stamp <= (seen[node] ?? '') && (stamp <= after || stamp > last)
}

// Equal stamps with different texts come from a copied store: neither knew the other. The text
// that holds has the greater stamp, so the one that lost can't have seen it.
function hasSeen(held: Text, lost: Text): boolean {
  return held.stamp !== lost.stamp && lost.stamp <= (held.seen[nodeOf(lost.stamp)] ?? '')
}

function wins(field: Field, over: Field | undefined): boolean {
  if (!over || field.stamp !== over.stamp) return field.stamp > (over?.stamp ?? '')
  return !isSameValue(field.value, over.value) && ordered(field.value) > ordered(over.value)
}

// The same text for the same value on every device.
function ordered(value: Value): string {
  return JSON.stringify(value, (_name, part) =>
    part && typeof part === 'object' && !Array.isArray(part)
      ? Object.fromEntries(Object.entries(part).sort(([one], [other]) => (one < other ? -1 : 1)))
      : part,
  )
}
