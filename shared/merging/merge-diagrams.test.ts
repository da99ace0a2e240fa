/*
 * Checks how two drawings that went on from the same base become one. Small builders make shapes,
 * `scene` turns them into a stored body, and `shapesIn` reads the merged body back for comparison.
 * The table holds single conflicts, and a run of made-up edits then checks which shapes are left.
 * Both merge in either direction and expect the very same string.
 */
import { expect, it } from 'vitest'
import {
  emptyScene,
  parseDiagramItemBody,
  serializeExcalidrawDiagramBody,
} from '../pages/diagram-body'
import { mergeDiagrams } from './merge-diagrams'

interface Shape {
  id: string
  version: number
  [field: string]: unknown
}

/**
 * A shape that has the version of its base counts as untouched even if fields differ, so a case
 * that means a real change must pass a higher one. `more` comes last and can replace `x`.
 */
const drawn = (id: string, more: object = {}, version = 1): Shape => ({
  id,
  version,
  x: 0,
  ...more,
})
const scene = (shapes: readonly Shape[]) =>
  serializeExcalidrawDiagramBody({ ...emptyScene(), elements: [...shapes] })
const shapesIn = (body: string | null) => {
  const found = parseDiagramItemBody(body)
  return found.kind === 'excalidraw' ? (found.payload.elements as Shape[]) : []
}

const box = (id: string, x: number, version = 1) =>
  drawn(id, { x, y: 0, width: 100, height: 50 }, version)
/**
 * Ten units per letter keep the text in the middle of its box: `Bay` is 30 wide and starts at 35,
 * `Bay N` is 50 wide and starts at 25.
 */
const words = (text: string, x: number, version = 1) =>
  drawn('words', { containerId: 'a', text, x, y: 10, width: text.length * 10 }, version)
/**
 * `from` and `to` are places on the canvas, but `points` count from the start of the arrow. At 25
 * it runs at half the height of a box.
 */
const arrow = (from: number, to: number, version = 1) => {
  const [startBinding, endBinding] = [{ elementId: 'a' }, { elementId: 'b' }]
  const points = [
    [0, 0],
    [to - from, 0],
  ]
  const place = { x: from, y: 25, width: Math.abs(to - from), height: 0, points }
  return drawn('arrow', { ...place, startBinding, endBinding }, version)
}
// Down from one shape, across, and down to the other.
const bent = (from: number, to: number, version = 1) => {
  // It starts at the lower edge of a box, so 50 is the middle of one that stands at 0.
  const points = [
    [0, 0],
    [0, 40],
    [to - from, 40],
    [to - from, 80],
  ]
  const place = { x: from, y: 50, width: Math.abs(to - from), height: 80, points }
  return { ...arrow(from, to, version), ...place, elbowed: true }
}

/**
 * `originalText` is compared before `text`. So breaking `text` into lines for a narrow shape
 * doesn't count as writing, and the real writer wins even with the lower version.
 */
const label = drawn('a', { text: 'План', originalText: 'План' })
// Columns: name, base, one, other, expected; null where no merge is possible. With the straight
// arrow, merging fields alone would take `x` 50 from one side and the length 300 from the other,
// and end at 350. The arrow has to reach 400, so its points must be made anew.
it.each<[string, Shape[], Shape[], Shape[], Shape[] | null]>([
  [
    'an erased shape that the other has moved stays',
    [drawn('a')],
    [drawn('a', { isDeleted: true }, 2)],
    [drawn('a', { x: 5 }, 2)],
    [drawn('a', { x: 5 }, 2)],
  ],
  [
    'an erased shape that the other has left alone is gone',
    [drawn('a'), drawn('b')],
    [drawn('b')],
    [drawn('a'), drawn('b', { x: 5 }, 2)],
    [drawn('b', { x: 5 }, 2)],
  ],
  [
    'an erased shape keeps its words when the other has moved it, and the other way round',
    [drawn('a'), drawn('b', { containerId: 'a' }), drawn('c'), drawn('d', { containerId: 'c' })],
    [],
    [
      drawn('a', { x: 5 }, 2),
      drawn('b', { containerId: 'a' }),
      drawn('c'),
      drawn('d', { containerId: 'c', text: 'План' }, 2),
    ],
    [
      drawn('a', { x: 5 }, 2),
      drawn('b', { containerId: 'a' }),
      drawn('c'),
      drawn('d', { containerId: 'c', text: 'План' }, 2),
    ],
  ],
  [
    'an erased shape that the canvas of the other has only loaded is gone',
    [drawn('a', { boundElements: null }), drawn('b')],
    [drawn('b')],
    [drawn('a', { boundElements: [] }), drawn('b', { x: 5 }, 2)],
    [drawn('b', { x: 5 }, 2)],
  ],
  [
    'one writes in a shape that the other makes narrow',
    [label],
    [{ ...label, text: 'План сада', originalText: 'План сада', version: 2 }],
    [{ ...label, text: 'Пл\nан', width: 9, version: 5 }],
    [{ ...label, text: 'План сада', originalText: 'План сада', width: 9, version: 2 }],
  ],
  [
    'one writes in a shape that the other moves',
    [box('a', 0), words('Bay', 35)],
    [box('a', 0), words('Bay N', 25, 5)],
    [box('a', 300, 2), words('Bay', 335, 2)],
    [box('a', 300, 2), words('Bay N', 325, 5)],
  ],
  [
    'each moves one of two shapes with an arrow between them',
    [box('a', 0), box('b', 300), arrow(100, 300)],
    [box('a', -50, 2), box('b', 300), arrow(50, 300, 2)],
    [box('a', 0), box('b', 400, 3), arrow(100, 400, 3)],
    [box('a', -50, 2), box('b', 400, 3), arrow(50, 400, 3)],
  ],
  [
    'each moves one of two shapes with an arrow of right angles between them',
    [box('a', 0), box('b', 300), bent(50, 350)],
    [box('a', -50, 2), box('b', 300), bent(0, 350, 2)],
    [box('a', 0), box('b', 400, 3), bent(50, 450, 3)],
    [box('a', -50, 2), box('b', 400, 3), bent(0, 450, 3)],
  ],
  [
    'one ties an arrow to a shape that the other moves',
    [box('a', 0), box('b', 300)],
    [box('a', 0), box('b', 300), arrow(100, 300)],
    [box('a', 0), box('b', 400, 2)],
    [box('a', 0), box('b', 400, 2), arrow(100, 400)],
  ],
  [
    'both write in the same shape',
    [label],
    [{ ...label, text: 'План сада', originalText: 'План сада' }],
    [{ ...label, text: 'План дома', originalText: 'План дома' }],
    null,
  ],
])('%s', (_name, base, one, other, expected) => {
  const merged = mergeDiagrams(scene(base), scene(one), scene(other))
  expect(mergeDiagrams(scene(base), scene(other), scene(one))).toBe(merged)
  if (expected) expect(shapesIn(merged)).toEqual(expected)
  else expect(merged).toBe(null)
})

it('loses nothing that either of them has drawn or moved', () => {
  let state = 7
  // Gives 0 to `limit - 1`. The start is fixed, so each run of the test makes the same drawings
  // and a failure can be repeated.
  const below = (limit: number) => {
    state = (state * 48271) % 0x7fffffff
    return state % limit
  }
  // Shared by all drawings, so that two sides never give their new shapes the same id.
  let count = 0
  const draw = (shapes: readonly Shape[]) => {
    let next = [...shapes]
    for (let step = 1 + below(4); step > 0; step--) {
      // One past the end is possible: no shape is found there, so one is added. This also gets an
      // empty drawing started.
      const at = below(next.length + 1)
      const shape = next[at]
      if (!shape || below(3) === 0) next.push(drawn(`s${count++}`, { index: `a${count}` }))
      else if (below(2) === 0) next = next.toSpliced(at, 1)
      else next[at] = { ...shape, x: ++count, version: shape.version + 1 }
    }
    return next
  }
  for (let run = 0; run < 300; run++) {
    const base = draw(draw([]))
    const [one, other] = [draw(base), draw(base)]
    const merged = mergeDiagrams(scene(base), scene(one), scene(other))
    expect(mergeDiagrams(scene(base), scene(other), scene(one))).toBe(merged)
    const left = shapesIn(merged).map(({ id }) => id)
    // Each move raises the version, so a moved shape never passes for the old one, and a new one
    // has no match in the base.
    const isAsBefore = (shape: Shape) =>
      base.some(({ id, version }) => id === shape.id && version === shape.version)
    const touched = [...one, ...other].filter(shape => !isAsBefore(shape)).map(({ id }) => id)
    // What one side erased and the other left alone is in neither `touched` nor `kept`, so it must
    // be gone. What one erased and the other moved is in `touched` and must stay.
    const kept = one.filter(({ id }) => other.some(each => each.id === id)).map(({ id }) => id)
    expect(left.toSorted()).toEqual([...new Set([...touched, ...kept])].sort())
  }
})
