/*
 * Checks what a drop of cards or columns changes, on boards written as short strings. A helper
 * runs one card drop and prints the resulting order in the same style, so expectations read like
 * boards. Further cases cover a filter that hides cards, first by hand and then with random drops
 * that build on each other, and columns of which some are hidden.
 */
import { expect, it } from 'vitest'
import { applyBoardReorderToItems, getBoardColumnTasks } from '../../../shared/board/reorder'
import { randomOf } from '../../../shared/editor/testing'
import type { Item } from '../../../shared/records'
import { cards } from '../testing'
import { computeBoardColumnDragCommit, computeBoardDragCommit } from './board-drag-commit'

const columnIds = ['todo', 'doing', 'done']
const BOARD = 'todo: a b c | doing: d | done: e'

/**
 * The card's zone is taken from its own status. By default nothing is selected and every card is
 * shown; the options override either.
 */
function drop(board: string, id: string, to: string, insertIndex: number, options = {}) {
  const items = cards(board)
  const zoneId = items.find(item => item.id === id)?.status ?? ''
  const commit = computeBoardDragCommit({
    source: { kind: 'kanban-card', id, zoneId, index: 0 },
    hoveredZoneId: to,
    insertIndex,
    items,
    columnIds,
    selectedIds: new Set(),
    shownIds: status => getBoardColumnTasks(items, status).map(card => card.id),
    ...options,
  })
  if (commit.kind === 'noop') return 'noop'
  // An emptied column prints as its name alone, such as "doing".
  return commit.updates.map(({ status, item_ids }) => [status, ...item_ids].join(' ')).join(' | ')
}

it.each([
  ['to the top', 'c', 'todo', 0, 'todo c a b | doing d | done e'],
  ['onto its own place', 'b', 'todo', 1, 'noop'],
  ['alone in its column', 'd', 'doing', 0, 'noop'],
  ['to another column', 'a', 'doing', 1, 'todo b c | doing d a | done e'],
  ['the last one out of its column', 'd', 'done', 0, 'todo a b c | doing | done d e'],
  ['onto what is no column', 'a', 'board-columns', 0, 'noop'],
])('drops a card %s', (_name, id, to, at, expected) => {
  expect(drop(BOARD, id, to, at)).toBe(expected)
})

// The id "gone" matches no card and drops out. The target column comes first in the result, then
// the columns that lost a card.
it('drops all selected cards together', () => {
  const options = { selectedIds: new Set(['a', 'e', 'gone']) }
  expect(drop(BOARD, 'a', 'doing', 0, options)).toBe('doing a e d | todo b c | done')
})

// Here x and y are hidden. At 0 the visible neighbour is a, so c goes right before it and behind
// x. At 1 it already stands there among a and c, hence the noop.
it('leaves a card beside the neighbour that the user sees', () => {
  const options = { shownIds: () => ['a', 'c'] }
  expect(drop('todo: x a y c', 'c', 'todo', 0, options)).toBe('todo x c a y')
  expect(drop('todo: x a y c', 'c', 'todo', 1, options)).toBe('noop')
})

it('shows each of a thousand random drops where the line was', () => {
  // A fixed seed, so a failing run can be repeated.
  const random = randomOf(7)
  const pick = <Entry>(list: readonly Entry[]) => list[Math.floor(random() * list.length)] as Entry
  let items: readonly Item[] = cards('todo: a b c d e f g | doing: h i j k | done: l m n o p')
  for (let run = 0; run < 1000; run++) {
    // A filter, chosen anew for each drop.
    const hidden = new Set(items.map(item => item.id).filter(() => random() < 0.4))
    // Reads the items at the time of the call, so it gives the old order before the drop and the
    // new one after it.
    const shownIds = (status: string) =>
      getBoardColumnTasks(items, status)
        .map(card => card.id)
        .filter(id => !hidden.has(id))
    const shownCards = items.filter(item => !hidden.has(item.id))
    if (shownCards.length === 0) continue
    const { id, status: zoneId } = pick(shownCards)
    const to = pick(columnIds)
    const others = shownIds(to).filter(each => each !== id)
    // One more place than there are other cards, since the end counts too.
    const insertIndex = Math.floor(random() * (others.length + 1))
    const commit = computeBoardDragCommit({
      source: { kind: 'kanban-card', id, zoneId, index: 0 },
      hoveredZoneId: to,
      insertIndex,
      items,
      columnIds,
      selectedIds: new Set(),
      shownIds,
    })
    if (commit.kind !== 'noop') items = applyBoardReorderToItems(items, commit.updates)
    // Holds for a noop as well: the card then already stood at that place.
    expect(shownIds(to)).toEqual(others.toSpliced(insertIndex, 0, id))
  }
})

const COLUMNS = [...'ABCDE'].map(id => ({ id, label: id, color: '#111111' }))

// B and D are hidden. E at 1 lands before C, the visible card there, and so behind B. A at 2 has
// no visible card after it and goes behind E. X is no column, so nothing moves.
it.each([
  ['E', 1, 'A B E C D'],
  ['A', 2, 'B C D E A'],
  ['C', 2, 'A B D E C'],
  ['E', 2, 'A B C E D'],
  ['C', 1, 'A B D C E'],
  ['X', 1, 'noop'],
])('of A, C and E, dropping %s at %i gives %s', (id, insertIndex, expected) => {
  const commit = computeBoardColumnDragCommit({
    source: { kind: 'board-column', id, zoneId: 'board-columns', index: 0 },
    hoveredZoneId: 'board-columns',
    insertIndex,
    columns: COLUMNS,
    shownIds: ['A', 'C', 'E'],
  })
  const order = commit.kind === 'noop' ? 'noop' : commit.columns.map(column => column.id).join(' ')
  expect(order).toBe(expected)
})
