/*
 * Checks the rounding of a plain list of points, and then the patches that switch a placed line
 * between round and sharp edges. Most cases go there and back: switchEdges flips the roundness,
 * applies the patch and hands the element on, and the result is compared with the line it began
 * as. The corners survive in the element's mark meanwhile, so the cases in between move, stretch
 * or redraw the rounded line to see when they still fit.
 */
import { describe, expect, it } from 'vitest'
import { buildShapeList } from '../../../shared/shapes/catalog'
import { type Point, round } from '../../../shared/shapes/geometry'
import { roundedForm } from './rounded-line'
import type { SceneElement } from './shape-mark'
import { reconcileShapeRoundness } from './shape-rounding'

/**
 * Closed: the last point repeats the first, so the corner at the top lies where the list begins
 * and ends.
 */
const triangle: Point[] = [
  [80, 0],
  [160, 96],
  [0, 96],
  [80, 0],
]

it('rounds a corner and holds the straight sides', () => {
  const corner: Point[] = [
    [0, 0],
    [100, 0],
    [100, 100],
  ]
  // The corner becomes a quarter circle of radius 25 about (75, 25), in seven equal steps from
  // (75, 0) to (100, 25). The second step, for one, lies at 75 + 25 · sin(90° / 7) = 80.56. The
  // extra points at 63.81 and 36.19 lie on the straight sides just outside the arc.
  expect(roundedForm(corner)).toEqual([
    [0, 0],
    [63.81, 0],
    [75, 0],
    [80.56, 0.63],
    [85.85, 2.48],
    [90.59, 5.45],
    [94.55, 9.41],
    [97.52, 14.15],
    [99.37, 19.44],
    [100, 25],
    [100, 36.19],
    [100, 100],
  ])
})

it('keeps a closed outline closed', () => {
  const rounded = roundedForm(triangle)
  expect(rounded).toHaveLength(40)
  expect(rounded.at(-1)).toEqual(rounded[0])
})

// Where no third entry is given, the points must come back as they were. The flat line gains a
// point, but one on the line itself.
it.each<[name: string, points: Point[], rounded?: Point[]]>([
  [
    'a gentle bend',
    [
      [0, 0],
      [100, 0],
      [200, 50],
    ],
  ],
  [
    'a single side',
    [
      [0, 0],
      [100, 0],
    ],
  ],
  [
    'a flat line',
    [
      [0, 0],
      [10, 0],
      [100, 0],
    ],
    [
      [0, 0],
      [10, 0],
      [30, 0],
      [100, 0],
    ],
  ],
])('leaves %s without corners', (_name, points, rounded = points) => {
  expect(roundedForm(points)).toEqual(rounded)
})

/**
 * The points are shifted by 80 to begin at [0, 0], so x and y tell where the first corner stands.
 */
const line = (changes: Partial<SceneElement> = {}): SceneElement => ({
  id: 'line',
  type: 'line',
  x: 50,
  y: 70,
  width: 160,
  height: 96,
  roundness: null,
  points: triangle.map(([x, y]) => [x - 80, y]),
  customData: { zelkoraShape: { id: 'basic.triangle' }, other: 1 },
  ...changes,
})

// As the canvas does it.
function switchEdges(element: SceneElement, isRound: boolean): SceneElement {
  const switched = { ...element, roundness: isRound ? { type: 2 } : null }
  const [patch] = reconcileShapeRoundness([switched])
  const next = { ...switched, ...patch }
  // A second run must find nothing to do. Otherwise each report of the canvas would bring another
  // patch.
  expect(reconcileShapeRoundness([next])).toEqual([])
  return next
}

function expectClose(now: SceneElement, before: SceneElement) {
  const coordinates = ({ x, y, points }: SceneElement) => [x, y, ...(points as Point[]).flat()]
  const wanted = coordinates(before)
  const found = coordinates(now)
  expect(found).toHaveLength(wanted.length)
  for (const [at, value] of found.entries()) {
    // Coordinates are rounded to hundredths at several steps on the way there and back, so
    // slightly more than two hundredths may be lost.
    expect(Math.abs(value - (wanted[at] as number))).toBeLessThan(0.021)
  }
}

describe('a line of a placed shape', () => {
  // Rounding changes the box of the outline and with it the middle that the canvas turns it about.
  // The turned case fails if x and y don't make up for that.
  it.each([0, 0.7])('is sharp again as it was, turned by %s', angle => {
    const before = line({ angle })
    const rounded = switchEdges(before, true)
    expect(rounded.points).toHaveLength(40)
    const moved = { ...rounded, x: rounded.x + 30 }
    expectClose(switchEdges(moved, false), { ...before, x: before.x + 30 })
  })

  it('keeps its corners through a change of size', () => {
    const rounded = switchEdges(line(), true)
    // Stretched in one direction only: the corners have to come back 320 wide and still 96 high.
    const twice = (rounded.points as Point[]).map(([x, y]) => [round(2 * x), y])
    const sharp = switchEdges({ ...rounded, width: 2 * rounded.width, points: twice }, false)
    expect(sharp).toMatchObject({ width: 320, height: 96 })
    expect(sharp.points).toHaveLength(4)
    // The stored corners are gone from the mark, while data under other keys is left alone.
    expect(sharp.customData).toEqual({ zelkoraShape: { id: 'basic.triangle' }, other: 1 })
  })

  it('keeps what was drawn by hand since', () => {
    const rounded = switchEdges(line(), true)
    // One point pulled far away is enough for the corners not to fit any more. The line keeps its
    // present points, and only the stored corners are dropped.
    const points = (rounded.points as Point[]).with(5, [500, 500])
    const sharp = switchEdges({ ...rounded, points }, false)
    expect(sharp).toMatchObject({ points, customData: { zelkoraShape: { id: 'basic.triangle' } } })
  })

  it('is the only kind that changes', () => {
    const roundness = { type: 2 }
    // All are round and so due for a patch but for one thing each: no mark, deleted, not a line,
    // or a coordinate that is text.
    const others = [
      line({ roundness, customData: {} }),
      line({ roundness, isDeleted: true }),
      line({ roundness, type: 'arrow' }),
      line({
        roundness,
        points: [
          [0, 0],
          ['1', 2],
          [3, 3],
        ],
      }),
    ]
    expect(reconcileShapeRoundness(others)).toEqual([])
  })
})

it('brings the corners of every shape back', () => {
  for (const { elements } of buildShapeList()) {
    for (const element of elements.filter(({ type }) => type === 'line')) {
      // The base line supplies what a catalogue element leaves out, such as the mark without which
      // nothing would be rounded.
      const before = line({ ...element, groupIds: [] })
      expectClose(switchEdges(switchEdges(before, true), false), before)
    }
  }
})
