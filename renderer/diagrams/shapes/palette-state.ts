/*
 * Stores the palette's state as JSON under one key and ranks the shapes by use. Whatever is read
 * back is checked field by field, so damaged or missing storage yields defaults instead of an
 * error.
 */
import { isPlainObject } from '../../../shared/pages/diagram-body'
import type { ShapeTemplate } from '../../../shared/shapes/template'
import { places } from '../../shell'

// What the palette remembers over restarts.
export interface ShapePaletteState {
  open: boolean
  frequent: FrequentShapeEntry[]
  // The shelves that are unfolded. Null: none was ever touched.
  expanded: string[] | null
}

export interface FrequentShapeEntry {
  id: string
  // Counts the uses; older ones weigh less.
  hits: number
  // Of the last use, in milliseconds.
  at: number
}

const KEY = 'zelkora.shapePalette.v2'

export const FREQUENT_GROUP_ID = 'frequent'
export const BASIC_MORE_GROUP_ID = 'basic:more'

const FREQUENT_SHAPES_LIMIT = 6
const FREQUENT_DECAY = 0.9

export function loadShapePaletteState(): ShapePaletteState {
  const { open, frequent, expanded } = readStored() ?? {}
  return {
    open: open === true,
    frequent: Array.isArray(frequent) ? frequent.filter(isFrequent) : [],
    expanded: strings(expanded),
  }
}

// Two panes may show a palette each: what the other one wrote is kept.
export function saveShapePaletteState(patch: Partial<ShapePaletteState>): void {
  // Read again right before the write, so fields outside the patch keep their latest stored value.
  const { open, frequent, expanded } = { ...loadShapePaletteState(), ...patch }
  places.setItem(KEY, JSON.stringify({ open, frequent, expanded }))
}

export function bumpFrequentShape(
  frequent: readonly FrequentShapeEntry[],
  id: string,
  at: number,
): FrequentShapeEntry[] {
  // Each use first weakens all entries. A shape with 1 hit falls to 0.9 when another is used, and
  // rises to 1.9 when used itself; hits that start at 1 stay below 10.
  const decayed = frequent.map(entry => ({ ...entry, hits: entry.hits * FREQUENT_DECAY }))
  if (!decayed.some(entry => entry.id === id)) return [...decayed, { id, hits: 1, at }]
  return decayed.map(entry => (entry.id === id ? { id, hits: entry.hits + 1, at } : entry))
}

export function resolveFrequentShapes(
  shapes: readonly ShapeTemplate[],
  frequent: readonly FrequentShapeEntry[],
): ShapeTemplate[] {
  // Equal hits go to the later use. Ids without a template drop out before the cut, so they take
  // none of the six places.
  return frequent
    .toSorted((a, b) => b.hits - a.hits || b.at - a.at)
    .flatMap(({ id }) => shapes.find(shape => shape.id === id) ?? [])
    .slice(0, FREQUENT_SHAPES_LIMIT)
}

function readStored(): Record<string, unknown> | null {
  try {
    // A missing or empty entry is parsed as null; broken JSON ends in the catch.
    const stored: unknown = JSON.parse(places.getItem(KEY) || 'null')
    return isPlainObject(stored) ? stored : null
  } catch {
    return null
  }
}

function isFrequent(value: unknown): value is FrequentShapeEntry {
  return (
    isPlainObject(value) &&
    typeof value.id === 'string' &&
    Number.isFinite(value.hits) &&
    Number.isFinite(value.at)
  )
}

function strings(value: unknown): string[] | null {
  return Array.isArray(value) ? value.filter(member => typeof member === 'string') : null
}
