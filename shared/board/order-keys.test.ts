/*
 * Checks how board cards get their rank keys and sort by them. `moved` hands a wanted order and
 * the old keys to `assignBoardRanks`, checks the resulting order and returns the ids that got new
 * keys. A long run of moves then feeds the assigned keys back in, so that later moves build on
 * earlier ones. The remaining cases cover the key check, the sorting and the key behind a column's
 * last card.
 */
import { describe, expect, it } from 'vitest'
import {
  assignBoardRanks,
  boardRankAfterLast,
  isValidOrderKey,
  keyAfter,
  sortBoardItems,
} from './order-keys'

type Ranks = Record<string, string | null>

// The cards with new keys, after checking that all now stand in the wanted order.
function moved(desired: string, ranks: Ranks): string {
  const ids = [...desired]
  const assigned = assignBoardRanks(ids, new Map(Object.entries(ranks)))
  const cards = ids.map(id => ({ id, board_rank: assigned.get(id) ?? ranks[id] }))
  expect(sortBoardItems(cards).map(card => card.id)).toEqual(ids)
  // Cards with equal ranks fall back to their ids, so "AB" could look right by luck; distinct
  // ranks rule that out.
  expect(new Set(cards.map(card => card.board_rank)).size).toBe(ids.length)
  return [...assigned.keys()].join('')
}

describe('new ranks go to as few cards as possible', () => {
  const column: Ranks = { A: 'a0', B: 'a1', C: 'a2', D: 'a3' }
  it.each([
    ['cards that stand right', 'ABCD', column, ''],
    ['one card moved up', 'ADBC', column, 'D'],
    ['one card moved to the end', 'BCDA', column, 'A'],
    ['no ranks yet', 'CBA', { A: null, B: null, C: null }, 'CBA'],
    // Of equal ranks the later card keeps its own.
    ['equal ranks', 'AB', { A: 'a1', B: 'a1' }, 'A'],
    ['ranks that are no keys', 'ABC', { A: 'a0', B: 'a0ж', C: 'a00' }, 'BC'],
    ['an empty column', '', {}, ''],
  ])('%s', (_name, desired, ranks, changed) => {
    expect(moved(desired, ranks)).toBe(changed)
  })

  it('for thousands of moves in one column', () => {
    let seed = 7
    const random = (end: number) => {
      // A fixed seed gives the same moves on every run. The product stays below 2^53, so the
      // remainder is exact.
      seed = (seed * 48271) % 2147483647
      return seed % end
    }
    const order = Array.from({ length: 30 }, (_, index) => `t_${index}`)
    const ranks = new Map(assignBoardRanks(order, new Map()))
    for (let move = 0; move < 3000; move++) {
      const card = order.splice(random(order.length), 1)
      // Mostly into the same gap, where keys grow.
      order.splice(move % 4 === 0 ? random(order.length) : 3, 0, ...card)
      const assigned = assignBoardRanks(order, ranks)
      // Zero when the card falls back into its old gap, as its key still fits.
      expect(assigned.size).toBeLessThanOrEqual(1)
      for (const [id, rank] of assigned) ranks.set(id, rank)
      // Setting an existing id keeps its place in the map, so the cards come in their first order
      // and the sort has to do the work.
      const cards = [...ranks].map(([id, board_rank]) => ({ id, board_rank }))
      expect(sortBoardItems(cards).map(each => each.id)).toEqual(order)
    }
  })
})

it.each([
  ['a0', true],
  ['Zz', true],
  ['', false],
  [null, false],
  ['a', false],
  ['a00', false],
  ['0|hzzzzz:', false],
  ['aж', false],
])('judges the key %j', (key, isValid) => {
  expect(isValidOrderKey(key)).toBe(isValid)
})

it('puts cards without a rank last, and equal ones by id', () => {
  const cards = [{ id: 'c' }, { id: 'b', board_rank: null }, { id: 'e', board_rank: 'a0' }]
  const sorted = sortBoardItems([
    ...cards,
    { id: 'd', board_rank: 'a0' },
    { id: 'z', board_rank: 'Zz' },
  ])
  // Capitals come before small letters in code units, so "Zz" stands before "a0".
  expect(sorted.map(card => card.id).join('')).toBe('zdebc')
})

it('ranks a card behind the last one of its own project', () => {
  const card = (project_id: string, board_rank?: string, on_board = true) => ({
    project_id,
    board_rank,
    on_board,
    status: 'todo',
  })
  const items = [
    card('home', 'a1'),
    card('home', 'a5ж'),
    card('home', 'a7', false),
    card('home'),
    card('work', 'a9'),
  ]
  // The broken key, the card off the board and the other project's "a9" are passed over, which
  // leaves "a1".
  expect(boardRankAfterLast(items, 'home', 'todo')).toBe(keyAfter('a1'))
  expect(boardRankAfterLast(items, 'home', 'done')).toBe(keyAfter(null))
})
