import type { BoardReorderUpdate } from '../../shared/board/reorder'
import { itemOperations, suppressItemsRefresh, useItemsStore } from '../items'
import { invoke, localizeIpcError, translateCached as t, useToastStore } from '../ui'

// A drop shows at once. Its order is stored when no other follows: each column in the order of
// the last drop that touched it.

const SAVE_DELAY_MS = 300

const pending = new Map<string, readonly string[]>()
let timer: ReturnType<typeof setTimeout> | undefined
let lastSave: Promise<void> = Promise.resolve()

export function reorderCards(updates: readonly BoardReorderUpdate[]): void {
  useItemsStore.getState().reorderBoardLocal(updates)
  suppressItemsRefresh()
  for (const { status, item_ids } of updates) pending.set(status, item_ids)
  clearTimeout(timer)
  timer = setTimeout(() => void saveCardOrder(), SAVE_DELAY_MS)
}

// Also before another change of an item: the order carries each card's column, and would take
// the change back.
export function saveCardOrder(): Promise<void> {
  clearTimeout(timer)
  if (pending.size > 0) {
    const updates = [...pending].map(([status, ids]) => ({ status, item_ids: [...ids] }))
    pending.clear()
    lastSave = lastSave.then(() => save(updates))
  }
  return lastSave
}

async function save(updates: BoardReorderUpdate[]): Promise<void> {
  try {
    useItemsStore.getState().mergeItems(await invoke('items:reorder', { updates }))
  } catch (error) {
    console.error('Не удалось сохранить порядок задач:', error)
    useToastStore.getState().push(localizeIpcError(error, t('board.reorderFailed')), 'warn')
    await itemOperations.fetchItems().catch(() => {})
  }
}
