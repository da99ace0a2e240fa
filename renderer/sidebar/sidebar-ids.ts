// How rows that are dragged, and places that take them, are named in the tree. The drag
// engine writes the same strings into the page.

export const UNCATEGORIZED_DROP = 'folder:__none__'
export const ITEM_FOLDER_ROOT_KEY = '__root__'

const PROJECT_LIST = 'folder:'
const FOLDER_ROW = 'folder-row:'
const ITEM_FOLDER_ROW = 'item-folder-row:'
const FOLDER_TARGET = 'folder-target:'
const ITEM_FOLDER_TARGET = 'item-folder-target:'
const FOLDER_SIBLINGS = 'workspace-folder-siblings:'
const ITEM_FOLDERS = 'item-folders:'
const TOP_LEVEL = 'root'

// Dragged rows

export function folderDraggableId(folderId: string): string {
  return FOLDER_ROW + folderId
}

export function parseFolderDraggableId(id: string): string | null {
  return afterPrefix(id, FOLDER_ROW)
}

export function itemFolderDraggableId(folderId: string): string {
  return ITEM_FOLDER_ROW + folderId
}

export function parseItemFolderDraggableId(id: string): string | null {
  return afterPrefix(id, ITEM_FOLDER_ROW)
}

// Rows that take a drop

export function folderRowTargetDroppableId(folderId: string): string {
  return FOLDER_TARGET + folderId
}

export function parseFolderRowTargetDroppableId(id: string): string | null {
  return afterPrefix(id, FOLDER_TARGET)
}

export function itemFolderRowTargetDroppableId(projectId: string, folderId: string): string {
  return `${ITEM_FOLDER_TARGET}${projectId}:${folderId}`
}

export function parseItemFolderRowTargetDroppableId(
  id: string,
): { projectId: string; folderId: string } | null {
  const [projectId, folderId] = splitAtColon(afterPrefix(id, ITEM_FOLDER_TARGET))
  return projectId && folderId ? { projectId, folderId } : null
}

export function projectRowDroppableId(projectId: string): string {
  return `project-row:${projectId}`
}

// Lists that take a drop

// The pages and diagrams of a folder, or those at the project's root.
export function entryListDroppableId(projectId: string, folderId: string | null): string {
  return `entries:${projectId}:${folderId ?? '__none__'}`
}

export function projectListDroppableId(folderId: string | null): string {
  return folderId ? PROJECT_LIST + folderId : UNCATEGORIZED_DROP
}

export function workspaceFolderSiblingDroppableId(parentId?: string | null): string {
  return FOLDER_SIBLINGS + (parentId ?? TOP_LEVEL)
}

// Null is the top level; undefined: the id names no such list.
export function parseWorkspaceFolderSiblingDroppableId(id: string): string | null | undefined {
  const parentId = afterPrefix(id, FOLDER_SIBLINGS)
  if (!parentId) return undefined
  return parentId === TOP_LEVEL ? null : parentId
}

export function itemFolderDroppableId(projectId: string, parentId: string | null = null): string {
  return `${ITEM_FOLDERS}${projectId}:${parentId ?? ITEM_FOLDER_ROOT_KEY}`
}

// An older form names the project alone and means its top level.
export function parseItemFolderDroppableId(
  id: string,
): { projectId: string; parentId: string | null } | null {
  const rest = afterPrefix(id, ITEM_FOLDERS)
  const [projectId, parentId] = splitAtColon(rest)
  if (!projectId || parentId === '') return null
  const isTop = parentId === undefined || parentId === ITEM_FOLDER_ROOT_KEY
  return { projectId, parentId: isTop ? null : parentId }
}

export function isFolderDroppableId(id: string): boolean {
  return id.startsWith(PROJECT_LIST)
}

// Null: the projects outside every folder.
export function parseFolderDroppableId(id: string): string | null {
  return id === UNCATEGORIZED_DROP ? null : (afterPrefix(id, PROJECT_LIST) ?? id)
}

// The name under which an unfolded folder of a project is remembered.
export function itemFolderUiKey(projectId: string, folderId: string): string {
  return `${projectId}:${folderId}`
}

function afterPrefix(id: string, prefix: string): string | null {
  return id.startsWith(prefix) ? id.slice(prefix.length) : null
}

// Project ids have no colon, folder ids may.
function splitAtColon(text: string | null): [string?, string?] {
  if (text === null) return []
  const colon = text.indexOf(':')
  return colon < 0 ? [text] : [text.slice(0, colon), text.slice(colon + 1)]
}
