// What is drawn over a picture, and the picture that comes of it.

export interface Point {
  x: number
  y: number
}

export interface Size {
  width: number
  height: number
}

export interface Rect extends Point, Size {}

interface Look {
  color: string
  // Of the line; of a text, its height.
  width: number
}

export type ShapeTool = 'line' | 'arrow' | 'rect' | 'ellipse'

export type ImageMark = Look &
  (
    | { tool: 'brush'; points: Point[]; smooth: boolean }
    | { tool: ShapeTool; a: Point; b: Point; filled: boolean }
    | { tool: 'text'; text: string; at: Point }
  )

export type MarkTool = ImageMark['tool']

/**
 * Both lists are used from their end: the newest mark is last in marks, and the next one to come
 * back is last in redo. The functions below return new histories and leave the given one
 * untouched.
 */
export interface MarkHistory {
  marks: readonly ImageMark[]
  redo: readonly ImageMark[]
}

export const emptyMarkHistory: MarkHistory = { marks: [], redo: [] }

export function commitMark({ marks }: MarkHistory, mark: ImageMark): MarkHistory {
  return { marks: [...marks, mark], redo: [] }
}

/**
 * slice(-1) of an empty list is empty, so undoing with no marks left moves nothing. Redo relies on
 * the same.
 */
export function undoMark({ marks, redo }: MarkHistory): MarkHistory {
  return { marks: marks.slice(0, -1), redo: [...redo, ...marks.slice(-1)] }
}

export function redoMark({ marks, redo }: MarkHistory): MarkHistory {
  return { marks: [...marks, ...redo.slice(-1)], redo: redo.slice(0, -1) }
}

const REDACTION_COLOR = '#000000'

export function startMark(
  tool: Exclude<MarkTool, 'text'>,
  isRedaction: boolean,
  look: Look,
  at: Point,
): ImageMark {
  const { width } = look
  const color = isRedaction ? REDACTION_COLOR : look.color
  // A redaction stroke is not smoothed, because curves pass beside the points while straight lines
  // go through what the hand covered.
  if (tool === 'brush') return { tool, color, width, points: [at], smooth: !isRedaction }
  // Both ends begin as the same object, so a drag has to replace b; changing it in place would
  // move a as well.
  return { tool, color, width, a: at, b: at, filled: isRedaction && tool === 'rect' }
}

const MIN_SHAPE = 6

// A press that was hardly moved is no shape.
export function isWorthKeeping(mark: ImageMark): boolean {
  // Only shapes with two ends are measured; brush strokes and texts always pass.
  return !('a' in mark) || distance(mark.a, mark.b) >= MIN_SHAPE
}

const BRUSH_THIN_MIN_DIST = 1

/**
 * Adds to the given array in place and tells whether it did. The distance is taken from the last
 * point kept, so slow small moves still add a point once they sum up to minDistance.
 */
export function appendStrokePoint(
  points: Point[],
  point: Point,
  minDistance = BRUSH_THIN_MIN_DIST,
): boolean {
  const last = points.at(-1)
  const isNear = last !== undefined && distance(last, point) < minDistance
  if (!isNear) points.push(point)
  return !isNear
}

function distance(a: Point, b: Point): number {
  return Math.hypot(b.x - a.x, b.y - a.y)
}

const MIN_CROP_PX = 16

export function rectFromPoints(a: Point, b: Point): Rect {
  return {
    x: Math.min(a.x, b.x),
    y: Math.min(a.y, b.y),
    width: Math.abs(b.x - a.x),
    height: Math.abs(b.y - a.y),
  }
}

// A press whose hand slipped draws none.
export function isCropFrame({ width, height }: Rect): boolean {
  // One long side is enough: a strip of 200 by 3 counts as a frame, and clampCropRect then raises
  // its height to 16.
  return width >= MIN_CROP_PX || height >= MIN_CROP_PX
}

// Whole pixels within the bounds, with no side too short to see anything.
export function clampCropRect(rect: Rect, bounds: Size): Rect {
  const side = (wanted: number, max: number) =>
    Math.min(Math.max(Math.round(wanted), MIN_CROP_PX), Math.max(MIN_CROP_PX, Math.round(max)))
  // Needs the length already limited by side, which keeps the furthest start from falling below 0.
  // A frame too far out is moved, not cut.
  const start = (wanted: number, length: number, max: number) =>
    Math.min(Math.max(Math.round(wanted), 0), Math.max(MIN_CROP_PX, Math.round(max)) - length)
  const width = side(rect.width, bounds.width)
  const height = side(rect.height, bounds.height)
  return {
    x: start(rect.x, width, bounds.width),
    y: start(rect.y, height, bounds.height),
    width,
    height,
  }
}

export function cropSourceRect(marquee: Rect, shown: Size, source: Size): Rect {
  const { x: sx, y: sy } = scaleOf(shown, source)
  const { x, y, width, height } = marquee
  // Limited again in source pixels, because scaling can give fractions that have to become whole
  // pixels inside the source.
  return clampCropRect({ x: x * sx, y: y * sy, width: width * sx, height: height * sy }, source)
}

// Drawn on the picture as it is shown, meant for the picture as it is.
export function markToSource(mark: ImageMark, shown: Size, source: Size): ImageMark {
  const scale = scaleOf(shown, source)
  const moved = ({ x, y }: Point): Point => ({ x: x * scale.x, y: y * scale.y })
  // A line has one width but the two axes may scale differently, so the mean is taken: scales of 2
  // and 3 turn width 10 into 25.
  const width = (mark.width * (scale.x + scale.y)) / 2
  if (mark.tool === 'brush') return { ...mark, width, points: mark.points.map(moved) }
  if (mark.tool === 'text') return { ...mark, width, at: moved(mark.at) }
  return { ...mark, width, a: moved(mark.a), b: moved(mark.b) }
}

/**
 * Source pixels for each shown pixel. A shown side of 0 counts as 1, so nothing is divided by
 * zero.
 */
function scaleOf(shown: Size, source: Size): Point {
  return {
    x: source.width / Math.max(1, shown.width),
    y: source.height / Math.max(1, shown.height),
  }
}

// Never larger than it is.
export function fitDisplaySize({ width, height }: Size, window: Size): Size {
  // The tighter side decides. For 2000 by 1000 in a window of 1000 by 800 the limits are 800 /
  // 2000 = 0.4 and 560 / 1000 = 0.56, so it is shown at 800 by 400.
  const scale = Math.min(
    Math.max(320, window.width * 0.8) / width,
    Math.max(240, window.height * 0.7) / height,
    1,
  )
  return {
    width: Math.max(1, Math.round(width * scale)),
    height: Math.max(1, Math.round(height * scale)),
  }
}

const MIN_DISPLAY_WIDTH = 40

// What is cut out stands in the page as large as before.
export function croppedDisplayWidth(
  cropWidth: number,
  sourceWidth: number,
  shownWidth: number | null,
): number | null {
  // Without a width of its own the picture gets none from cropping either.
  if (shownWidth === null) return null
  const zoom = shownWidth / Math.max(1, sourceWidth)
  return Math.max(MIN_DISPLAY_WIDTH, Math.round(cropWidth * zoom))
}
