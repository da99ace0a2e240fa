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
const LEGACY_KEY = 'zelkora.shapePalette.v1'

export const FREQUENT_GROUP_ID = 'frequent'
export const BASIC_MORE_GROUP_ID = 'basic:more'

const FREQUENT_SHAPES_LIMIT = 6
const FREQUENT_DECAY = 0.9

export function loadShapePaletteState(): ShapePaletteState {
  const current = readRaw(KEY)
  if (Array.isArray(current?.frequent)) {
    return {
      open: current.open === true,
      frequent: current.frequent.filter(isFrequent),
      expanded: strings(current.expanded),
    }
  }
  return migrateLegacy(readRaw(LEGACY_KEY) ?? {})
}

// Two panes may show a palette each: what the other one wrote is kept.
export function saveShapePaletteState(patch: Partial<ShapePaletteState>): void {
  const { open, frequent, expanded } = { ...loadShapePaletteState(), ...patch }
  places.setItem(KEY, JSON.stringify({ open, frequent, expanded }))
}

export function bumpFrequentShape(
  frequent: readonly FrequentShapeEntry[],
  id: string,
  at: number,
): FrequentShapeEntry[] {
  const decayed = frequent.map(entry => ({ ...entry, hits: entry.hits * FREQUENT_DECAY }))
  if (!decayed.some(entry => entry.id === id)) return [...decayed, { id, hits: 1, at }]
  return decayed.map(entry => (entry.id === id ? { id, hits: entry.hits + 1, at } : entry))
}

export function resolveFrequentShapes(
  shapes: readonly ShapeTemplate[],
  frequent: readonly FrequentShapeEntry[],
): ShapeTemplate[] {
  return frequent
    .toSorted((a, b) => b.hits - a.hits || b.at - a.at)
    .flatMap(({ id }) => shapes.find(shape => shape.id === id) ?? [])
    .slice(0, FREQUENT_SHAPES_LIMIT)
}

// It kept the shapes used last, the latest first, and showed all of a shelf.
function migrateLegacy(legacy: Record<string, unknown>): ShapePaletteState {
  const recent = strings(legacy.recent) ?? []
  const expanded = strings(legacy.expanded)
  return {
    open: legacy.open === true,
    frequent: recent.map((id, place) => ({ id, hits: 1, at: -1 - place })),
    expanded: expanded && [
      ...expanded,
      ...(expanded.includes('basic') ? [BASIC_MORE_GROUP_ID] : []),
      FREQUENT_GROUP_ID,
    ],
  }
}

function readRaw(key: string): Record<string, unknown> | null {
  try {
    const stored: unknown = JSON.parse(places.getItem(key) || 'null')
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
