import { itemFolderUiKey } from './sidebar-ids'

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

export type SidebarDragKind =
  'note' | 'diagram-root' | 'item-folder' | 'workspace-folder' | 'project'

// `index` is the row's place in its list.
export function dragSourceMarks(kind: SidebarDragKind, id: string, index: number) {
  return { 'data-drag-kind': kind, 'data-drag-id': id, 'data-drop-index': String(index) }
}

// The visible row of a source, without what is unfolded below it.
export const DRAG_ROW_OWNER = { 'data-drag-row-owner': '' }

export function rowZoneMarks(zoneId: string) {
  return { 'data-drop-zone': zoneId, 'data-drop-row': '' }
}

// A row with all that is unfolded below it.
export function dropBlockMarks(rowZoneId: string) {
  return { 'data-drop-block': rowZoneId }
}

export function osDropMarks(projectId: string, label: string, folderId?: string) {
  return {
    'data-os-drop-project': projectId,
    'data-os-drop-label': label,
    ...(folderId !== undefined && { 'data-os-drop-folder': folderId }),
  }
}
