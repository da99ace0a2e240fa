import {
  localizeIpcError,
  offerFormerName,
  passUndo,
  translateCached as t,
  useToastStore,
} from '../../ui'
import { isNewTitle, navigateToProjectHome } from '../../workspace'
import { endCreateItemFolder, useSidebarStore } from '../sidebar-store'
import type { SidebarRenameTarget } from '../sidebar-types'
import { leaveRowName } from '../tree/tree-keys'
import { treeHandlers } from '../tree-handlers'

// What rows ask for themselves, without a menu.

export function openProject(projectId: string): void {
  navigateToProjectHome(projectId).catch(tellFailure)
}

// Another row may be renamed by the time that this one is stored.
export async function commitRename(
  target: SidebarRenameTarget,
  name: string,
  formerName: string,
): Promise<void> {
  leaveRowName()
  // The key doesn't mean the name before that one while this one is on its way.
  passUndo()
  await told(rename(target, name))
  if (!isNewTitle(formerName)) {
    offerFormerName(formerName, () => void rename(target, formerName).catch(tellFailure))
  }
  if (useSidebarStore.getState().renameTarget === target) {
    useSidebarStore.setState({ renameTarget: null })
  }
}

// A page, a text page or a diagram. Null: the project's root.
export function createEntry(
  type: 'note' | 'diagram',
  place: { projectId: string; folderId: string | null },
  options: { bodyFormat?: 'text' } = {},
): void {
  const { projectId, folderId } = place
  treeHandlers.createInProject(type, projectId, { ...options, folderId }).catch(tellFailure)
}

export async function createItemFolder(
  place: { projectId: string; parentId: string | null },
  name: string,
): Promise<void> {
  const { creatingItemFolder } = useSidebarStore.getState()
  leaveRowName()
  await told(treeHandlers.createItemFolder(place.projectId, name, place.parentId))
  // Another one may be named by now.
  if (useSidebarStore.getState().creatingItemFolder === creatingItemFolder) endCreateItemFolder()
}

// For commands whose failure nobody has told yet.
export function tellFailure(error: unknown): void {
  const text = localizeIpcError(error, t('calendar.actionFailed'))
  useToastStore.getState().push(text, 'error')
}

async function told(request: Promise<unknown>): Promise<void> {
  try {
    await request
  } catch (error) {
    tellFailure(error)
    throw error
  }
}

function rename(target: SidebarRenameTarget, name: string): Promise<unknown> {
  switch (target.kind) {
    case 'folder':
      return treeHandlers.renameFolder(target.id, name)
    case 'project':
      return treeHandlers.renameProject(target.id, name)
    case 'note':
      return treeHandlers.renameItem(target.id, name)
    case 'project-item-folder':
      return treeHandlers.renameItemFolder(target.projectId, target.id, name)
    default:
      return target satisfies never
  }
}
