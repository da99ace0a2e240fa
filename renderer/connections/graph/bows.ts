import type { Point } from './layout'

// Lines between cards are quadratic curves. Each is bent away from the focus, and further until it
// passes the other cards. A bow is the distance of the curve's middle from the straight line.

export interface Rect extends Point {
  width: number
  height: number
}

const EDGE_BOW = {
  // Kept free around a card.
  margin: 12,
  baseFrac: 0.15,
  // Between cards that stand level, a line ends at their sides: under a card its arrow is hidden.
  baseMax: 8,
  step: 36,
  max: 180,
  samples: 16,
}

export function edgeId(edge: { source: string; target: string }): string {
  return `${edge.source}~>${edge.target}`
}

export function computeEdgeBows(
  centers: ReadonlyMap<string, Point>,
  edges: readonly { source: string; target: string }[],
  box: { width: number; height: number },
): Map<string, number> {
  const { margin } = EDGE_BOW
  const obstacles = [...centers].map(([id, center]) => ({
    id,
    x: center.x - box.width / 2 - margin,
    y: center.y - box.height / 2 - margin,
    width: box.width + 2 * margin,
    height: box.height + 2 * margin,
  }))
  const bows = new Map<string, number>()
  for (const edge of edges) {
    const s = centers.get(edge.source)
    const t = centers.get(edge.target)
    if (!s || !t) continue
    const others = obstacles.filter(
      rect => rect.id !== edge.source && rect.id !== edge.target && isInReach(rect, s, t),
    )
    bows.set(edgeId(edge), bowAround(s, t, others))
  }
  return bows
}

// Whether any curve between the two points may come near.
function isInReach(rect: Rect, s: Point, t: Point): boolean {
  const { max } = EDGE_BOW
  return (
    rect.x <= Math.max(s.x, t.x) + max &&
    rect.x + rect.width >= Math.min(s.x, t.x) - max &&
    rect.y <= Math.max(s.y, t.y) + max &&
    rect.y + rect.height >= Math.min(s.y, t.y) - max
  )
}

function bowAround(s: Point, t: Point, obstacles: readonly Rect[]): number {
  const distance = Math.hypot(t.x - s.x, t.y - s.y)
  if (distance === 0) return 0
  const middle = middleOf(s, t)
  const normal = normalOf(s, t, distance)
  const awayFromFocus =
    Math.hypot(middle.x + normal.x, middle.y + normal.y) >=
    Math.hypot(middle.x - normal.x, middle.y - normal.y)
  const sign = awayFromFocus ? 1 : -1

  const { baseFrac, baseMax, step, max } = EDGE_BOW
  const base = Math.min(distance * baseFrac, baseMax)
  for (let size = base; size <= max; size += step) {
    if (!isBlocked(s, t, size * sign, obstacles)) return size * sign
  }
  // In a crowd no way is free. A wide bow would only cross more of it.
  return base * sign
}

function isBlocked(s: Point, t: Point, bow: number, obstacles: readonly Rect[]): boolean {
  const control = quadraticControlPoint(s, t, bow)
  for (let at = 1; at < EDGE_BOW.samples; at++) {
    const point = quadraticPoint(s, control, t, at / EDGE_BOW.samples)
    if (obstacles.some(rect => pointInRect(point, rect))) return true
  }
  return false
}

function quadraticControlPoint(s: Point, t: Point, bow: number): Point {
  const middle = middleOf(s, t)
  const distance = Math.hypot(t.x - s.x, t.y - s.y)
  if (distance === 0 || bow === 0) return middle
  const normal = normalOf(s, t, distance)
  return { x: middle.x + normal.x * 2 * bow, y: middle.y + normal.y * 2 * bow }
}

function quadraticPoint(s: Point, c: Point, t: Point, u: number): Point {
  const [a, b, d] = [(1 - u) ** 2, 2 * (1 - u) * u, u ** 2]
  return { x: a * s.x + b * c.x + d * t.x, y: a * s.y + b * c.y + d * t.y }
}

// Where the line between two cards begins and ends, and the point that bends it.
export function floatingEdgeEndpoints(source: Rect, target: Rect, bow = 0) {
  const control = quadraticControlPoint(centerOf(source), centerOf(target), bow)
  return { start: exitPoint(source, control), end: exitPoint(target, control), control }
}

// Where the way from the middle to `toward` leaves the rectangle; `toward` itself when it doesn't.
export function exitPoint(rect: Rect, toward: Point): Point {
  const center = centerOf(rect)
  const dx = toward.x - center.x
  const dy = toward.y - center.y
  if (dx === 0 && dy === 0) return center
  const scale = Math.min(rect.width / 2 / Math.abs(dx), rect.height / 2 / Math.abs(dy), 1)
  return { x: center.x + dx * scale, y: center.y + dy * scale }
}

function pointInRect(point: Point, rect: Rect): boolean {
  return (
    point.x >= rect.x &&
    point.x <= rect.x + rect.width &&
    point.y >= rect.y &&
    point.y <= rect.y + rect.height
  )
}

function centerOf(rect: Rect): Point {
  return { x: rect.x + rect.width / 2, y: rect.y + rect.height / 2 }
}

function middleOf(s: Point, t: Point): Point {
  return { x: (s.x + t.x) / 2, y: (s.y + t.y) / 2 }
}

function normalOf(s: Point, t: Point, distance: number): Point {
  return { x: -(t.y - s.y) / distance, y: (t.x - s.x) / distance }
}
