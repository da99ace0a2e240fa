/*
 * Computes the lines that draw a shape, in canvas units from its top left corner. The small
 * builders wrap the points they are given, closing them where an outline is wanted, while the
 * others derive their points from the width and height of the shape. Curves are sampled into short
 * chords, and the star and the cloud are stretched at the end so that they fill their box exactly.
 */
import { arc, closed, fitPoints, type Point, ring, round } from './geometry'

// The lines that are drawn over the base of a shape, or in its place.
export interface DecoSpec {
  points: readonly Point[]
  dashed?: boolean
}

export function polyline(...points: Point[]): DecoSpec {
  return { points }
}

export function polygon(...points: Point[]): DecoSpec {
  return { points: closed(points) }
}

export function ellipse(cx: number, cy: number, rx: number, ry = rx): DecoSpec {
  return { points: ring(cx, cy, rx, ry) }
}

/**
 * The top ellipse, then one open line down the left side, along the front of the bottom and up the
 * right side. For 120 by 140 the rim runs from [0, 120] through [60, 140] to [120, 120].
 */
export function cylinderDeco(w: number, h: number, ry = 20): DecoSpec[] {
  const rx = w / 2
  const rim = arc(rx, h - ry, rx, ry, 180, 0)
  return [ellipse(rx, ry, rx, ry), polyline([0, ry], [0, h - ry], ...rim, [w, ry])]
}

// Parts the name of a lane from what happens in it.
export function laneDeco(w: number, h: number): DecoSpec[] {
  return [polyline([w / 8, 0], [w / 8, h])]
}

export function clusterDeco(w: number, h: number): DecoSpec[] {
  // At a width of 440 the centres are at 140.8 and 299.2 with a half-width of 68.2, which leaves a
  // gap of 22 between the ellipses.
  return [0.32, 0.68].map(cx => ellipse(cx * w, h / 2, 0.155 * w, 0.215 * h))
}

export function schemaDeco(w: number, h: number): DecoSpec[] {
  const [dx, dy] = [round(0.09 * w), round(0.17 * h)]
  return [polygon([dx, dy], [w - dx, dy], [w - dx, h - dy], [dx, h - dy])]
}

const STAR_TIPS = 5
const STAR_INNER_RADIUS = 0.4

export function starDeco(w: number, h: number): DecoSpec[] {
  const points = Array.from({ length: 2 * STAR_TIPS }, (_, corner): Point => {
    // Corners are 36 degrees apart and begin at -90, the top. Even ones are tips, odd ones the
    // notches between them.
    const angle = ((corner * 180) / STAR_TIPS - 90) * (Math.PI / 180)
    const radius = corner % 2 === 0 ? 1 : STAR_INNER_RADIUS
    return [radius * Math.cos(angle), radius * Math.sin(angle)]
  })
  return [{ points: fitPoints(closed(points), w, h) }]
}

interface Circle {
  cx: number
  cy: number
  r: number
}

const CLOUD_LOBES: readonly Circle[] = [
  { cx: 0.15, cy: 0.68, r: 0.15 },
  { cx: 0.38, cy: 0.45, r: 0.23 },
  { cx: 0.66, cy: 0.42, r: 0.24 },
  { cx: 0.87, cy: 0.68, r: 0.13 },
]

// Bumps over a flat bottom.
export function cloudDeco(w: number, h: number): DecoSpec[] {
  const [first, last] = [CLOUD_LOBES[0] as Circle, CLOUD_LOBES.at(-1) as Circle]
  const seams = CLOUD_LOBES.slice(1).map((lobe, at) => bumpSeam(CLOUD_LOBES[at] as Circle, lobe))
  // One entry more than there are lobes: lobe at runs from ends[at] to ends[at + 1].
  const ends: Point[] = [[first.cx - first.r, first.cy], ...seams, [last.cx + last.r, last.cy]]
  const left = first.cx - first.r
  const top = Math.min(...CLOUD_LOBES.map(({ cy, r }) => cy - r))
  const kx = w / (last.cx + last.r - left)
  // The first and last lobe share cy, which becomes the bottom. The lobes span 1 by 0.5, so 200 by
  // 120 gives kx 200 and ky 240.
  const ky = h / (first.cy - top)
  const contour = CLOUD_LOBES.flatMap(({ cx, cy, r }, at) => {
    // Angles are taken on the unstretched circle; arc then applies the two scales through its
    // radii.
    const [start, end] = bumpAngles({ cx, cy, r }, ends[at] as Point, ends[at + 1] as Point)
    const bump = arc((cx - left) * kx, (cy - top) * ky, r * kx, r * ky, start, end)
    // It begins where the one before it ends.
    return at === 0 ? bump : bump.slice(1)
  })
  // Closing the contour draws the flat bottom, from the right end back to the left.
  return [{ points: fitPoints(closed(contour), w, h) }]
}

// The upper one of the two points where the circles cross.
function bumpSeam(a: Circle, b: Circle): Point {
  const [dx, dy] = [b.cx - a.cx, b.cy - a.cy]
  const distance = Math.hypot(dx, dy)
  // Distance from the centre of a to the line through both crossings; aside is half the length
  // between them. Circles that do not cross would make aside NaN.
  const along = (distance ** 2 + a.r ** 2 - b.r ** 2) / (2 * distance)
  const aside = Math.sqrt(a.r ** 2 - along ** 2)
  const [ux, uy] = [dx / distance, dy / distance]
  const crossings = [aside, -aside].map(
    (side): Point => [a.cx + along * ux - side * uy, a.cy + along * uy + side * ux],
  )
  return crossings.reduce((upper, other) => (other[1] < upper[1] ? other : upper))
}

// Over the top of the circle, never round its lower side.
function bumpAngles({ cx, cy }: Circle, from: Point, to: Point): [start: number, end: number] {
  const angleOf = ([x, y]: Point) => {
    const angle = ((Math.atan2(y - cy, x - cx) * 180) / Math.PI + 360) % 360
    // Puts angles between 90 and 450, so that a run from 180 to 0 becomes 180 to 360 and climbs
    // over 270, the top.
    return angle < 90 ? angle + 360 : angle
  }
  return [angleOf(from), angleOf(to)]
}
