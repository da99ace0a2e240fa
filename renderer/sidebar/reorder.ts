import { reorderList } from '../../shared/board-reorder'
import type { PayloadOf } from '../../shared/channels/channel'
import type { AppChannels } from '../../shared/channels/index'
import { parseFolderDroppableId } from './sidebar-ids'

// What a row moved within its own list asks for: the whole list in its new order. Null when
// nothing moves. `destIndex` is the place in the list without the row.

export { reorderList }

export function buildFolderReorderUpdates(
  folderIds: readonly string[],
  sourceIndex: number,
  destIndex: number,
): { folder_ids: string[] } | null {
  if (folderIds.length === 0 || sourceIndex === destIndex) return null
  return { folder_ids: reorderList(folderIds, sourceIndex, destIndex) }
}

export const buildItemFolderReorderUpdates = buildFolderReorderUpdates

export function buildProjectReorderUpdates(move: {
  draggableId: string
  sourceDroppableId: string
  sourceIndex: number
  destDroppableId: string
  destIndex: number
  grouped: ReadonlyMap<string | null, readonly { id: string }[]>
}): PayloadOf<AppChannels['projects:reorder']>['updates'] | null {
  const { sourceDroppableId, sourceIndex, destDroppableId, destIndex, grouped } = move
  if (sourceDroppableId === destDroppableId && sourceIndex === destIndex) return null
  const folder_id = parseFolderDroppableId(sourceDroppableId)
  const ids = (grouped.get(folder_id) ?? []).map(({ id }) => id)
  return [{ folder_id, project_ids: reorderList(ids, sourceIndex, destIndex) }]
}

export function buildSidebarEntryReorderUpdates(move: {
  projectId: string
  folderId: string | null
  // In the order of the tree.
  entries: readonly { id: string }[]
  sourceIndex: number
  destIndex: number
}): PayloadOf<AppChannels['items:reorder-sidebar']> | null {
  const { projectId, folderId, entries, sourceIndex, destIndex } = move
  if (sourceIndex === destIndex) return null
  const ids = entries.map(({ id }) => id)
  return {
    project_id: projectId,
    folder_id: folderId,
    item_ids: reorderList(ids, sourceIndex, destIndex),
  }
}
