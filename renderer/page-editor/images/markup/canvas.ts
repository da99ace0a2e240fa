/*
 * Turns an image address into a canvas, draws marks over it and encodes the outcome as a blob. The
 * loaded canvas serves as the seed for flattenMarks, which copies the part inside a frame to a new
 * canvas and leaves the seed as it was. Marks go through drawMark one after another in list order,
 * so later ones cover earlier ones, and their coordinates are pixels of the seed. Failures to load
 * or encode come out as translated user errors.
 */
import { MAX_COPY_BYTES } from '../../../../shared/limits'
import { translateCached as t, userError } from '../../../ui'
import { type ImageMark, type Point, type Rect, rectFromPoints, type Size } from './marks'

// Turned as the page shows it.
export async function loadImageToCanvas(src: string, rotation: number): Promise<HTMLCanvasElement> {
  // A failed request becomes null, so it ends in the same error as an answer with a bad status.
  const answer = await fetch(src).catch(() => null)
  if (!answer?.ok) throw userError(t('imageMarkup.loadFailed'))
  const bitmap = await createImageBitmap(await answer.blob()).catch(() => {
    throw userError(t('imageMarkup.loadFailed'))
  })
  // A quarter turn swaps the sides: 400 by 300 turned by 90 needs a canvas of 300 by 400.
  const isLying = rotation % 180 !== 0
  const width = isLying ? bitmap.height : bitmap.width
  const height = isLying ? bitmap.width : bitmap.height
  const { canvas, context } = createCanvas({ width, height })
  // The origin moves to the middle before the turn, so the picture turns about its own centre and
  // fills the swapped canvas.
  context.translate(width / 2, height / 2)
  context.rotate((rotation * Math.PI) / 180)
  context.drawImage(bitmap, -bitmap.width / 2, -bitmap.height / 2)
  bitmap.close()
  return canvas
}

// What lies in the frame, with all that was drawn there.
export function flattenMarks(
  seed: HTMLCanvasElement,
  marks: readonly ImageMark[],
  frame: Rect,
): HTMLCanvasElement {
  const { canvas, context } = createCanvas(frame)
  // Shifts everything so that the frame's corner lands on 0, 0. With a frame at 20, 10, a mark at
  // 25, 10 appears at 5, 0.
  context.translate(-frame.x, -frame.y)
  context.drawImage(seed, 0, 0)
  for (const mark of marks) drawMark(context, mark)
  return canvas
}

function createCanvas({ width, height }: Size) {
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const context = canvas.getContext('2d')
  if (!context) throw userError(t('imageMarkup.loadFailed'))
  return { canvas, context }
}

// As PNG. A photograph can be too large for that, so it stays one with a little loss.
export async function encodePicture(canvas: HTMLCanvasElement): Promise<Blob> {
  const png = await encode(canvas, 'image/png')
  if (png.size <= MAX_COPY_BYTES) return png
  const context = canvas.getContext('2d')
  if (context) {
    // What can be seen through would turn black.
    context.globalCompositeOperation = 'destination-over'
    context.fillStyle = 'white'
    context.fillRect(0, 0, canvas.width, canvas.height)
  }
  return encode(canvas, 'image/jpeg')
}

/**
 * toBlob reports failure by handing over null, which becomes a rejection here. The quality of 0.92
 * counts for JPEG only; PNG ignores it.
 */
function encode(canvas: HTMLCanvasElement, type: string): Promise<Blob> {
  return new Promise((resolve, reject) => {
    canvas.toBlob(
      blob => (blob ? resolve(blob) : reject(userError(t('imageMarkup.applyFailed')))),
      type,
      0.92,
    )
  })
}

/**
 * Sets every style it relies on and begins a new path, so nothing carries over from the mark drawn
 * before.
 */
export function drawMark(context: CanvasRenderingContext2D, mark: ImageMark): void {
  context.strokeStyle = mark.color
  context.fillStyle = mark.color
  context.lineWidth = mark.width
  context.lineCap = 'round'
  context.lineJoin = 'round'
  context.beginPath()
  switch (mark.tool) {
    case 'text':
      context.font = `${mark.width}px sans-serif`
      context.textBaseline = 'top'
      context.fillText(mark.text, mark.at.x, mark.at.y)
      return
    case 'brush':
      // A line that leads nowhere is not drawn.
      if (mark.points.length === 1) {
        const [{ x, y } = { x: 0, y: 0 }] = mark.points
        context.arc(x, y, Math.max(mark.width / 2, 0.5), 0, 2 * Math.PI)
        context.fill()
        return
      }
      traceStroke(context, mark.points, mark.smooth)
      context.stroke()
      return
    case 'line':
    case 'arrow':
      context.moveTo(mark.a.x, mark.a.y)
      context.lineTo(mark.b.x, mark.b.y)
      // The head joins the path of the shaft, so one stroke draws both.
      if (mark.tool === 'arrow') traceArrowHead(context, mark.a, mark.b, mark.width)
      context.stroke()
      return
    case 'rect':
    case 'ellipse': {
      // The corners are put in order first, since a drag may go up or left and ellipse throws on a
      // negative radius.
      const { x, y, width, height } = rectFromPoints(mark.a, mark.b)
      if (mark.tool === 'rect') context.rect(x, y, width, height)
      else {
        const [rx, ry] = [width / 2, height / 2]
        context.ellipse(x + rx, y + ry, rx, ry, 0, 0, 2 * Math.PI)
      }
      if (mark.filled) context.fill()
      else context.stroke()
    }
  }
}

// Through the points by straight lines, or past them in curves.
function traceStroke(
  context: CanvasRenderingContext2D,
  points: readonly Point[],
  isSmooth: boolean,
): void {
  const [first, ...others] = points
  const last = others.pop() ?? first
  if (!first || !last) return
  context.moveTo(first.x, first.y)
  others.forEach((point, index) => {
    const next = others[index + 1] ?? last
    if (isSmooth) {
      // Each inner point only pulls the curve, which ends halfway to the next point. For 0,0 then
      // 10,0 then 20,10 then 30,10 the curves end at 15,5 and 25,10, and a straight line leads to
      // the last point.
      context.quadraticCurveTo(point.x, point.y, (point.x + next.x) / 2, (point.y + next.y) / 2)
    } else context.lineTo(point.x, point.y)
  })
  context.lineTo(last.x, last.y)
}

function traceArrowHead(
  context: CanvasRenderingContext2D,
  from: Point,
  tip: Point,
  width: number,
): void {
  const angle = Math.atan2(tip.y - from.y, tip.x - from.x)
  // The head grows with the line but stays visible on thin ones: width 2 gives 12, width 10 gives
  // 30.
  const length = Math.max(3 * width, 12)
  for (const side of [-Math.PI / 6, Math.PI / 6]) {
    context.moveTo(tip.x, tip.y)
    context.lineTo(tip.x - length * Math.cos(angle + side), tip.y - length * Math.sin(angle + side))
  }
}
