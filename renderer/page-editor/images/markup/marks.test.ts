/*
 * Checks the pure geometry and history functions on plain values, without a canvas. The cropping
 * cases cover limits and scaling; the drawing cases cover new marks, thinning, and undo and redo.
 * The shared sizes make the source exactly twice as large as what is shown, so expected source
 * values are doubled.
 */
import { describe, expect, it } from 'vitest'
import {
  appendStrokePoint,
  clampCropRect,
  commitMark,
  croppedDisplayWidth,
  cropSourceRect,
  emptyMarkHistory,
  isWorthKeeping,
  markToSource,
  type Point,
  redoMark,
  startMark,
  undoMark,
} from './marks'

const shown = { width: 500, height: 250 }
const source = { width: 1000, height: 500 }
const look = { color: '#dc2626', width: 10 }

describe('cutting a picture', () => {
  // Over the edge, 480 + 60 would end at 540, so the frame moves back to 440 and keeps its size.
  it.each([
    ['too narrow', { x: 10, y: 10, width: 3, height: 50 }, { x: 10, y: 10, width: 16, height: 50 }],
    [
      'over the edge',
      { x: 480, y: 0, width: 60, height: 60 },
      { x: 440, y: 0, width: 60, height: 60 },
    ],
    [
      'larger than all',
      { x: -5, y: -5, width: 900, height: 900 },
      { x: 0, y: 0, width: 500, height: 250 },
    ],
  ])('keeps the frame inside when it is %s', (_, wanted, frame) => {
    expect(clampCropRect(wanted, shown)).toEqual(frame)
  })

  it('takes from the picture what the frame shows, and shows it as large as before', () => {
    const frame = { x: 10, y: 10, width: 100, height: 50 }
    expect(cropSourceRect(frame, shown, source)).toEqual({ x: 20, y: 20, width: 200, height: 100 })
    expect(croppedDisplayWidth(400, 1000, 300)).toBe(120)
    // The zoom of 300 / 1000 would give 30, which is raised to the smallest display width of 40.
    // The case above gives 120 and needs no raising.
    expect(croppedDisplayWidth(100, 1000, 300)).toBe(40)
    expect(croppedDisplayWidth(400, 1000, null)).toBeNull()
  })
})

describe('drawing on a picture', () => {
  it('is as thick in the picture as it was on the screen', () => {
    const mark = startMark('brush', false, look, { x: 1, y: 2 })
    expect(markToSource(mark, shown, source)).toMatchObject({ width: 20, points: [{ x: 2, y: 4 }] })
  })

  it('blackens, whatever colour was chosen', () => {
    expect(startMark('rect', true, look, { x: 0, y: 0 })).toMatchObject({
      color: '#000000',
      filled: true,
    })
  })

  it('leaves out points that stand too close, and shapes that were hardly drawn', () => {
    const points: Point[] = [{ x: 0, y: 0 }]
    expect(appendStrokePoint(points, { x: 0.5, y: 0 })).toBe(false)
    expect(appendStrokePoint(points, { x: 2, y: 0 })).toBe(true)
    const line = startMark('line', false, look, { x: 0, y: 0 })
    expect(isWorthKeeping(line)).toBe(false)
    // A length of exactly 6 is already enough.
    expect(isWorthKeeping({ ...line, b: { x: 6, y: 0 } } as typeof line)).toBe(true)
  })

  it('is undone and redone in order, until something new is drawn', () => {
    const [one, two] = [1, 2].map(x => startMark('line', false, look, { x, y: 0 }))
    if (!one || !two) throw new Error()
    const both = commitMark(commitMark(emptyMarkHistory, one), two)
    const back = undoMark(undoMark(both))
    // The third undo finds no marks and changes nothing. The mark undone last stands at the end of
    // redo, so it comes back first.
    expect(undoMark(back)).toEqual({ marks: [], redo: [two, one] })
    expect(redoMark(back).marks).toEqual([one])
    // Drawing after an undo throws away what could have been redone.
    expect(commitMark(back, two)).toEqual({ marks: [two], redo: [] })
  })
})
