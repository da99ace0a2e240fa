/*
 * Checks that merging two drawings made from one base gives the same text whichever of the two
 * comes first. A table of small cases states the shapes wanted, or null where both sides wrote
 * different words in one shape. The second test draws at random and works out which shapes must
 * remain from the three inputs alone. Both write shapes into a body with `scene` and read the
 * merged one back with `shapesIn`.
 */
import { expect, it } from 'vitest'
import { emptyScene, parseDiagramItemBody, serializeExcalidrawDiagramBody } from './diagram-body'
import { mergeDiagrams } from './merge-diagrams'

interface Shape {
  id: string
  version: number
  [field: string]: unknown
}

const drawn = (id: string, more: object = {}, version = 1): Shape => ({
  id,
  version,
  x: 0,
  ...more,
})
const scene = (shapes: readonly Shape[]) =>
  serializeExcalidrawDiagramBody({ ...emptyScene(), elements: [...shapes] })
const shapesIn = (body: string | null) => {
  // A null body parses as an empty scene, so here a refused merge looks like a drawing without
  // shapes. The table therefore tests the merged body itself for null.
  const found = parseDiagramItemBody(body)
  return found.kind === 'excalidraw' ? (found.payload.elements as Shape[]) : []
}

const label = drawn('a', { text: 'План', originalText: 'План' })
// Erased is written in two ways: a shape marked `isDeleted`, or one that is no longer in the list.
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
  // A fixed start makes each run draw the same. 7 * 48271 = 337897, and 337897 % 4 = 1, so the
  // first `draw` takes two steps.
  let state = 7
  const below = (limit: number) => {
    state = (state * 48271) % 0x7fffffff
    return state % limit
  }
  // Shared by all drawings, so shapes added on both sides never get the same id.
  let count = 0
  const draw = (shapes: readonly Shape[]) => {
    let next = [...shapes]
    for (let step = 1 + below(4); step > 0; step--) {
      // May point one past the end, where there is no shape: that adds one, and lets an empty
      // drawing grow.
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
    // Each move raises the version, so an equal one means untouched.
    const isAsBefore = (shape: Shape) =>
      base.some(({ id, version }) => id === shape.id && version === shape.version)
    const touched = [...one, ...other].filter(shape => !isAsBefore(shape)).map(({ id }) => id)
    const kept = one.filter(({ id }) => other.some(each => each.id === id)).map(({ id }) => id)
    // A shape moved on one side and erased on the other must stay; one erased and otherwise
    // untouched must go. Only ids are compared, not positions.
    expect(left.toSorted()).toEqual([...new Set([...touched, ...kept])].sort())
  }
})
