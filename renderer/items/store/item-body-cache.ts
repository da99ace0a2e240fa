import type { Item } from '../../../shared/records'
import { invoke, pageBridge } from '../../ui'

// Full items for what pages embed: the item list carries no bodies. Bounded by the
// number of entries and by their text; the map's order is the order of use.

const MAX_BODY_CHARS = 8 * 1024 * 1024
export const MAX_ENTRIES = 512

// Null: the backend knows no such item.
const entries = new Map<string, Item | null>()
const inFlight = new Set<string>()
const supersededInFlight = new Set<string>()
// Bodies that were written or read since the last write: these are on screen and are never evicted.
const liveSinceWrite = new Set<string>()
const listeners = new Set<() => void>()
let bodyChars = 0
// Answers of fetches that an invalidation has overtaken are ignored.
let generation = 0

export function peekItemBody(id: string): Item | null | undefined {
  const entry = entries.get(id)
  if (entry === undefined) return undefined
  entries.delete(id)
  entries.set(id, entry)
  liveSinceWrite.add(id)
  return entry
}

// Starts loading an item that is neither cached nor on its way. Subscribers learn of
// the answer.
export function ensureItemBody(id: string): void {
  if (entries.has(id) || inFlight.has(id) || !pageBridge()) return
  inFlight.add(id)
  const startedIn = generation
  const settle = (answer?: Item | null) => {
    if (generation !== startedIn) return
    inFlight.delete(id)
    // A newer record was published while this one was on its way.
    const isSuperseded = supersededInFlight.delete(id)
    if (!isSuperseded && answer === undefined) return
    if (!isSuperseded && answer !== undefined) setEntry(id, answer)
    notify()
  }
  invoke('items:get', { id }).then(
    item => settle(item ?? null),
    () => settle(),
  )
}

export function publishItemBody(item: Item): void {
  setEntry(item.id, item)
  notify()
}

export function invalidateItemBodyCache(): void {
  generation += 1
  entries.clear()
  inFlight.clear()
  supersededInFlight.clear()
  liveSinceWrite.clear()
  bodyChars = 0
  notify()
}

export function subscribeItemBodyCache(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

// What the editors' embeds read through.

function setEntry(id: string, entry: Item | null): void {
  drop(id)
  entries.set(id, entry)
  bodyChars += sizeOf(entry)
  if (inFlight.has(id)) supersededInFlight.add(id)
  liveSinceWrite.add(id)
  evict()
  liveSinceWrite.clear()
}

function evict(): void {
  if (!isOverfull()) return
  for (const id of entries.keys()) {
    if (liveSinceWrite.has(id)) continue
    drop(id)
    if (!isOverfull()) return
  }
}

function isOverfull(): boolean {
  return bodyChars > MAX_BODY_CHARS || entries.size > MAX_ENTRIES
}

function drop(id: string): void {
  bodyChars -= sizeOf(entries.get(id))
  entries.delete(id)
}

function sizeOf(entry: Item | null | undefined): number {
  return entry?.body?.length ?? 0
}

function notify(): void {
  for (const listener of [...listeners]) listener()
}
