import { buildZoneId } from '../dnd'

// The places of the tree that take a drop, by the names that the drag engine reads.

// Rows

export function folderRowTargetDroppableId(folderId: string): string {
  return buildZoneId({ kind: 'workspace-folder-row', folderId })
}

export function itemFolderRowTargetDroppableId(projectId: string, folderId: string): string {
  return buildZoneId({ kind: 'item-folder-row', projectId, folderId })
}

export function projectRowDroppableId(projectId: string): string {
  return buildZoneId({ kind: 'project-row', projectId })
}

// Lists. Null is the top level.

// The pages and diagrams of a folder, or those at the project's root.
export function entryListDroppableId(projectId: string, folderId: string | null): string {
  return buildZoneId({ kind: 'entry-list', projectId, folderId })
}

export function projectListDroppableId(folderId: string | null): string {
  return buildZoneId({ kind: 'project-list', folderId })
}

export function workspaceFolderSiblingDroppableId(parentId: string | null): string {
  return buildZoneId({ kind: 'workspace-folder-children', parentId })
}

export function itemFolderDroppableId(projectId: string, parentId: string | null): string {
  return buildZoneId({ kind: 'item-folder-children', projectId, parentId })
}

// The name under which an unfolded folder of a project is remembered.
export function itemFolderUiKey(projectId: string, folderId: string): string {
  return `${projectId}:${folderId}`
}
