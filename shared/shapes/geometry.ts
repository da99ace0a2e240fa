// Shapes are drawn in canvas units: x to the right, y downwards, from the corner of the shape.
// Angles are in degrees, clockwise on the screen, 0 to the right.

export type Point = readonly [x: number, y: number]

export interface Bounds {
  x: number
  y: number
  width: number
  height: number
}

export interface Box {
  x0: number
  y0: number
  x1: number
  y1: number
}

// How far the chords of an arc may leave it.
const MAX_SAGITTA = 0.2

// To hundredths. The zero keeps -0 out of stored drawings.
export function round(value: number): number {
  return Math.round(value * 100) / 100 + 0
}

export function samePoint([ax, ay]: Point, [bx, by]: Point): boolean {
  return ax === bx && ay === by
}

export function closed(points: readonly Point[]): Point[] {
  const [first, last] = [points[0], points.at(-1)]
  return first && last && !samePoint(first, last) ? [...points, first] : [...points]
}

export function arc(
  cx: number,
  cy: number,
  rx: number,
  ry: number,
  start: number,
  end: number,
): Point[] {
  // A whole number of steps must not become one more by a last digit: who draws the same arc
  // again counts on as many points.
  const wanted = (Math.abs(end - start) * stepsPerQuarter(Math.max(rx, ry))) / 90
  const steps = Math.ceil(wanted - 1e-6)
  return Array.from({ length: steps + 1 }, (_, step) => {
    const angle = ((start + ((end - start) * step) / steps) * Math.PI) / 180
    return [round(cx + rx * Math.cos(angle)), round(cy + ry * Math.sin(angle))]
  })
}

export function ring(cx: number, cy: number, rx: number, ry: number): Point[] {
  return arc(cx, cy, rx, ry, 0, 360)
}

function stepsPerQuarter(radius: number): number {
  const chord = (2 * Math.acos(1 - MAX_SAGITTA / radius) * 180) / Math.PI
  return Math.ceil(90 / chord)
}

// Stretched, so that it fills a box at the origin.
export function fitPoints(points: readonly Point[], w: number, h: number): Point[] {
  const { x0, y0, x1, y1 } = boxOf(points)
  return points.map(([x, y]) => [
    round(((x - x0) * w) / (x1 - x0)),
    round(((y - y0) * h) / (y1 - y0)),
  ])
}

export function boxOf(points: readonly Point[]): Box {
  const box = { x0: Infinity, y0: Infinity, x1: -Infinity, y1: -Infinity }
  for (const [x, y] of points) {
    box.x0 = Math.min(box.x0, x)
    box.y0 = Math.min(box.y0, y)
    box.x1 = Math.max(box.x1, x)
    box.y1 = Math.max(box.y1, y)
  }
  return box
}

// Of an element on a canvas: any program may have written it.
export interface Placed {
  x?: unknown
  y?: unknown
  width?: unknown
  height?: unknown
  points?: unknown
}

// As if it were not turned.
export function elementBox(element: Placed): Box {
  const [x, y] = [finite(element.x), finite(element.y)]
  const points = Array.isArray(element.points) ? element.points : []
  if (points.length === 0) {
    return { x0: x, y0: y, x1: x + finite(element.width), y1: y + finite(element.height) }
  }
  return boxOf(points.map(point => [x + finite(point?.[0]), y + finite(point?.[1])]))
}

export function shapeBounds(elements: readonly Placed[]): Bounds {
  const corners = elements.map(elementBox).flatMap(({ x0, y0, x1, y1 }): Point[] => [
    [x0, y0],
    [x1, y1],
  ])
  const { x0, y0, x1, y1 } = boxOf(corners)
  return { x: x0, y: y0, width: x1 - x0, height: y1 - y0 }
}

export function finite(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) ? value : 0
}
