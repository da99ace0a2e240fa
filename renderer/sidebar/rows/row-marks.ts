import { ATTR_DRAG_ROW_OWNER, ATTR_DROP_BLOCK, ATTR_DROP_ROW, ATTR_DROP_ZONE } from '../../dnd'
import { itemFolderUiKey } from '../sidebar-ids'

// By these attributes others find the rows in the page: the drag engine its sources and
// places, files dragged in from outside their folder, and the sidebar what it scrolls to.

export const SIDEBAR_PROJECT_ROW_ATTR = 'data-sidebar-project-id'
export const SIDEBAR_ITEM_FOLDER_ROW_ATTR = 'data-sidebar-item-folder-key'
export const SIDEBAR_DIAGRAM_ROW_ATTR = 'data-sidebar-diagram-id'
export const SIDEBAR_ROW_MARKER_ATTR = 'data-sidebar-row-marker'

export function sidebarRevealRowSelector(place: {
  projectId: string
  folderId: string | null
}): string {
  const { projectId, folderId } = place
  return folderId === null
    ? `[${SIDEBAR_PROJECT_ROW_ATTR}="${CSS.escape(projectId)}"]`
    : `[${SIDEBAR_ITEM_FOLDER_ROW_ATTR}="${CSS.escape(itemFolderUiKey(projectId, folderId))}"]`
}

// The visible row of a source, without what is unfolded below it.
export const DRAG_ROW_OWNER = { [ATTR_DRAG_ROW_OWNER]: '' }

export function rowZoneMarks(zoneId: string) {
  return { [ATTR_DROP_ZONE]: zoneId, [ATTR_DROP_ROW]: '' }
}

// A row with all that is unfolded below it.
export function dropBlockMarks(rowZoneId: string) {
  return { [ATTR_DROP_BLOCK]: rowZoneId }
}

export function osDropMarks(projectId: string, label: string, folderId?: string) {
  return {
    'data-os-drop-project': projectId,
    'data-os-drop-label': label,
    ...(folderId !== undefined && { 'data-os-drop-folder': folderId }),
  }
}
