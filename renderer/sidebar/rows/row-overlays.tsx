/*
 * Draws the row menu and the two move dialogs, each from its own field of the sidebar store: a
 * field that is null draws nothing. The menu's choices go to `runContextAction` together with
 * lookups into the tree, and a failure ends as a toast unless the action reports it itself. The
 * store thus carries control from a row to its overlay, and closing means setting the field back
 * to null.
 */
import { FolderMoveDialog } from '../../items'
import { findTreeRow, useTreeStore } from '../../projects'
import { useT } from '../../ui'
import { useEditorStore } from '../../workspace'
import { isActionOffered, moveItemFolderInside, runContextAction } from '../menu/context-actions'
import type { SidebarContextActionId } from '../menu/context-menu-items'
import { SidebarContextMenu } from '../menu/sidebar-context-menu'
import { SidebarMoveDialog } from '../menu/sidebar-move-dialog'
import { useSidebarStore } from '../sidebar-store'
import type { SidebarTree } from '../tree/sidebar-tree'
import { tellFailure } from './row-commands'

// What opens from the rows: their menu, and the dialogs that it leads to.
export function RowOverlays({ tree }: { tree: SidebarTree }) {
  // Selects a boolean, so a change within the open dialog's data doesn't render this component
  // again.
  const isMoving = useSidebarStore(state => state.moveDialog !== null)
  return (
    <>
      <RowMenu tree={tree} />
      <MoveItemFolder tree={tree} />
      {isMoving && <SidebarMoveDialog />}
    </>
  )
}

function RowMenu({ tree }: { tree: SidebarTree }) {
  const menu = useSidebarStore(state => state.contextMenu)
  // Stands before the early return because hooks must run at each render, hence the `?.` for a
  // menu that isn't there.
  const hasTab = useEditorStore(({ tabs }) => tabs.some(tab => tab.itemId === menu?.entityId))
  if (!menu) return null

  // Functions and not values: the lookups run when the action asks, and `findEntry` then takes the
  // tree store's current state to learn the entry's project. The project lookup covers archived
  // projects too and gives null both for a project without a folder and for an unknown id.
  const surroundings = {
    findEntry: (id: string) => {
      const place = findTreeRow(useTreeStore.getState().tree, id)
      return tree.projectAllEntries(place?.projectId ?? '').find(each => each.id === id)
    },
    folderIdOfProject: (id: string) =>
      [...tree.activeProjects, ...tree.archivedProjects].find(each => each.id === id)?.folder_id ??
      null,
  }
  // The catch handles the rejection, so the promise handed to the menu resolves after a failed
  // action as well.
  const act = (id: SidebarContextActionId, parentId?: string) =>
    runContextAction(menu, id, parentId, surroundings).catch(error => {
      // Whoever moves a folder tells itself why it stays.
      if (id !== 'move-folder') tellFailure(error)
    })

  return (
    <SidebarContextMenu
      anchor={menu.anchor}
      target={menu.target}
      currentFolderId={menu.folderId}
      activeProjectCount={tree.activeProjects.length}
      spaceProjectCount={[...tree.grouped.values()].flat().length}
      entryHasTab={hasTab}
      isOffered={isActionOffered}
      // Another menu may have opened while this one's action was still running.
      onClose={() =>
        useSidebarStore.setState(state => (state.contextMenu === menu ? { contextMenu: null } : {}))
      }
      onAction={act}
    />
  )
}

function MoveItemFolder({ tree }: { tree: SidebarTree }) {
  const t = useT()
  const request = useSidebarStore(state => state.folderMoveDialog)
  // The request is both switch and data. Clearing it unmounts the dialog, so the next opening
  // starts with fresh dialog state.
  if (!request) return null
  const { projectId, folderId } = request
  return (
    <FolderMoveDialog
      open
      movingFolderId={folderId}
      folders={tree.itemFoldersByProject[projectId] ?? []}
      rootLabel={t('sidebar.projectRoot')}
      title={t('sidebar.moveNoteFolder')}
      onClose={() => useSidebarStore.setState({ folderMoveDialog: null })}
      onConfirm={parentId => {
        // The failure has been told.
        moveItemFolderInside(projectId, folderId, parentId).catch(() => {})
      }}
    />
  )
}
