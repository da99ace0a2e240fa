/*
 * Carries out the command chosen in the context menu of a sidebar row. `runContextAction` takes
 * the saved menu state and an action id, and hands the work to the tree's handlers, the workspace,
 * the items or the sidebar's store. Moves and deletions branch once more by the kind of row, and
 * dialogs are opened by writing their request to the store. A pair of action and target that
 * doesn't fit does nothing in the branches that check the kind. `isActionOffered` is the filter
 * that decides beforehand which commands the window can have at all.
 */
import { boardLocation, duplicateItem, itemById, useItemsStore } from '../../items'
import type { SidebarEntry } from '../../projects'
import { areaOf, hasSettingsTab } from '../../shell'
import { invoke, translateCached as t } from '../../ui'
import {
  lockPage,
  openEntry,
  openItemInBackgroundTab,
  openUnknownEntry,
  useItemLockStore,
} from '../../workspace'
import {
  revealItemFolderPath,
  startCreateItemFolder,
  startRename,
  toggleProjectItemFolder,
  useSidebarStore,
} from '../sidebar-store'
import type { SidebarContextMenuState, SidebarRenameTarget } from '../sidebar-types'
import { treeHandlers } from '../tree-handlers'
import {
  resolveSidebarFolderCreateAction,
  resolveSidebarFolderMoveAction,
  type SidebarContextActionId,
} from './context-menu-items'

// What the rows of the context menu do. An action works with the menu as it was: meanwhile
// the user may open another one.

interface ActionSurroundings {
  // Among the active projects.
  findEntry(id: string): SidebarEntry | undefined
  // The folder of projects that a project lies in.
  folderIdOfProject(projectId: string): string | null
}

// Which commands this window has. The others have no row.
export function isActionOffered(id: SidebarContextActionId): boolean {
  // Only commands that depend on a part of the window are listed; a new id is offered unless it
  // gets a case here.
  switch (id) {
    case 'move-to-board':
      return areaOf('board') !== undefined
    // A lock takes a password, which is chosen there.
    case 'lock-item':
      return hasSettingsTab('protection')
    default:
      return true
  }
}

/**
 * Its promise settles with the handler it returns or awaits, so a caller can keep the menu open
 * until then. `parentId` matters to `move-folder` alone, where undefined stands for the project's
 * root.
 */
export async function runContextAction(
  menu: SidebarContextMenuState,
  actionId: SidebarContextActionId,
  parentId: string | undefined,
  { findEntry, folderIdOfProject }: ActionSurroundings,
): Promise<void> {
  const { target, entityId } = menu
  switch (actionId) {
    case 'rename':
      return startRename(renameTargetOf(menu))

    case 'create-item-folder':
    case 'create-subfolder': {
      const create = resolveSidebarFolderCreateAction(actionId, target, entityId)
      // Null when the target doesn't fit the action, and then nothing is created.
      if (create) startCreateItemFolder(create.projectId, create.parentId)
      return
    }
    case 'move-folder': {
      const move = resolveSidebarFolderMoveAction(actionId, target, entityId, parentId)
      // Null also covers a destination that is refused, such as the folder's own subfolder.
      if (move) await moveItemFolderInside(move.projectId, move.folderId, move.parentId)
      return
    }
    case 'move-folder-dialog':
      // Narrows the type too: `projectId` is read from the target right after.
      if (target.kind !== 'project-item-folder') return
      useSidebarStore.setState({
        folderMoveDialog: { projectId: target.projectId, folderId: entityId },
      })
      return
    case 'expand-branch':
    case 'collapse-branch':
      // Both ids run the same toggle. Which of them the menu shows follows from the target's
      // `expanded`.
      if (target.kind === 'project-item-folder') {
        toggleProjectItemFolder(target.projectId, entityId, true)
      }
      return

    case 'move-dialog':
      return openMoveDialog(menu, folderIdOfProject)
    case 'delete':
      return requestDelete(menu)
    case 'edit':
      return treeHandlers.editProject(entityId)
    case 'archive':
      return treeHandlers.archiveProject(entityId)
    case 'unarchive':
      return treeHandlers.unarchiveProject(entityId)

    case 'open': {
      const entry = findEntry(entityId)
      // An entry that isn't found is opened by its id and type, which the target of a note still
      // knows. For other kinds there is nothing to open.
      if (entry) openEntry(entry, entry.project_id)
      else if (target.kind === 'note') openUnknownEntry(target.entryType, entityId)
      return
    }
    case 'open-background':
      if (target.kind === 'note') await openItemInBackgroundTab(entityId, target.entryType)
      return
    case 'duplicate':
      await duplicateItem(entityId)
      return
    case 'move-to-board': {
      const { items } = useItemsStore.getState()
      // The store may not hold the item, as the tree also lists pages of projects whose items
      // aren't loaded. It is then fetched by its id.
      const item = itemById(items, entityId) ?? (await invoke('items:get', { id: entityId }))
      if (item) await boardLocation.moveToBoard(item)
      return
    }
    case 'lock-item':
      return lockPage(entityId, 'sidebar.lockFailed')
    case 'unlock-item': {
      // The title is only for the request to show; the unlock itself goes by the id, so a fallback
      // will do.
      const title = findEntry(entityId)?.title ?? t('sidebar.pageFallback')
      useItemLockStore.getState().requestUnlock({ id: entityId, title, mode: 'permanent' })
      return
    }
    default:
      // Fails the type check when an action id has no case above. It does nothing at run time.
      actionId satisfies never
  }
}

// Opens where the folder goes, then moves it. Its failure has been told when this rejects.
export async function moveItemFolderInside(
  projectId: string,
  folderId: string,
  parentId: string | null,
): Promise<void> {
  // A null parent is the project's root. The path is revealed before the move is awaited, so it is
  // also revealed when the move fails.
  revealItemFolderPath(projectId, parentId)
  await treeHandlers.moveItemFolder({ project_id: projectId, id: folderId, parent_id: parentId })
}

/**
 * A folder inside a project is renamed with its project's id; the other kinds need only their own.
 */
function renameTargetOf({ target, entityId: id }: SidebarContextMenuState): SidebarRenameTarget {
  return target.kind === 'project-item-folder'
    ? { kind: target.kind, id, projectId: target.projectId }
    : { kind: target.kind, id }
}

/**
 * Returns what the handler returns, so that a pending request holds up `runContextAction` as well.
 */
function requestDelete({ target, entityId }: SidebarContextMenuState): void | Promise<void> {
  switch (target.kind) {
    case 'folder':
      return treeHandlers.requestFolderDelete(entityId)
    case 'project-item-folder':
      return treeHandlers.requestItemFolderDelete(target.projectId, entityId)
    case 'note':
      return treeHandlers.requestItemDelete(entityId)
    case 'project':
      return treeHandlers.requestProjectDelete(entityId)
    default:
      return target satisfies never
  }
}

/**
 * Writes the request that the move dialog reads. A folder of projects has no branch, and a note
 * without a known project opens nothing, since the request must name the project it leaves.
 */
function openMoveDialog(
  { target, entityId, projectId }: SidebarContextMenuState,
  folderIdOfProject: ActionSurroundings['folderIdOfProject'],
): void {
  if (target.kind === 'project') {
    // `currentFolderId` is null for a project outside any folder.
    useSidebarStore.setState({
      moveDialog: {
        kind: 'project',
        projectId: entityId,
        currentFolderId: folderIdOfProject(entityId),
      },
    })
  } else if (target.kind === 'note' && projectId) {
    useSidebarStore.setState({
      moveDialog: {
        kind: 'item',
        itemId: entityId,
        entryType: target.entryType,
        projectId,
        currentFolderId: target.currentItemFolderId,
      },
    })
  } else if (target.kind === 'project-item-folder') {
    // For a folder inside a project the id comes from the row, the project from the target.
    useSidebarStore.setState({
      moveDialog: { kind: target.kind, folderId: entityId, projectId: target.projectId },
    })
  }
}
