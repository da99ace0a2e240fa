import { boxOf, finite, type Point, round } from '../../../shared/shapes/geometry'
import { SHAPE_MARK_KEY, type ShapeMark } from '../../../shared/shapes/placing'
import { roundedForm } from './rounded-line'
import { readMark, readPoints, type SceneElement } from './shape-mark'

export interface ShapePatch {
  id: string
  x: number
  y: number
  width: number
  height: number
  points: readonly Point[]
  customData: Record<string, unknown>
}

// How far a point may lie from where resizing puts it, for each unit of the scale.
const MATCH_TOLERANCE = 0.1

// What makes the lines of placed shapes follow their round or sharp edges. Runs at every report
// of the canvas: only lines whose edges have just been switched cost anything.
export function reconcileShapeRoundness(elements: readonly SceneElement[]): ShapePatch[] {
  const patches: ShapePatch[] = []
  for (const element of elements) {
    if (element.type !== 'line' || element.isDeleted) continue
    const mark = readMark(element)
    if (!mark) continue
    const isRounded = Boolean(element.roundness)
    if (isRounded === Boolean(mark.sharp)) continue
    const patch = isRounded ? rounding(element, mark) : sharpening(element, mark)
    if (patch) patches.push(patch)
  }
  return patches
}

function rounding(element: SceneElement, { id }: ShapeMark): ShapePatch | null {
  const points = readPoints(element.points)
  const rounded = points && roundedForm(points)
  if (!rounded || rounded === points) return null
  return relocate(element, points, rounded, ([x, y]) => ({
    id,
    sharp: points.map(([px, py]): Point => [round(px - x), round(py - y)]),
  }))
}

function sharpening(element: SceneElement, mark: ShapeMark): ShapePatch | null {
  const [points, sharp] = [readPoints(element.points), readPoints(mark.sharp)]
  if (!points || !sharp) return null
  const { id, x, y, width, height } = element
  const bareMark = { id: mark.id }
  const corners = matchSharp(points, sharp)
  if (corners) return relocate(element, points, corners, () => bareMark)
  return { id, x, y, width, height, points, customData: marked(element, bareMark) }
}

// The corners, moved and stretched as the rounded line was since. Null when it has another form.
function matchSharp(points: readonly Point[], sharp: readonly Point[]): Point[] | null {
  const expected = roundedForm(sharp)
  if (expected.length !== points.length) return null
  const [from, to] = [boxOf(expected), boxOf(points)]
  const kx = from.x1 === from.x0 ? 1 : (to.x1 - to.x0) / (from.x1 - from.x0)
  const ky = from.y1 === from.y0 ? 1 : (to.y1 - to.y0) / (from.y1 - from.y0)
  const move = ([x, y]: Point): Point => [to.x0 + (x - from.x0) * kx, to.y0 + (y - from.y0) * ky]
  const tolerance = MATCH_TOLERANCE * Math.max(1, kx, ky)
  const isSame = expected.every((point, at) => {
    const [x, y] = move(point)
    const [nowX, nowY] = points[at] as Point
    return Math.abs(x - nowX) <= tolerance && Math.abs(y - nowY) <= tolerance
  })
  return isSame ? sharp.map(move) : null
}

// Gives the line other points, each where it stands on the canvas. The canvas turns a line about
// the middle of its box, and that may move.
function relocate(
  element: SceneElement,
  before: readonly Point[],
  points: readonly Point[],
  markFrom: (start: Point) => ShapeMark,
): ShapePatch {
  const start = points[0] as Point
  const [from, to] = [middleOf(before), middleOf(points)]
  const [dx, dy] = [to[0] - from[0], to[1] - from[1]]
  const angle = finite(element.angle)
  const [sin, cos] = [Math.sin(angle), Math.cos(angle)]
  const relative = points.map(([x, y]): Point => [round(x - start[0]), round(y - start[1])])
  const { x0, y0, x1, y1 } = boxOf(relative)
  return {
    id: element.id,
    x: round(element.x + start[0] + dx * cos - dy * sin - dx),
    y: round(element.y + start[1] + dx * sin + dy * cos - dy),
    width: round(x1 - x0),
    height: round(y1 - y0),
    points: relative,
    customData: marked(element, markFrom(start)),
  }
}

function marked({ customData }: SceneElement, mark: ShapeMark): Record<string, unknown> {
  return { ...customData, [SHAPE_MARK_KEY]: mark }
}

function middleOf(points: readonly Point[]): Point {
  const { x0, y0, x1, y1 } = boxOf(points)
  return [(x0 + x1) / 2, (y0 + y1) / 2]
}
