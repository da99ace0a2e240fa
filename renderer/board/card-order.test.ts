// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import { getBoardColumnTasks } from '../../shared/board/reorder'
import type { Item } from '../../shared/records'

// The backend answers when the test says so.
const answers: ((changed: Item[]) => void)[] = []
// Must run before the imports below, which load the modules that call the api.
vi.stubGlobal('api', {
  on: () => () => {},
  // Each invoke, whatever its channel, adds one entry, so the polled lengths below count all calls
  // in order.
  invoke: () => new Promise(resolve => answers.push(resolve)),
})
/**
 * Loaded dynamically because static imports are hoisted and would run before the stub is set.
 */
const { useItemsStore } = await import('../items')
const { reorderCards, saveCardOrder } = await import('./card-order')
const { cards } = await import('./testing')

const { setItems } = useItemsStore.getState()
const order = () =>
  getBoardColumnTasks(useItemsStore.getState().items, 'todo')
    .map(card => card.id)
    .join(' ')
const drop = (dragged: string, ids: string) =>
  reorderCards([{ status: 'todo', item_ids: ids.split(' ') }], dragged)

it('keeps what was dropped, whatever arrives before it is stored', async () => {
  const stored = cards('todo: a b c d')
  setItems(stored)
  drop('d', 'd a b c')
  const saved = saveCardOrder()
  await expect.poll(() => answers).toHaveLength(1)
  // Read before the drop.
  setItems(cards('todo: a b c d'))
  // The older items replaced the store's, yet the drop that is still being stored is laid over
  // them again.
  expect(order()).toBe('d a b c')

  drop('a', 'd b c a')
  const [a] = stored
  // Answers the first save while the drop of a is still pending. Merging d must not undo that
  // later drop.
  answers[0]?.([{ ...stored[3], board_rank: 'Zz' } as Item])
  await saved
  expect(order()).toBe('d b c a')

  const savedAgain = saveCardOrder()
  await expect.poll(() => answers).toHaveLength(2)
  answers[1]?.([{ ...a, board_rank: 'a3' } as Item])
  await savedAgain
  // The items keep their places a b c d whatever their ranks. Neither answer named b or c, so they
  // must be back at their stored a1 and a2, not at ranks that the window gave them.
  const ranks = useItemsStore.getState().items.map(item => item.board_rank)
  expect(ranks).toEqual(['a3', 'a1', 'a2', 'Zz'])
})
