// Where the cards of the graph lie: the focus at (0, 0), what it refers to on the right, what
// refers to it on the left, and one step beyond on a second ring behind them.

// Pixels at full size. Every card has this size.
export const CONNECTIONS_NODE_W = 200
export const CONNECTIONS_NODE_H = 36

const R1_MIN = 310

// Cards keep away from the top and bottom of a ring, where both sides meet.
const EXTENT_SHARE = 0.92

export interface Point {
  x: number
  y: number
}

interface LayoutNode {
  id: string
  depth: number
}

interface LayoutEdge {
  source: string
  target: string
}

// The cards of the second ring that hang on one of the first.
interface Group {
  parentY: number
  children: readonly string[]
}

const SIDES = [1, -1] as const
type Side = (typeof SIDES)[number]

// How close the cards lie: the least distance between the rings, and that between neighbours on the
// first and on the second.
interface Spacing {
  ringGap: number
  d1: number
  d2: number
}

// Lines find their way between the cards.
const ROOMY: Spacing = { ringGap: 280, d1: 78, d2: 58 }
const TIGHT: Spacing = { ringGap: 246, d1: 50, d2: 44 }

// A side of a ring with more cards goes on in further arcs behind the first. On one arc, many cards
// need a circle so large that nothing on it can be read.
const ARC_SIZES = [40, 28, 20, 14, 10]
const ARC_GAP = CONNECTIONS_NODE_W + 14

// As high as the graph may be to be read, and the shape of the place where it shows.
const READABLE_HEIGHT = 1000
const ASPECT = 1.5

// The centre of each card.
export function layoutRadialPositions(
  nodes: readonly LayoutNode[],
  edges: readonly LayoutEdge[],
  focusId: string,
): Map<string, Point> {
  const roomy = layoutRings(nodes, edges, focusId, ROOMY)
  if (neededHeight(roomy) <= READABLE_HEIGHT) return roomy
  const [smallest] = ARC_SIZES.map(arcSize => {
    const centers = layoutRings(nodes, edges, focusId, TIGHT, arcSize)
    return { centers, height: neededHeight(centers) }
  }).sort((a, b) => a.height - b.height)
  return smallest!.centers
}

function neededHeight(placed: ReadonlyMap<string, Point>): number {
  const centers = [...placed.values()]
  const reach = (values: number[]) => Math.max(...values) - Math.min(...values)
  const width = reach(centers.map(center => center.x)) + CONNECTIONS_NODE_W
  const height = reach(centers.map(center => center.y)) + CONNECTIONS_NODE_H
  return Math.max(width / ASPECT, height)
}

function layoutRings(
  nodes: readonly LayoutNode[],
  edges: readonly LayoutEdge[],
  focusId: string,
  spacing: Spacing,
  arcSize = Number.POSITIVE_INFINITY,
): Map<string, Point> {
  const centers = new Map<string, Point>()
  if (nodes.length === 0) return centers
  centers.set(focusId, { x: 0, y: 0 })

  const first = nodes.filter(node => node.depth === 1).map(node => node.id)
  const second = nodes.filter(node => node.depth > 1).map(node => node.id)
  const linked = new Set(edges.filter(edge => edge.source === focusId).map(edge => edge.target))
  const near: Record<Side, string[][]> = {
    1: arcsOf(
      first.filter(id => linked.has(id)),
      arcSize,
    ),
    [-1]: arcsOf(
      first.filter(id => !linked.has(id)),
      arcSize,
    ),
  }
  const r1 = Math.max(R1_MIN, radiusOf(near, spacing.d1))
  for (const side of SIDES) {
    for (const [place, ids] of near[side].entries()) {
      const r = r1 + place * ARC_GAP
      const ys = evenYs(ids.length, Math.min(halfExtent(r), ((ids.length - 1) * spacing.d1) / 2))
      for (const [at, id] of ids.entries())
        centers.set(id, { x: arcX(r, ys[at]!, side), y: ys[at]! })
    }
  }

  const groups = groupsBySide(
    [...near[1].flat(), ...near[-1].flat()],
    first,
    second,
    edges,
    centers,
  )
  const far: Record<Side, string[][]> = {
    1: arcsOf(
      groups[1].flatMap(group => group.children),
      arcSize,
    ),
    [-1]: arcsOf(
      groups[-1].flatMap(group => group.children),
      arcSize,
    ),
  }
  const outermost = r1 + (Math.max(near[1].length, near[-1].length, 1) - 1) * ARC_GAP
  const r2 = Math.max(outermost + spacing.ringGap, radiusOf(far, spacing.d2))
  for (const side of SIDES) {
    for (const [place, ids] of far[side].entries()) {
      const r = r2 + place * ARC_GAP
      const onArc = new Set(ids)
      const own = groups[side].map(({ parentY, children }) => ({
        parentY,
        children: children.filter(id => onArc.has(id)),
      }))
      for (const [id, y] of layoutD2Side(own, spacing.d2, halfExtent(r))) {
        centers.set(id, { x: arcX(r, y, side), y })
      }
    }
  }
  return centers
}

// The heights of a side of the second ring: each group beside its parent as long as there is room
// for all, else spread evenly.
function layoutD2Side(
  groups: readonly Group[],
  spacing: number,
  extent: number,
): Map<string, number> {
  const ids = groups.flatMap(group => group.children)
  const spread = () => {
    const ys = evenYs(ids.length, extent)
    return new Map(ids.map((id, at) => [id, ys[at]!]))
  }
  if ((ids.length - 1) * spacing > 2 * extent) return spread()

  const heights = new Map<string, number>()
  let end = Number.NEGATIVE_INFINITY
  for (const [place, { parentY, children }] of groups.entries()) {
    const height = (children.length - 1) * spacing
    const wanted = Math.min(parentY - height / 2, extent - height)
    const start = Math.max(wanted, end + spacing, place === 0 ? -extent : wanted)
    for (const [at, id] of children.entries()) heights.set(id, start + at * spacing)
    end = start + height
  }
  return end > extent ? spread() : heights
}

// Dealt out in turn, so that neighbours stay level with each other.
function arcsOf(ids: readonly string[], arcSize: number): string[][] {
  const count = ids.length > 0 ? Math.ceil(ids.length / arcSize) || 1 : 0
  return Array.from({ length: count }, (_, arc) => ids.filter((_id, at) => at % count === arc))
}

// The first ring in its order; a card of the second hangs on the first of them that it is
// linked with. Those without any come last, at the bottom of the right side.
function groupsBySide(
  parents: readonly string[],
  first: readonly string[],
  second: readonly string[],
  edges: readonly LayoutEdge[],
  centers: ReadonlyMap<string, Point>,
): Record<Side, Group[]> {
  const rank = new Map(first.map((id, at) => [id, at]))
  const parentOf = new Map<string, string>()
  for (const { source, target } of edges) {
    for (const [id, other] of [
      [source, target],
      [target, source],
    ] as const) {
      const own = rank.get(other)
      if (own === undefined || rank.has(id)) continue
      const known = parentOf.get(id)
      if (known === undefined || own < rank.get(known)!) parentOf.set(id, other)
    }
  }
  const children = new Map<string | undefined, string[]>()
  for (const id of second) {
    const parent = parentOf.get(id)
    const own = children.get(parent)
    if (own) own.push(id)
    else children.set(parent, [id])
  }
  const sides: Record<Side, Group[]> = { 1: [], [-1]: [] }
  for (const id of parents) {
    const { x, y } = centers.get(id)!
    sides[x > 0 ? 1 : -1].push({ parentY: y, children: children.get(id) ?? [] })
  }
  const orphans = children.get(undefined)
  if (orphans) sides[1].push({ parentY: Number.POSITIVE_INFINITY, children: orphans })
  for (const side of SIDES) sides[side].sort((a, b) => a.parentY - b.parentY)
  return sides
}

function radiusOf(arcs: Record<Side, string[][]>, spacing: number): number {
  const counts = SIDES.flatMap(side => arcs[side].map(ids => ids.length))
  return Math.max(0, ...counts.map(count => radiusFor(count, spacing)))
}

function arcX(r: number, y: number, side: Side): number {
  return side * Math.sqrt(Math.max(r * r - y * y, 0))
}

function evenYs(count: number, extent: number): number[] {
  if (count === 1) return [0]
  return Array.from({ length: count }, (_, at) => -extent + (2 * extent * at) / (count - 1))
}

function halfExtent(r: number): number {
  return r * EXTENT_SHARE
}

// The smallest ring that holds the cards on one side.
function radiusFor(count: number, spacing: number): number {
  return ((count - 1) * spacing) / 2 / EXTENT_SHARE
}
