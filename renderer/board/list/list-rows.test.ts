import { expect, it } from 'vitest'
import { insertLineRow } from './list-rows'

it.each([
  // A row on its way down: the place behind Б is above В.
  ['А Б В', 'А', 1, 2],
  ['А Б В', 'А', 2, 3],
  ['А Б В', 'В', 0, 0],
  ['А Б В', 'Г', 1, 1],
  ['А Б В Г', 'А В', 1, 3],
])('in %s without %s, place %i is above row %i', (rows, dragged, place, row) => {
  expect(insertLineRow(rows.split(' '), new Set(dragged.split(' ')), place)).toBe(row)
})
