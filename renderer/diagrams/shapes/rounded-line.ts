import { arc, boxOf, type Point, round, samePoint } from '../../../shared/shapes/geometry'

// The whiteboard draws a line with round edges as a curve through its points, which makes a bag of
// a triangle. So a line gets round corners, and more points on its straight sides to hold the
// curve there.

// A gentler bend is no corner.
const CORNER_TURN_DEG = 35
const ADAPTIVE_RADIUS = 32
const PROPORTIONAL_RADIUS = 0.25
const MIN_FILLET_RADIUS = 0.25

// The same list when there is nothing to round.
export function roundedForm(points: readonly Point[]): readonly Point[] {
  return spreadForSpline(filletPolyline(points, cornerRadius(points)))
}

function cornerRadius(points: readonly Point[]): number {
  const { x0, y0, x1, y1 } = boxOf(points)
  return Math.min(ADAPTIVE_RADIUS, PROPORTIONAL_RADIUS * Math.min(x1 - x0, y1 - y0))
}

function filletPolyline(points: readonly Point[], radius: number): readonly Point[] {
  if (points.length < 3) return points
  const isRing = isClosed(points)
  const corners = isRing ? points.slice(0, -1) : points
  let hasFillet = false
  const rounded = corners.flatMap((corner, at): readonly Point[] => {
    const before = corners.at(at - 1) as Point
    const after = corners[(at + 1) % corners.length] as Point
    const isEnd = !isRing && (at === 0 || at === corners.length - 1)
    const fillet = isEnd ? null : cornerArc(before, corner, after, radius)
    hasFillet ||= fillet !== null
    return fillet ?? [corner]
  })
  if (!hasFillet) return points
  return isRing ? [...rounded, rounded[0] as Point] : rounded
}

function cornerArc(a: Point, p: Point, b: Point, radius: number): Point[] | null {
  const u = minus(p, a)
  const v = minus(b, p)
  const [before, after] = [Math.hypot(...u), Math.hypot(...v)]
  if (before === 0 || after === 0) return null
  const cross = u[0] * v[1] - u[1] * v[0]
  const turn = Math.abs(Math.atan2(cross, u[0] * v[0] + u[1] * v[1]))
  const turnDeg = (turn * 180) / Math.PI
  if (turnDeg < CORNER_TURN_DEG) return null
  const half = (Math.PI - turn) / 2
  const slope = Math.tan(half)
  // The line folds back on itself.
  if (slope <= 1e-9) return null
  const r = Math.min(radius, (slope * Math.min(before, after)) / 2)
  if (r < MIN_FILLET_RADIUS) return null

  const [ux, uy] = [u[0] / before, u[1] / before]
  const [inwardX, inwardY] = [v[0] / after - ux, v[1] / after - uy]
  const reach = r / Math.sin(half) / Math.hypot(inwardX, inwardY)
  const [cx, cy] = [p[0] + inwardX * reach, p[1] + inwardY * reach]
  const tangent = r / slope
  const startX = p[0] - ux * tangent
  const startY = p[1] - uy * tangent
  const start = (Math.atan2(startY - cy, startX - cx) * 180) / Math.PI
  return arc(cx, cy, r, r, start, start + Math.sign(cross) * turnDeg)
}

function spreadForSpline(points: readonly Point[]): readonly Point[] {
  if (points.length < 3) return points
  const lengths = points.slice(1).map((point, at) => Math.hypot(...minus(point, points[at]!)))
  const isRing = isClosed(points)
  const spread = lengths.flatMap((length, at) => {
    const [from, to] = [points[at]!, points[at + 1]!]
    return [
      from,
      ...knots(length, neighbour(lengths, at, -1, isRing), neighbour(lengths, at, 1, isRing)).map(
        (distance): Point => [
          round(from[0] + ((to[0] - from[0]) * distance) / length),
          round(from[1] + ((to[1] - from[1]) * distance) / length),
        ],
      ),
    ]
  })
  return spread.length === lengths.length ? points : [...spread, points.at(-1)!]
}

// Where a side needs more points beside much shorter neighbours, from its start.
function knots(length: number, before: number, after: number): number[] {
  const fromStart = before > 0 && length > 2 * before ? 2 * before : null
  const fromEnd = after > 0 && length > 2 * after ? length - 2 * after : null
  if (fromStart === null || fromEnd === null) {
    return [fromStart ?? fromEnd].filter(distance => distance !== null)
  }
  return fromStart < fromEnd ? [fromStart, fromEnd] : [length / 2]
}

// The length of the next side that has one, 0 without. Outlines may hold a point twice.
function neighbour(lengths: readonly number[], at: number, step: 1 | -1, isRing: boolean): number {
  const count = lengths.length
  for (let away = 1; away < count; away++) {
    const next = at + step * away
    if (!isRing && (next < 0 || next >= count)) return 0
    const length = lengths[(next + count) % count]!
    if (length > 0) return length
  }
  return 0
}

function isClosed(points: readonly Point[]): boolean {
  return points.length >= 4 && samePoint(points[0]!, points.at(-1)!)
}

function minus(a: Point, b: Point): [number, number] {
  return [a[0] - b[0], a[1] - b[1]]
}
