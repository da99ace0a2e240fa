/*
 * Refits a step and its inverse to a page whose table rows stand in another order since. The
 * inverse's place decides the case: outside the rows, inside one row, a row coming back or a whole
 * row going. Step and inverse shift by the distance that their row moved, and `before` holds the
 * same reordering as counted in the page before the step.
 */
import {
  AttrStep,
  type ReplaceAroundStep,
  ReplaceStep,
  type Step,
  StepMap,
} from 'prosemirror-transform'
import { MovedRows } from '../core/moved-rows'

// A step, and others who have given the rows of its table another order since, as by sorting it: here
// they did so before it. Null: it changes several rows, or their order.
export function behindMovedRows(step: Step, inverse: Step, rows: MovedRows) {
  // The inverse counts in the page that the step left, and so do the old row places in `rows`.
  const [from, to] = placeOf(inverse)
  const end = rows.startOf(rows.sizes.length)
  if (to < rows.at || from > end) {
    const at = inverse.getMap().map(rows.at)
    return { step, inverse, before: new MovedRows(at, rows.sizes, rows.order) }
  }
  if (inverse instanceof AttrStep) {
    const row = rows.rowAround(from, from + 1)
    return shifted(step, inverse, rows.newStartOf(row) - rows.startOf(row), rows)
  }
  if (!(inverse instanceof ReplaceStep)) return null
  const [gone, come] = [to - from, inverse.slice.size]
  let next = rows.at
  const known = rows.sizes.map(size => {
    next += size
    return next - size
  })
  if (gone === 0 && (known.includes(from) || from === end)) {
    // An undo would bring rows back. They stand behind the one that they followed.
    const row = from === end ? known.length : known.indexOf(from)
    // With order [2, 0, 1] and row 1 coming back, `place` is 2, right behind row 0. The old 1 and
    // 2 become 2 and 3, which gives [3, 0, 1, 2].
    const place = row > 0 ? rows.order.indexOf(row - 1) + 1 : 0
    const order = rows.order.map(each => (each < row ? each : each + 1)).toSpliced(place, 0, row)
    const before = new MovedRows(rows.at, rows.sizes.toSpliced(row, 0, come), order)
    return shifted(step, inverse, before.newStartOf(row) - from, before)
  }
  const row = rows.rowAround(from, to)
  const start = known[row]
  if (start === undefined) return null
  const by = rows.newStartOf(row) - start
  // Strictly inside, so the row's own borders stay and only its size changes.
  if (from > start && to < start + (rows.sizes[row] ?? 0)) {
    const sizes = rows.sizes.with(row, (rows.sizes[row] ?? 0) + come - gone)
    return shifted(step, inverse, by, new MovedRows(rows.at, sizes, rows.order))
  }
  if (come > 0 || gone !== rows.sizes[row]) return null
  // Taking row 0 out of [2, 0, 1] leaves [1, 0].
  const order = rows.order.filter(each => each !== row).map(each => (each < row ? each : each - 1))
  return shifted(step, inverse, by, new MovedRows(rows.at, rows.sizes.toSpliced(row, 1), order))
}

function placeOf(step: Step): [number, number] {
  if (step instanceof AttrStep) return [step.pos, step.pos]
  const { from, to } = step as ReplaceStep | ReplaceAroundStep
  return [from, to]
}

function shifted(step: Step, inverse: Step, by: number, before: MovedRows) {
  const map = StepMap.offset(by)
  const [movedStep, movedInverse] = [step.map(map), inverse.map(map)]
  return movedStep && movedInverse && { step: movedStep, inverse: movedInverse, before }
}
