/*
 * Sends changes of items to the backend and brings its answers into the items store. A single
 * answer goes through `stored` and several through `merged`; a deletion takes the row out itself.
 * Where a method flushes pending edits, it does so before its request, so that the answer can
 * include them. Moving and deleting also offer a way back in a toast. Failed requests reject to
 * the caller, except in the undo of a deletion, which warns instead.
 */
import type { AppChannels } from '../../shared/channels'
import type { PayloadOf } from '../../shared/channels/channel'
import type { Item, ItemChange } from '../../shared/records'
import { orderAround, type SidebarOrder, useTreeStore } from '../projects'
import { flushBeforeItemChange, useAppStore, workspacePorts } from '../shell'
import { invoke, localizeIpcError, translateCached as t, undoBy, useToastStore } from '../ui'
import { fileItem, offerMoveBack } from './move/file-item'
import { invalidateItemBodyCache } from './store/item-body-cache'
import { itemById } from './store/item-list'
import { beginItemsFetch } from './store/items-refresh'
import { useItemsStore } from './store/items-store'
import { readItems } from './store/read-items'
import { type DeleteConfirmTarget, deleteTargetKind } from './trash'

type ItemPayload<Name extends `items:${string}` & keyof AppChannels> = PayloadOf<AppChannels[Name]>

// The store changes only by the backend's answers: a failed request leaves nothing to
// put back.
export const itemOperations = {
  // Calls may overlap, and only the newest may write its outcome. An overtaken one changes neither
  // the rows nor the flags, though its error still reaches its caller.
  async fetchItems(): Promise<void> {
    const fetch = beginItemsFetch()
    const { setItems, setLoading, setLoadFailed } = useItemsStore.getState()
    setLoading(true)
    invalidateItemBodyCache()
    try {
      // The same check also stops a long list between two steps once a newer call has begun.
      const items = await readItems(useAppStore.getState().currentProjectId, fetch.isNewest)
      if (fetch.isNewest()) setItems(items)
    } catch (error) {
      if (fetch.isNewest()) setLoadFailed(true)
      throw error
    } finally {
      // An overtaken call leaves `loading` on, for the newer one is still reading and will end it.
      if (fetch.isNewest()) setLoading(false)
    }
  },

  async updateItem(id: string, patch: Omit<ItemPayload<'items:update'>, 'id'>): Promise<Item> {
    await flushBeforeItemChange()
    return stored(await invoke('items:update', { ...patch, id }))
  },

  // Takes back a step that led to `after`: date and place are as `before` says again, but for what
  // was changed since.
  async takeBack(before: ItemChange, after: Item): Promise<Item> {
    // `after` has to be the item as the step left it. With the present row in its stead, later
    // changes would pass for part of the step.
    return itemOperations.updateItem(after.id, { ...before, left: placeAndDateOf(after) })
  },

  // All at once: a board of hundreds isn't drawn anew for each.
  async takeBackMany(steps: readonly { before: ItemChange; after: Item }[]): Promise<Item[]> {
    await flushBeforeItemChange()
    // One flush serves all the requests, which leave together. If one fails, the whole rejects and
    // none of the answers is merged.
    const answers = steps.map(({ before, after }) =>
      invoke('items:update', { ...before, id: after.id, left: placeAndDateOf(after) }),
    )
    return merged(await Promise.all(answers))
  },

  async updateItemsBulk(updates: ItemPayload<'items:update-many'>['updates']): Promise<Item[]> {
    return merged(await invoke('items:update-many', { updates }))
  },

  async completeItemsBulk(ids: readonly string[]): Promise<Item[]> {
    return merged(await invoke('items:complete-many', { ids: [...ids] }))
  },

  async moveItem(id: string, status: string): Promise<Item> {
    await flushBeforeItemChange()
    return stored(await invoke('items:move', { id, status }))
  },

  async reorderSidebarItems(input: ItemPayload<'items:reorder-sidebar'>): Promise<void> {
    await flushBeforeItemChange()
    merged(await invoke('items:reorder-sidebar', input))
  },

  async moveItemToFolder(input: ItemPayload<'items:move-to-folder'>): Promise<Item> {
    // First of all: the tree may show the new place before it is stored.
    const order = orderAround(useTreeStore.getState().tree, input.item_id)
    await flushBeforeItemChange()
    // Read after the flush, which may have replaced the row.
    const before = itemById(useItemsStore.getState().items, input.item_id)
    // The tree's order is preferred because it knows the neighbours; the row alone gives project
    // and folder. With neither, no way back is offered.
    const from = order ?? (before && placeOf(before))
    let item: Item
    try {
      item = await fileItem(input)
    } catch (error) {
      toast(localizeIpcError(error, t('item.moveFailed')), 'warn')
      throw error
    }
    // A move within the same folder changes only the order and gets no toast.
    if (from && isElsewhere(from, item)) offerMoveBack(item, from)
    return item
  },

  async deleteItem(id: string, target: DeleteConfirmTarget): Promise<void> {
    // Asked before the request: by the time it is answered, the user may have turned to another
    // tab.
    const wasInFront = workspacePorts.activeTabId() === id && !workspacePorts.isParked()
    const { undoId } = await invoke('items:delete', { id })
    useItemsStore.getState().removeLocal(id)
    if (undoId) offerRestore(id, undoId, target, wasInFront)
  },

  async completeItem(id: string): Promise<Item> {
    await flushBeforeItemChange()
    return stored(await invoke('items:complete', { id }))
  },

  async setItemOnBoard(
    id: string,
    onBoard: boolean,
    options: { clearSchedule?: boolean } = {},
  ): Promise<Item> {
    await flushBeforeItemChange()
    try {
      return stored(await invoke('items:set-board', { id, onBoard, ...options }))
    } catch (error) {
      toast(localizeIpcError(error, t('item.boardUpdateFailed')), 'error')
      throw error
    }
  },
}

/**
 * Picks the fields that place an item in time, on the board and in the sidebar. Title and text are
 * not among them.
 */
function placeAndDateOf(item: Item): ItemPayload<'items:update'>['left'] {
  const { due_date, due_end_date, scheduled_at, scheduled_end_at, all_day, recurrence } = item
  const { on_board, status, board_rank, project_id, sidebar_folder_id } = item
  const { sidebar_rank, sidebar_sort_order } = item
  return {
    ...{ due_date, due_end_date, scheduled_at, scheduled_end_at, all_day, recurrence },
    ...{ on_board, status, board_rank, project_id, sidebar_folder_id },
    ...{ sidebar_rank, sidebar_sort_order },
  }
}

const DELETE_UNDO_MS = 8_000

/**
 * Taken once when the module loads; a `push` put into the store later would not be used here.
 */
const toast = useToastStore.getState().push

/**
 * Adds the row if the list lacks it, which is how a restored item comes back.
 */
function stored(item: Item): Item {
  useItemsStore.getState().updateLocal(item)
  return item
}

/**
 * Replaces only rows that the list has; other items in the answer are not added.
 */
function merged(items: Item[]): Item[] {
  useItemsStore.getState().mergeItems(items)
  return items
}

// As far as the tree doesn't know it.
function placeOf({ id, project_id, sidebar_folder_id = null }: Item): SidebarOrder {
  return { project_id, folder_id: sidebar_folder_id, item_ids: [id] }
}

/**
 * A row may lack the folder field altogether. Counted as null, it equals the top level; otherwise
 * staying there would look like a move.
 */
function isElsewhere({ project_id, folder_id }: SidebarOrder, now: Item): boolean {
  return project_id !== now.project_id || folder_id !== (now.sidebar_folder_id ?? null)
}

function offerRestore(
  id: string,
  undoId: string,
  target: DeleteConfirmTarget,
  wasInFront: boolean,
): void {
  const kind = deleteTargetKind(target)
  const title = target.title.trim()
  const restore = async () => {
    // The page comes back to the front: what is typed meanwhile is for it.
    const page = wasInFront ? workspacePorts.awaitPage(id) : null
    // A failure becomes null, so the code runs on to the warning and still ends the wait for the
    // page.
    const item = await invoke('items:restore-deleted', { undoId }).catch(() => null)
    if (item) stored(item)
    else toast(t(`item.restoreFailed${kind}`), 'warn')
    // The row is in the store by now, so the page opens on an item that the list knows.
    if (item && wasInFront) useAppStore.getState().openItem(id)
    page?.end()
  }
  // A title left empty by trimming can't be quoted; a page then gets the text under
  // `item.deletedPageFallback`.
  toast(title ? t('item.deleted', { title }) : t(`item.deleted${kind}Fallback`), 'info', {
    durationMs: DELETE_UNDO_MS,
    actions: [undoBy(restore)],
  })
}
