/*
 * Opens folded sidebar rows during a drag. The feedback for the current drop yields a target, the
 * scheduler waits for the delay on it, and then the row is revealed through the sidebar store. The
 * shared scheduler holds one timer, so just one row can be waiting.
 */
import { type DropZoneId, parseZoneId } from '../../dnd'
import { itemFolderUiKey } from '../sidebar-ids'
import { revealItemFolderPath, revealWorkspacePath, useSidebarStore } from '../sidebar-store'
import type { SidebarDropFeedback } from '../sidebar-types'

// Folded rows of the tree open when the pointer rests on them, once for each stay.

export interface AutoExpandScheduler {
  // Null: the pointer rests on none.
  aimAt(rowZoneId: DropZoneId | null): void
}

export function createAutoExpandScheduler(options: {
  delayMs: number
  onExpand(rowZoneId: DropZoneId): void
}): AutoExpandScheduler {
  let aimedAt: DropZoneId | null = null
  let timer: ReturnType<typeof setTimeout> | undefined
  return {
    aimAt(rowZoneId) {
      // Repeated calls for the same row neither restart the timer nor, once it has fired, open the
      // row again. Aiming elsewhere or at null ends the stay.
      if (rowZoneId === aimedAt) return
      aimedAt = rowZoneId
      clearTimeout(timer)
      if (rowZoneId) timer = setTimeout(() => options.onExpand(rowZoneId), options.delayMs)
    },
  }
}

export const autoExpand = createAutoExpandScheduler({ delayMs: 400, onExpand: expandRow })

// The folded row that would take the drop.
export function resolveAutoExpandTarget(feedback: SidebarDropFeedback): DropZoneId | null {
  // Only a row that is filled as a whole counts; a line between rows opens nothing.
  return feedback.kind === 'fill' && isFolded(feedback.zoneId) ? feedback.zoneId : null
}

function isFolded(zoneId: DropZoneId): boolean {
  // The store lists open projects and item folders but collapsed workspace folders. A row in no
  // list is thus folded in the first two cases and open in the third.
  const { ui } = useSidebarStore.getState()
  const zone = parseZoneId(zoneId)
  switch (zone?.kind) {
    case 'project-row':
      return !ui.expandedProjects.includes(zone.projectId)
    case 'workspace-folder-row':
      return ui.collapsedFolders.includes(zone.folderId)
    case 'item-folder-row': {
      const key = itemFolderUiKey(zone.projectId, zone.folderId)
      return !ui.expandedProjectItemFolders.includes(key)
    }
    default:
      return false
  }
}

function expandRow(zoneId: DropZoneId): void {
  const zone = parseZoneId(zoneId)
  // Null stands for no folder: the project itself is opened.
  if (zone?.kind === 'project-row') revealItemFolderPath(zone.projectId, null)
  if (zone?.kind === 'item-folder-row') revealItemFolderPath(zone.projectId, zone.folderId)
  if (zone?.kind === 'workspace-folder-row') revealWorkspacePath(zone.folderId)
}
