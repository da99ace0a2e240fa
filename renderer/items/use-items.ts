import type { AppChannels } from '../../shared/channels'
import type { PayloadOf } from '../../shared/channels/channel'
import type { Item } from '../../shared/records'
import { useAppStore, workspacePorts } from '../shell'
import { invoke, localizeIpcError, translateCached as t, useToastStore } from '../ui'
import { invalidateItemBodyCache } from './store/item-body-cache'
import { itemById } from './store/item-list'
import { beginItemsFetch } from './store/items-refresh'
import { useItemsStore } from './store/items-store'
import { type DeleteConfirmTarget, deleteTargetKind } from './trash'

type ItemPayload<Name extends `items:${string}` & keyof AppChannels> = PayloadOf<AppChannels[Name]>

// The store changes only by the backend's answers: a failed request leaves nothing to
// put back. What the open side panel holds is written first where a later write could
// otherwise arrive before it.
export const itemOperations = {
  async fetchItems(): Promise<void> {
    const fetch = beginItemsFetch()
    const { setItems, setLoading, setLoadFailed } = useItemsStore.getState()
    setLoading(true)
    invalidateItemBodyCache()
    try {
      const projectId = useAppStore.getState().currentProjectId
      const items = await invoke('items:list', projectId ? { projectId } : undefined)
      if (fetch.isNewest()) setItems(items)
    } catch (error) {
      if (fetch.isNewest()) setLoadFailed(true)
      throw error
    } finally {
      if (fetch.isNewest()) setLoading(false)
    }
  },

  async createItem(input: ItemPayload<'items:create'>): Promise<Item> {
    return stored(await invoke('items:create', input))
  },

  async updateItem(id: string, patch: Omit<ItemPayload<'items:update'>, 'id'>): Promise<Item> {
    await flushOpenPanel()
    return stored(await invoke('items:update', { ...patch, id }))
  },

  async updateItemsBulk(updates: ItemPayload<'items:update-many'>['updates']): Promise<Item[]> {
    return merged(await invoke('items:update-many', { updates }))
  },

  async completeItemsBulk(ids: readonly string[]): Promise<Item[]> {
    return merged(await invoke('items:complete-many', { ids: [...ids] }))
  },

  flushOpenPanel,

  async moveItem(id: string, status: string): Promise<Item> {
    await flushOpenPanel()
    return stored(await invoke('items:move', { id, status }))
  },

  async reorderBoardItems(input: ItemPayload<'items:reorder'>): Promise<void> {
    await flushOpenPanel()
    merged(await invoke('items:reorder', input))
  },

  async reorderSidebarItems(input: ItemPayload<'items:reorder-sidebar'>): Promise<void> {
    await flushOpenPanel()
    merged(await invoke('items:reorder-sidebar', input))
  },

  async moveItemToFolder(input: ItemPayload<'items:move-to-folder'>): Promise<Item> {
    await flushOpenPanel()
    const before = itemById(useItemsStore.getState().items, input.item_id)
    let item: Item
    try {
      item = filed(await invoke('items:move-to-folder', input))
    } catch (error) {
      toast(localizeIpcError(error, t('item.moveFailed')), 'warn')
      throw error
    }
    if (before && isElsewhere(before, item)) offerMoveBack(before)
    return item
  },

  async deleteItem(id: string, target: DeleteConfirmTarget): Promise<void> {
    const wasInFront = workspacePorts.activeTabId() === id
    const { undoId } = await invoke('items:delete', { id })
    useItemsStore.getState().removeLocal(id)
    if (undoId) offerRestore(undoId, target, wasInFront)
  },

  async completeItem(id: string): Promise<Item> {
    await flushOpenPanel()
    return stored(await invoke('items:complete', { id }))
  },

  async setItemOnBoard(
    id: string,
    onBoard: boolean,
    options: { clearSchedule?: boolean } = {},
  ): Promise<Item> {
    await flushOpenPanel()
    try {
      return stored(await invoke('items:set-board', { id, onBoard, ...options }))
    } catch (error) {
      toast(localizeIpcError(error, t('item.boardUpdateFailed')), 'error')
      throw error
    }
  },
}

// The operations never change, so that effects can depend on them.
export function useItems() {
  return itemOperations
}

const DELETE_UNDO_MS = 8_000

const toast = useToastStore.getState().push

async function flushOpenPanel(): Promise<void> {
  await workspacePorts.flushItemPanelSave()
}

function stored(item: Item): Item {
  useItemsStore.getState().updateLocal(item)
  return item
}

function merged(items: Item[]): Item[] {
  useItemsStore.getState().mergeItems(items)
  return items
}

function filed(item: Item): Item {
  workspacePorts.moveTabToProject(item.id, item.project_id)
  return stored(item)
}

type Place = Pick<Item, 'project_id' | 'sidebar_folder_id'>

function isElsewhere(before: Place, after: Place): boolean {
  const isOtherFolder = (before.sidebar_folder_id ?? null) !== (after.sidebar_folder_id ?? null)
  return isOtherFolder || before.project_id !== after.project_id
}

// To its old place among the others.
function offerMoveBack({ id, project_id, sidebar_folder_id = null, sidebar_rank }: Item): void {
  const moveBack = async () => {
    try {
      filed(await invoke('items:update', { id, project_id, sidebar_folder_id, sidebar_rank }))
    } catch {
      toast(t('item.undoMoveFailed'), 'warn')
    }
  }
  toast(t('item.moved'), 'info', { actions: [{ label: t('item.undo'), onClick: moveBack }] })
}

function offerRestore(undoId: string, target: DeleteConfirmTarget, wasInFront: boolean): void {
  const kind = deleteTargetKind(target)
  const title = target.title.trim()
  const restore = async () => {
    const item = await invoke('items:restore-deleted', { undoId }).catch(() => null)
    if (!item) toast(t(`item.restoreFailed${kind}`), 'warn')
    else if (wasInFront) useAppStore.getState().openItem(stored(item).id)
    else stored(item)
  }
  toast(title ? t('item.deleted', { title }) : t(`item.deleted${kind}Fallback`), 'info', {
    durationMs: DELETE_UNDO_MS,
    actions: [{ label: t('item.undo'), onClick: restore }],
  })
}
