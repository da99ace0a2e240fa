import type { PayloadOf } from '../../../shared/channels/channel'
import type { itemChannels } from '../../../shared/channels/items'
import type { Item } from '../../../shared/records'
import { findProject, orderWithReturned, type SidebarOrder, useTreeStore } from '../../projects'
import { refreshSoon, workspacePorts } from '../../shell'
import { invoke, translateCached as t, undoBy, useToastStore } from '../../ui'
import { useItemsStore } from '../store/items-store'

// Moves within the tree, and the way back.

export async function fileItem(
  input: PayloadOf<(typeof itemChannels)['items:move-to-folder']>,
): Promise<Item> {
  const item = await invoke('items:move-to-folder', input)
  useItemsStore.getState().updateLocal(item)
  workspacePorts.moveTabToProject(item.id, item.project_id)
  return item
}

// `from` is the list that the item was taken out of, as it was before.
export function offerMoveBack(item: Item, from: SidebarOrder): void {
  const moveBack = () =>
    putBack(item, from).catch(() => {
      toast(t('item.undoMoveFailed'), 'warn')
    })
  const message = [t('item.moved'), item.title.trim(), placeName(item)].filter(Boolean).join(' · ')
  toast(message, 'info', { actions: [undoBy(moveBack)] })
}

const toast = useToastStore.getState().push

// To its old place among those that stand there now.
async function putBack(moved: Item, from: SidebarOrder): Promise<void> {
  const item_id = moved.id
  const left = { project_id: moved.project_id, folder_id: moved.sidebar_folder_id ?? null }
  const order = orderWithReturned(useTreeStore.getState().tree, from, item_id)
  const { project_id, folder_id, item_ids } = order
  // The next one that is put back goes by it, maybe before the tree is read again.
  useTreeStore.getState().placeItems(order)
  try {
    await fileItem({ item_id, folder_id, project_id, item_ids, left })
  } finally {
    // It may not have come there: somebody else has moved it since, or it can't be stored.
    refreshSoon()
  }
}

function placeName({ project_id, sidebar_folder_id }: Item): string {
  const folders = useTreeStore.getState().tree?.itemFoldersByProject?.[project_id] ?? []
  const names = [
    findProject(project_id)?.name,
    folders.find(({ id }) => id === sidebar_folder_id)?.name,
  ]
  return names.filter(Boolean).join(' / ')
}
