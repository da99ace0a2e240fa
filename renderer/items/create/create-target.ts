import type { Scope } from '../../../shared/projects/scope'
import type { Item, Project } from '../../../shared/records'
import { flushPendingEditorSaves } from '../../shell'
import { type ItemList, itemById } from '../store/item-list'

// Where a new item goes.
export type CreateTarget =
  // `folderId` is a folder of the project's tree.
  | { kind: 'ready'; projectId: string; folderId: string | null }
  // Not clear. Null: any project will do.
  | { kind: 'needs-picker'; allowedProjectIds: string[] | null; folderId: null }
  | { kind: 'no-projects' }
  | { kind: 'ask' }
  | { kind: 'create-project' }

// The folder that is selected in the tree of one project.
export interface SidebarFolderHint {
  projectId: string
  folderId: string | null
}

export function projectIdFromItemHint(
  items: ItemList,
  itemId: string | null | undefined,
): string | null {
  return itemById(items, itemId)?.project_id ?? null
}

function folderIdForProject(
  hint: SidebarFolderHint | null | undefined,
  projectId: string,
): string | null {
  return hint?.projectId === projectId ? hint.folderId : null
}

export function readyTarget(
  projectId: string,
  sidebarFolderHint?: SidebarFolderHint | null,
): CreateTarget {
  return {
    kind: 'ready',
    projectId,
    folderId: folderIdForProject(sidebarFolderHint, projectId),
  }
}

export function resolveFromProjectScope(
  scope: Extract<Scope, { kind: 'project' }>,
  active: readonly Pick<Project, 'id'>[],
  hint?: SidebarFolderHint | null,
): CreateTarget {
  const ids = active.map(project => project.id)
  return ids.includes(scope.projectId)
    ? readyTarget(scope.projectId, hint)
    : { kind: 'needs-picker', allowedProjectIds: ids, folderId: null }
}

export function needsProjectPicker(): CreateTarget {
  return { kind: 'needs-picker', allowedProjectIds: null, folderId: null }
}

// The selected folder may have been deleted meanwhile.
export function clampTargetToVisibleFolder(
  target: CreateTarget,
  visibleFolderIds: readonly string[],
): CreateTarget {
  if (target.kind !== 'ready' || target.folderId === null) return target
  return visibleFolderIds.includes(target.folderId) ? target : { ...target, folderId: null }
}

// Creating leaves what is open: it must be stored first.
export async function flushedBeforeCreate(): Promise<boolean> {
  try {
    return await flushPendingEditorSaves()
  } catch {
    return false
  }
}

let editorFocusItemId: Item['id'] | null = null

// The item whose editor takes the keyboard when it is first shown.
export function requestEditorFocus(itemId: string): void {
  editorFocusItemId = itemId
}

export function consumeEditorFocus(itemId: string): boolean {
  if (editorFocusItemId !== itemId) return false
  editorFocusItemId = null
  return true
}
