import type { BoardReorderUpdate } from '../../shared/board/reorder'
import type { Item } from '../../shared/records'
import { Turns } from '../../shared/turns'
import { itemById, itemOperations, suppressItemsRefresh, useItemsStore } from '../items'
import {
  invoke,
  isDisconnected,
  localizeIpcError,
  translateCached as t,
  useToastStore,
} from '../ui'

// A drop shows at once. Its order is stored when no other follows: each column in the order of
// the last drop that touched it.

const SAVE_DELAY_MS = 300
// A short break of the connection is worth no word.
const PATIENCE_MS = 5000

interface Drops {
  orders: Map<string, readonly string[]>
  // Each dragged card with the column that it stood in before.
  dragged: Map<string, string>
}

const noDrops = (): Drops => ({ orders: new Map(), dragged: new Map() })

let pending = noDrops()
let saving: readonly Drops[] = []
let timer: ReturnType<typeof setTimeout> | undefined
const saves = new Turns()

// Of cards that the window ranks by itself until the backend answers.
const storedRanks = new Map<string, Item['board_rank']>()
let isChanging = false

export function reorderCards(
  updates: readonly BoardReorderUpdate[],
  draggedIds: Iterable<string>,
): void {
  const { items } = useItemsStore.getState()
  for (const { status, item_ids } of updates) pending.orders.set(status, item_ids)
  for (const id of draggedIds) {
    const status = itemById(items, id)?.status
    if (status !== undefined && !pending.dragged.has(id)) pending.dragged.set(id, status)
  }
  showOrder()
  suppressItemsRefresh()
  clearTimeout(timer)
  timer = setTimeout(() => void saveCardOrder(), SAVE_DELAY_MS)
}

// Called also before another change of an item: a card that was dragged would go back to the column
// of the drop.
export function saveCardOrder(): Promise<void> {
  clearTimeout(timer)
  if (pending.orders.size > 0) {
    const drops = pending
    pending = noDrops()
    saving = [...saving, drops]
    return saves.take(() => save(drops))
  }
  return saves.ended()
}

// After the connection was cut. It moves only what was dragged, however late it comes.
export function resumeCardOrder(): void {
  if (isHeldBack) void saveCardOrder()
}

let isHeldBack = false
let complaint: ReturnType<typeof setTimeout> | undefined

// What was dropped since then goes on from it.
function holdBack(drops: Drops, error: unknown): void {
  const next = saving[saving.indexOf(drops) + 1] ?? pending
  next.orders = new Map([...drops.orders, ...next.orders])
  next.dragged = new Map([...next.dragged, ...drops.dragged])
  isHeldBack = true
  complaint ??= setTimeout(() => {
    useToastStore.getState().push(localizeIpcError(error, t('board.reorderFailed')), 'warn')
  }, PATIENCE_MS)
}

async function save(drops: Drops): Promise<void> {
  const forget = () => {
    saving = saving.filter(each => each !== drops)
  }
  try {
    const changed = await invoke('items:reorder', orderOf(drops))
    isHeldBack = false
    clearTimeout(complaint)
    complaint = undefined
    forget()
    changeLocally(store => {
      // What the backend left as it was isn't in its answer.
      store.rankLocal(storedRanks)
      store.mergeItems(changed)
    })
    storedRanks.clear()
    showOrder()
  } catch (error) {
    if (isDisconnected(error)) {
      holdBack(drops, error)
      forget()
      return
    }
    console.error('Не удалось сохранить порядок задач:', error)
    useToastStore.getState().push(localizeIpcError(error, t('board.reorderFailed')), 'warn')
    forget()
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
  if (isChanging || pending.orders.size + saving.length === 0) return
  const before = useItemsStore.getState().items
  changeLocally(store => {
    for (const drops of [...saving, pending]) {
      const { updates, dragged } = orderOf(drops)
      store.reorderBoardLocal(updates, dragged)
    }
  })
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

// Only of the columns where something was dropped.
function orderOf({ orders, dragged }: Drops) {
  const updates = [...orders].map(([status, ids]) => ({ status, item_ids: [...ids] }))
  return {
    updates: updates.filter(({ item_ids }) => item_ids.some(id => dragged.has(id))),
    dragged: [...dragged].map(([id, from]) => ({ id, from })),
  }
}
