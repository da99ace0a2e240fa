/*
 * Checks what a drop does to a small board written as text. `board` turns "AB|C|" into cards,
 * `processBoardDrop` plans the move, and `show` writes the result back in the same form. The cases
 * compare the new order, the cards that were touched, the updates to send, and the boards or drops
 * that yield no plan.
 */
import { describe, expect, it } from 'vitest'
import { assignBoardRanks } from './order-keys'
import { type BoardDrop, getBoardColumnTasks, processBoardDrop } from './reorder'

const COLUMNS = ['todo', 'doing', 'done']

// One word a column, one letter a card.
function board(text: string) {
  // The keys run on across the columns: in "AB|C|" A, B and C get rising ones. So B dropped in
  // front of C keeps its key and changes its status alone.
  const ranks = assignBoardRanks([...text.replaceAll('|', '')], new Map())
  return text.split('|').flatMap((column, at) =>
    [...column].map(id => ({
      id,
      on_board: true,
      status: COLUMNS[at] as string,
      board_rank: ranks.get(id) as string,
    })),
  )
}

function show(items: readonly ReturnType<typeof board>[number][]) {
  return COLUMNS.map(status =>
    getBoardColumnTasks(items, status)
      .map(card => card.id)
      .join(''),
  ).join('|')
}

function drop(from: string, sourceIndex: number, to: string, destIndex: number): BoardDrop {
  return { sourceStatus: from, sourceIndex, destStatus: to, destIndex }
}

describe('a dropped card', () => {
  it.each([
    ['moves up its column', 'ABCD||', drop('todo', 3, 'todo', 1), 'ADBC||', 'D'],
    ['moves to the end of its column', 'ABCD||', drop('todo', 0, 'todo', 3), 'BCDA||', 'A'],
    [
      'stands first where it is dropped above the column',
      'AB||',
      drop('todo', 1, 'todo', -2),
      'BA||',
      'B',
    ],
    ['enters another column', 'AB|C|', drop('todo', 1, 'doing', 0), 'A|BC|', 'B'],
    [
      'enters another column behind its end',
      'AB|CD|E',
      drop('todo', 0, 'doing', 9),
      'B|CDA|E',
      'A',
    ],
    ['leaves an empty column', 'A||', drop('todo', 0, 'done', 0), '||A', 'A'],
  ])('%s', (_name, before, move, after, changed) => {
    const items = board(before)
    const plan = processBoardDrop(items, COLUMNS, move)
    expect(show(plan?.items ?? [])).toBe(after)
    // Compares by index, which works because the plan keeps the cards in the order in which they
    // were given.
    const touched = plan?.items.filter(
      (card, at) => card.board_rank !== items[at]?.board_rank || card.status !== items[at]?.status,
    )
    expect(touched?.map(card => card.id).join('')).toBe(changed)
  })

  it.each([
    ['on its own place', drop('todo', 1, 'todo', 1)],
    ['that is not there', drop('done', 0, 'todo', 0)],
  ])('%s changes nothing', (_name, move) => {
    // The first drop has equal indexes, the second finds no card at its source.
    expect(processBoardDrop(board('AB||'), COLUMNS, move)).toBeNull()
  })

  it('sends the order of every column with cards, and of the one it emptied', () => {
    const plan = processBoardDrop(board('A||BC'), COLUMNS, drop('todo', 0, 'done', 1))
    expect(plan?.updates).toEqual([
      { status: 'todo', item_ids: [] },
      { status: 'done', item_ids: ['B', 'A', 'C'] },
    ])
  })

  it('is refused on a board that holds a card twice', () => {
    const items = board('AB|A|')
    expect(() => processBoardDrop(items, COLUMNS, drop('todo', 1, 'todo', 0))).toThrow(
      'Invalid board state after drop: duplicate draggable id: A',
    )
  })
})
