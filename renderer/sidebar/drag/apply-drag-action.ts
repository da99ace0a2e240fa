import { warnOnFailure } from '../../projects'
import { revealItemFolderPath, revealWorkspacePath } from '../sidebar-store'
import type { SidebarDragAction } from '../sidebar-types'
import { treeHandlers } from '../tree-handlers'
import { entriesIn, type SidebarDragSnapshot } from './drop-rules'

// Carries out a drop and opens the place where it went. Rejects with the first failure, which
// the user has been told by then; nothing after it is done.
export async function applySidebarDragAction(
  action: SidebarDragAction,
  // As it was drawn under the pointer.
  snapshot: SidebarDragSnapshot,
  // The row that was dropped.
  dragged?: string,
): Promise<void> {
  switch (action.kind) {
    case 'noop':
      return
    case 'move-item':
      return action.itemId === undefined ? moveItemFolder(action) : moveEntry(action, snapshot)
    case 'reorder-item': {
      const { payload } = action
      if (payload) {
        const order = { ...payload, dragged }
        const write = () => reorder(() => treeHandlers.reorderSidebarItems(order))
        return treeHandlers.placeSidebarItems(payload, write)
      }
      const { projectId: project_id, folder_ids } = action
      return reorder(() => treeHandlers.reorderItemFolders({ project_id, folder_ids, dragged }))
    }
    case 'reorder-workspace':
      return reorder(() => treeHandlers.reorderFolders({ folder_ids: action.folder_ids, dragged }))
    case 'reorder-projects':
      return reorder(() => treeHandlers.reorderProjects({ updates: action.updates, dragged }))
    case 'move-project':
      await treeHandlers.moveProject(action.projectId, action.folderId)
      if (action.folderId) revealWorkspacePath(action.folderId)
      return
    case 'move-workspace':
      await treeHandlers.moveFolder(action.folderId, action.parentId, action.index)
      if (action.parentId) revealWorkspacePath(action.parentId)
      return
    default:
      action satisfies never
  }
}

type MoveAction = Extract<SidebarDragAction, { kind: 'move-item' }>

// One request takes it into the folder and to its place among the others.
async function moveEntry(
  action: Extract<MoveAction, { itemId: string }>,
  snapshot: SidebarDragSnapshot,
): Promise<void> {
  const { itemId: item_id, projectId: project_id, folderId: folder_id, destIndex } = action
  const item_ids = entriesIn(snapshot, project_id, folder_id).map(({ id }) => id)
  item_ids.splice(destIndex, 0, item_id)
  await treeHandlers.placeSidebarItems({ project_id, folder_id, item_ids }, async () => {
    await treeHandlers.moveItemToFolder({
      item_id,
      folder_id,
      item_ids,
      ...(action.crossProject && { project_id }),
    })
    revealItemFolderPath(project_id, folder_id)
  })
}

async function moveItemFolder(action: Exclude<MoveAction, { itemId: string }>): Promise<void> {
  const { projectId, sourceProjectId, folderId, parentId, index } = action
  await treeHandlers.moveItemFolder({
    project_id: sourceProjectId ?? projectId,
    ...(sourceProjectId && { target_project_id: projectId }),
    id: folderId,
    parent_id: parentId,
    index,
  })
  // The folder itself is opened where nothing around it shows that it has come.
  const isOpened = sourceProjectId !== undefined || parentId === null
  revealItemFolderPath(projectId, isOpened ? folderId : parentId)
}

// Moves tell of their failures themselves.
function reorder(write: () => Promise<void>): Promise<void> {
  return warnOnFailure('item.moveFailed', write)
}
