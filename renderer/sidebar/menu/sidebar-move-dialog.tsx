/*
 * Shows the dialog for moving a project, a folder inside a project or a single item, and sends the
 * move. The request in the sidebar's store says what is moved and from where; clearing it closes
 * the dialog. From its kind follow the list of destinations, the texts and the handler that is
 * called. On confirmation the path to the destination is revealed first and the move sent right
 * after, without waiting for its result.
 */
import { useMemo } from 'react'
import type { MessageKey } from '../../../shared/messages'
import {
  buildItemFolderMoveTargetOptions,
  buildItemMoveTargetOptions,
  buildProjectMoveTargetOptions,
  MoveTargetDialog,
  type MoveTargetOption,
  resolveItemMovePayload,
  usePlaces,
} from '../../items'
import { useT } from '../../ui'
import { revealItemFolderPath, revealWorkspacePath, useSidebarStore } from '../sidebar-store'
import type { SidebarMoveDialogRequest } from '../sidebar-types'
import { treeHandlers } from '../tree-handlers'

// Moves the row for which the tree's menu asked.
export function SidebarMoveDialog() {
  const request = useSidebarStore(state => state.moveDialog)
  // Without a request nothing is mounted, so the places aren't read while the dialog is closed.
  return request && <RequestDialog request={request} />
}

function RequestDialog({ request }: { request: SidebarMoveDialogRequest }) {
  const t = useT()
  const options = useMoveTargets(request)
  const [title, currentTip] = textKeys(request)

  function move(option: MoveTargetOption) {
    // Each tells the user when it fails.
    if (request.kind === 'project') {
      // Null is the level outside all folders, where there is no path to reveal.
      if (option.folderId) revealWorkspacePath(option.folderId)
      treeHandlers.moveProject(request.projectId, option.folderId).catch(() => {})
      return
    }
    if (request.kind === 'project-item-folder') {
      // An option without a project means the folder's own. From project `a`, an option with only
      // a folder gives `a` as both source and target; one that names `b` sends `a` as the source
      // and `b` as the target.
      const { projectId = request.projectId, folderId: parent_id } = option
      revealItemFolderPath(projectId, parent_id)
      treeHandlers
        .moveItemFolder({
          project_id: request.projectId,
          target_project_id: projectId,
          id: request.folderId,
          parent_id,
        })
        .catch(() => {})
      return
    }
    // The payload's `projectId` can be undefined. The path is then revealed in the current
    // project, and the field is left out of the call altogether rather than sent as undefined.
    const { itemId, folderId, projectId } = resolveItemMovePayload(
      request.itemId,
      request.projectId,
      option,
    )
    revealItemFolderPath(projectId ?? request.projectId, folderId)
    treeHandlers
      .moveItemToFolder({
        item_id: itemId,
        folder_id: folderId,
        ...(projectId !== undefined && { project_id: projectId }),
      })
      .catch(() => {})
  }

  return (
    <MoveTargetDialog
      open
      title={t(title)}
      currentTip={currentTip && t(currentTip)}
      options={options}
      onClose={() => useSidebarStore.setState({ moveDialog: null })}
      onConfirm={move}
    />
  )
}

function useMoveTargets(request: SidebarMoveDialogRequest): MoveTargetOption[] {
  const places = usePlaces()
  // The list is rebuilt when the request or the places change, not with every render of the
  // dialog.
  return useMemo(() => {
    if (request.kind === 'project') {
      const { currentFolderId } = request
      return buildProjectMoveTargetOptions({ ...places, currentFolderId })
    }
    // Both kinds need the project they start from. An item also names its current folder, which
    // the request of a folder doesn't carry.
    const from = { ...places, currentProjectId: request.projectId }
    return request.kind === 'project-item-folder'
      ? buildItemFolderMoveTargetOptions(from)
      : buildItemMoveTargetOptions({ ...from, currentFolderId: request.currentFolderId })
  }, [request, places])
}

/**
 * The second key is optional: a folder has no tip for its current place, and the dialog then gets
 * undefined.
 */
function textKeys(request: SidebarMoveDialogRequest): [title: MessageKey, currentTip?: MessageKey] {
  if (request.kind === 'project-item-folder') return ['sidebar.moveNoteFolder']
  if (request.kind === 'project') return ['moveDialog.projectTitle', 'moveDialog.currentProject']
  return request.entryType === 'diagram'
    ? ['moveDialog.diagramTitle', 'moveDialog.currentDiagram']
    : ['moveDialog.itemTitle', 'moveDialog.currentItem']
}
