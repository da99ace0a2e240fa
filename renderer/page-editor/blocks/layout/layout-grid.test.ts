/*
 * Checks the changes to a layout's grid on small grids written as text. One helper builds a layout
 * from such a line and another writes the result back in the same notation, so a case is just two
 * strings and the cells concerned. Tables cover single merges, splits and removals, and a long run
 * of random steps checks what must hold after each of them.
 */
import type { Node } from 'prosemirror-model'
import { expect, it } from 'vitest'
import { zelkoraSchema } from '../../../../shared/editor/schema/schema'
import { randomOf } from '../../../../shared/editor/testing'
import {
  addLayoutColumn,
  addLayoutRow,
  computeLayoutPlacement,
  type LayoutCellCoord,
  mergeLayoutCells,
  removeLayoutColumn,
  removeLayoutRow,
  resizeColsAtDivider,
  splitLayoutCellAt,
} from './layout-grid'

const { layout, layout_row, layout_column, paragraph } = zelkoraSchema.nodes

// "a b:2x1 | c": rows of cells with their text, and how many columns and rows they reach over.
function grid(text: string): Node {
  const rows = text.split('|').map(row =>
    layout_row!.create(
      null,
      row
        .trim()
        .split(/\s+/)
        .map(cell => {
          // From b:2x1 come the word b, two columns and one row; a bare word keeps one of both. So
          // the words themselves can't have an x in them.
          const [word = '', colspan = '1', rowspan = '1'] = cell.split(/[:x]/)
          const content = word === '-' ? null : zelkoraSchema.text(word)
          return layout_column!.create(
            { colspan: Number(colspan), rowspan: Number(rowspan) },
            paragraph!.create(null, content),
          )
        }),
    ),
  )
  return layout!.create(null, rows)
}

function drawn(node: Node | null): string {
  // The operations answer null when there is nothing to change.
  if (!node) return 'nothing'
  return node.children
    .map(row =>
      row.children
        .map(({ attrs, children }) => {
          const word = children.map(each => each.textContent).join('+') || '-'
          const spans = `${attrs.colspan}x${attrs.rowspan}`
          return spans === '1x1' ? word : `${word}:${spans}`
        })
        .join(' '),
    )
    .join(' | ')
}

const at = (r: number, c: number): LayoutCellCoord => ({ r, c })

// In the case of the tall cell, b stands in the second column because t covers the first. Merging
// a with b leaves the second row without cells of its own, so it goes, and both t and the merged
// cell end up one row high.
it.each([
  ['two neighbours', 'a b', at(0, 0), at(0, 1), 'a+b:2x1'],
  ['a whole grid', 'a b | c d', at(0, 0), at(1, 1), 'a+b+c+d:2x1'],
  ['a column', 'a b | c d', at(0, 0), at(1, 0), 'a+c:1x2 b | d'],
  ['what a wide cell would be cut by', 'a b | c:2x1', at(0, 0), at(1, 0), 'a+b+c:2x1'],
  [
    'beside a tall one, which becomes lower',
    't:1x2 a | b | c d',
    at(0, 1),
    at(1, 0),
    't a+b | c d',
  ],
  ['empty cells', '- -', at(0, 0), at(0, 1), '-:2x1'],
  ['one cell', 'a b', at(0, 0), at(0, 0), 'nothing'],
])('merges %s', (_name, before, anchor, head, expected) => {
  expect(drawn(mergeLayoutCells(grid(before), anchor, head))).toBe(expected)
})

// In the first case be gives up its place in the second row, f moves from the third column to the
// second, and the new empty cell stands at the end. A lone a:2x1 keeps both columns, though one
// would do for what is left.
it.each([
  ['a be:1x2 c | d f', at(0, 1), 'a be c | d f -'],
  ['a:2x1 | b c', at(0, 0), 'a - | b c'],
  ['a:2x1', at(0, 0), 'a -'],
  // A page from elsewhere, whose cells overlap.
  ['a b:2x1 c:2x2 | d:2x1 e:2x1 f', at(0, 1), 'a b c:2x2 - - - | d:2x1 e:2x1 f'],
  ['a b', at(0, 0), 'nothing'],
])('splits a cell of %s', (before, coord, expected) => {
  expect(drawn(splitLayoutCellAt(grid(before), coord))).toBe(expected)
})

// The last column of the grid goes, not the last cell of each row: b:2x1 only becomes narrower,
// while e stands wholly in it.
it.each([
  ['a b:2x1 | c d e', 'a b | c d'],
  // The last row had nothing but a place under the tall cell.
  ['a:1x2 b | c', 'a'],
  ['a', 'nothing'],
])('takes the last column from %s', (before, expected) => {
  expect(drawn(removeLayoutColumn(grid(before)))).toBe(expected)
})

it('takes the last row, and shortens what reached into it', () => {
  expect(drawn(removeLayoutRow(grid('a:1x2 b | c')))).toBe('a b')
})

it('loses no word and keeps every row full, whatever is done to it', () => {
  const random = randomOf(11)
  const pick = (below: number) => Math.floor(random() * below)
  let node = grid('a b | c d')
  for (let step = 0; step < 2000; step++) {
    const { placements } = computeLayoutPlacement(node)
    const [one, other] = [placements[pick(placements.length)], placements[pick(placements.length)]]
    if (!one || !other) throw new Error('A layout without cells')
    const actions = [
      () => mergeLayoutCells(node, one, other),
      () => splitLayoutCellAt(node, one),
      () => addLayoutColumn(node),
      () => addLayoutRow(node),
    ]
    // A refused step, such as a ninth column or a merge of a cell with itself, leaves the grid as
    // it was.
    const next = actions[pick(actions.length)]?.() ?? node
    next.check()
    for (const letter of 'abcd') expect(next.textContent).toContain(letter)
    const grown = computeLayoutPlacement(next)
    const area = grown.placements.reduce(
      (sum, { left, right, top, bottom }) => sum + (right - left) * (bottom - top),
      0,
    )
    // In a full grid the areas of the cells add up to the whole, as four single cells do in two by
    // two. A hole alone would make the sum smaller.
    expect(area).toBe(grown.totalCols * grown.totalRows)
    node = next
  }
})

// 150 of 600 pixels are 0.75 of the 3 shares, which would leave the right column 0.25. It stops at
// 0.15 of the whole, which is 0.45, so the left one gets 2 - 0.45 = 1.55.
it('gives one column what the other loses, down to a sixth of the whole', () => {
  expect(resizeColsAtDivider([1, 1, 1], 0, 150, 600)).toEqual([1.55, 0.44999999999999996, 1])
})
