/*
 * Builds the whiteboard elements of a shape from its spec. The lines are made before the base,
 * because a hidden base takes its frame from their extent, but the base stands first in the
 * result. Ids and seeds come from the shape's id and the position of the element, so building a
 * spec again gives equal elements.
 */
import type { DecoSpec } from './decorations'
import { type Bounds, boxOf, type Point, round, shapeBounds } from './geometry'
import type { BaseSpec, ShapeSetId, ShapeSpec } from './shape-spec'

// A shape as the whiteboard stores it: its base, then a line for each decoration, all of one group.
export interface ShapeTemplate {
  id: string
  set: ShapeSetId
  name: { ru: string; en: string }
  synonyms: { ru: readonly string[]; en: readonly string[] }
  elements: readonly ShapeElement[]
}

export interface ShapeElement {
  id: string
  type: BaseSpec['type'] | 'line'
  x: number
  y: number
  width: number
  height: number
  angle: number
  strokeColor: string
  backgroundColor: string
  fillStyle: string
  strokeWidth: number
  strokeStyle: string
  roughness: number
  opacity: number
  roundness: { type: number } | null
  groupIds: readonly string[]
  frameId: null
  boundElements: null
  seed: number
  version: number
  versionNonce: number
  isDeleted: boolean
  updated: number
  link: null
  locked: boolean
  /**
   * Relative to x and y; only lines have them.
   */
  points?: readonly Point[]
}

const CATALOG_STYLE = {
  strokeColor: '#1e1e1e',
  backgroundColor: 'transparent',
  fillStyle: 'solid',
  strokeWidth: 2,
  strokeStyle: 'solid',
  roughness: 0,
  opacity: 100,
}

// The whiteboard's rounding by a fixed radius.
const ROUNDED = { type: 3 }

export function buildTemplate(set: ShapeSetId, spec: ShapeSpec): ShapeTemplate {
  const { id, ru, en, ruSyn, enSyn, base, deco = [] } = spec
  const groupId = `${id}#g`
  // The base takes #0 and seed 1, so the first line gets #1 and seed 2.
  const lines = deco.map((line, at) => lineElement(line, `${id}#${at + 1}`, groupId, at + 2))
  // Without lines there is no extent to measure and the bounds would be infinite, so the base then
  // keeps its own w and h.
  const frame = base.hidden && lines.length > 0 ? shapeBounds(lines) : undefined
  return {
    id,
    set,
    name: { ru, en },
    synonyms: { ru: ruSyn, en: enSyn },
    elements: [baseElement(spec, groupId, 1, frame), ...lines],
  }
}

function baseElement(
  { id, base }: ShapeSpec,
  groupId: string,
  seed: number,
  frame: Bounds = { x: 0, y: 0, width: base.w, height: base.h },
): ShapeElement {
  // Stroke style and opacity come after the spread of the catalogue style because they replace its
  // values.
  return {
    id: `${id}#0`,
    type: base.type,
    ...frame,
    angle: 0,
    ...CATALOG_STYLE,
    strokeStyle: strokeStyle(base),
    opacity: base.hidden ? 0 : 100,
    roundness: base.rounded ? ROUNDED : null,
    ...bookkeeping(groupId, seed),
  }
}

function lineElement(deco: DecoSpec, id: string, groupId: string, seed: number): ShapeElement {
  // A line is placed at its first point, so it needs at least one, and its stored points begin
  // with [0, 0].
  const [x, y] = deco.points[0] as Point
  const points = deco.points.map(([px, py]): Point => [round(px - x), round(py - y)])
  // The first point need not be the top left corner. The top ellipse of a 120 wide cylinder starts
  // at its right end, so its x runs from -120 to 0, and the width is still 120.
  const { x0, y0, x1, y1 } = boxOf(points)
  return {
    id,
    type: 'line',
    x,
    y,
    width: round(x1 - x0),
    height: round(y1 - y0),
    angle: 0,
    ...CATALOG_STYLE,
    strokeStyle: strokeStyle(deco),
    roundness: null,
    ...bookkeeping(groupId, seed),
    points,
    ...LINE_ENDS,
  }
}

const LINE_ENDS = {
  lastCommittedPoint: null,
  startBinding: null,
  endBinding: null,
  startArrowhead: null,
  endArrowhead: null,
}

function strokeStyle({ dashed }: { dashed?: boolean }): string {
  return dashed ? 'dashed' : 'solid'
}

/**
 * The version fields and the update time are fixed rather than taken from a clock or chance.
 * Placing a shape later gives it fresh ids and a group of its own.
 */
function bookkeeping(groupId: string, seed: number) {
  return {
    groupIds: [groupId],
    frameId: null,
    boundElements: null,
    seed,
    version: 1,
    versionNonce: seed,
    isDeleted: false,
    updated: 1,
    link: null,
    locked: false,
  }
}
