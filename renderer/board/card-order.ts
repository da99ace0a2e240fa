import type { BoardReorderUpdate } from '../../shared/board/reorder'
import type { Item } from '../../shared/records'
import { itemOperations, suppressItemsRefresh, useItemsStore } from '../items'
import { invoke, localizeIpcError, translateCached as t, useToastStore } from '../ui'

// A drop shows at once. Its order is stored when no other follows: each column in the order of
// the last drop that touched it.

const SAVE_DELAY_MS = 300

type Orders = Map<string, readonly string[]>

const pending: Orders = new Map()
let saving: Orders = new Map()
let timer: ReturnType<typeof setTimeout> | undefined
let lastSave: Promise<void> = Promise.resolve()

// Of cards that the window ranks by itself until the backend answers.
const storedRanks = new Map<string, Item['board_rank']>()
let isChanging = false

export function reorderCards(updates: readonly BoardReorderUpdate[]): void {
  for (const { status, item_ids } of updates) pending.set(status, item_ids)
  showOrder()
  suppressItemsRefresh()
  clearTimeout(timer)
  timer = setTimeout(() => void saveCardOrder(), SAVE_DELAY_MS)
}

// Also before another change of an item: the order carries each card's column, and would take
// the change back.
export function saveCardOrder(): Promise<void> {
  clearTimeout(timer)
  if (pending.size > 0) {
    const orders = new Map(pending)
    pending.clear()
    saving = new Map([...saving, ...orders])
    lastSave = lastSave.then(() => save(orders))
  }
  return lastSave
}

async function save(orders: Orders): Promise<void> {
  try {
    const changed = await invoke('items:reorder', { updates: updatesOf(orders) })
    forget(orders)
    changeLocally(store => {
      // What the backend left as it was isn't in its answer.
      store.rankLocal(storedRanks)
      store.mergeItems(changed)
    })
    storedRanks.clear()
    showOrder()
  } catch (error) {
    console.error('Не удалось сохранить порядок задач:', error)
    useToastStore.getState().push(localizeIpcError(error, t('board.reorderFailed')), 'warn')
    forget(orders)
    storedRanks.clear()
    await itemOperations.fetchItems().catch(() => {})
  }
}

// Items that were read before the order was stored show the cards where they were, and the next
// drop would start from there.
useItemsStore.subscribe(({ items }, before) => {
  if (items !== before.items) showOrder()
})

function showOrder(): void {
  if (isChanging || pending.size + saving.size === 0) return
  const before = useItemsStore.getState().items
  changeLocally(store => store.reorderBoardLocal(updatesOf(new Map([...saving, ...pending]))))
  for (const [place, { id, board_rank }] of useItemsStore.getState().items.entries()) {
    const rank = before[place]?.board_rank
    if (board_rank !== rank && !storedRanks.has(id)) storedRanks.set(id, rank)
  }
}

function changeLocally(change: (store: ReturnType<typeof useItemsStore.getState>) => void): void {
  isChanging = true
  try {
    change(useItemsStore.getState())
  } finally {
    isChanging = false
  }
}

function forget(orders: Orders): void {
  for (const [status, ids] of orders) if (saving.get(status) === ids) saving.delete(status)
}

function updatesOf(orders: Orders): BoardReorderUpdate[] {
  return [...orders].map(([status, ids]) => ({ status, item_ids: [...ids] }))
}
