/*
 * Builds the captions for two kinds of drop: an action within the tree, which may have no caption,
 * and a return to the tree, which always gets a text. Both look names up when called, folders in
 * the given names and projects through findProject. An id that isn't found never shows up in the
 * text.
 */
import type { Translate } from '../../../shared/translate'
import { findProject } from '../../projects'
import type { SidebarDragAction } from '../sidebar-types'
import type { ReturnToTree } from './drop-intents'
import type { SidebarDragSnapshot } from './drop-rules'

// What a drop in the tree would do, in a line below the dragged thing.

type Names = Pick<SidebarDragSnapshot, 'folders' | 'itemFoldersByProject'>

export function buildSidebarDropCaption(
  action: SidebarDragAction,
  names: Names,
  t: Translate,
): string | null {
  const moveTo = (name: string | undefined) => (name ? t('dnd.moveTo', { name }) : null)
  // Null is a place of its own, the top level. An id that isn't among the folders finds no name
  // and so ends as null, without a caption.
  const moveToWorkspaceFolder = (folderId: string | null) =>
    folderId === null
      ? t('dnd.moveToTopLevel')
      : moveTo(names.folders.find(({ id }) => id === folderId)?.name)
  switch (action.kind) {
    case 'noop':
      return null
    case 'reorder-item':
    case 'reorder-workspace':
    case 'reorder-projects':
      return t('dnd.reorder')
    case 'move-item': {
      const { projectId } = action
      // Entries and item folders share this kind, and only entries carry itemId. For a folder,
      // folderId is the dragged one itself, so the target is parentId.
      const folderId = action.itemId === undefined ? action.parentId : action.folderId
      return moveTo(
        folderId === null
          ? findProject(projectId)?.name
          : itemFolderName(names, projectId, folderId),
      )
    }
    case 'move-workspace':
      return moveToWorkspaceFolder(action.parentId)
    case 'move-project':
      return moveToWorkspaceFolder(action.folderId)
  }
}

export function buildIntentCaption(
  { projectId, folderId }: ReturnToTree,
  names: Names,
  t: Translate,
): string {
  const place = [findProject(projectId)?.name, itemFolderName(names, projectId, folderId)]
  // With neither name known the place is an empty text. The outer filter drops it, so no arrow
  // points at nothing.
  return [t('dnd.returnToTree'), place.filter(Boolean).join(' / ')].filter(Boolean).join(' → ')
}

function itemFolderName(
  { itemFoldersByProject }: Names,
  projectId: string,
  folderId: string | null,
): string | undefined {
  return itemFoldersByProject[projectId]?.find(({ id }) => id === folderId)?.name
}
