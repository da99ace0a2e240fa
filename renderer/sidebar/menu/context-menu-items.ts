/*
 * Decides which rows the context menu of a sidebar row has, and what the folder commands among
 * them mean. `buildContextMenuItems` makes the rows from the target alone. `visibleMenuItems` then
 * drops those that the window, the open tabs or the number of projects rule out, and tidies the
 * separators that are left over. The two resolvers are used later, when a row is chosen: they
 * check the action against the target once more and return null if it doesn't fit. Nothing here
 * changes any state.
 */
import type { Translate } from '../../../shared/translate'
import {
  collectFolderDescendantIds,
  type FolderMoveOption,
  folderCurrentParentId,
  folderMoveMenuTargets,
  isInvalidFolderMoveParent,
} from '../../projects'
import { type ContextMenuEntry, collapseMenuSeparators, joinMenuGroups } from '../../ui'
import type { SidebarContextTarget } from '../sidebar-types'

/**
 * Each id needs a branch in `runContextAction`, whose switch is checked for completeness.
 */
export type SidebarContextActionId =
  | 'create-subfolder'
  | 'move-folder-dialog'
  | 'move-folder'
  | 'collapse-branch'
  | 'expand-branch'
  | 'rename'
  | 'delete'
  | 'open'
  | 'open-background'
  | 'duplicate'
  | 'move-to-board'
  | 'move-dialog'
  | 'lock-item'
  | 'unlock-item'
  | 'edit'
  | 'unarchive'
  | 'create-item-folder'
  | 'archive'

type ItemFolderTarget = Extract<SidebarContextTarget, { kind: 'project-item-folder' }>
type EntryTarget = Extract<SidebarContextTarget, { kind: 'note' }>

// All rows that fit the target. What the open window adds to that, `visibleMenuItems` knows.
export function buildContextMenuItems(
  target: SidebarContextTarget,
  t: Translate,
): ContextMenuEntry[] {
  // Made once for all kinds, as most menus share them. A project has its own text for deletion.
  const rename = row('rename', t('ctxMenu.rename'))
  const remove = danger('delete', t('ctxMenu.delete'))
  switch (target.kind) {
    case 'project-item-folder':
      return [
        row('create-subfolder', t('ctxMenu.newSubfolderNotes')),
        ...moveFolderRow(target, t),
        row('move-dialog', t('ctxMenu.moveToProject')),
        ...branchRow(target, t),
        rename,
        remove,
      ]
    case 'folder':
      return [rename, remove]
    case 'note':
      return entryItems(target, t, rename, remove)
    case 'project': {
      const edit = row('edit', t('ctxMenu.properties'))
      const commands = target.archived
        ? [rename, edit, row('unarchive', t('ctxMenu.unarchive'))]
        : [
            row('create-item-folder', t('ctxMenu.newNotesFolder')),
            rename,
            row('move-dialog', t('ctxMenu.moveEllipsis')),
            edit,
            row('archive', t('ctxMenu.archive')),
          ]
      // Deletion is a group of its own, which sets it apart from the harmless commands by a
      // separator.
      return joinMenuGroups([commands, [danger('delete', t('ctxMenu.deleteProject'))]])
    }
    default:
      return target satisfies never
  }
}

export interface MenuSurroundings {
  // The folder of projects that the project lies in.
  currentFolderId: string | null | undefined
  activeProjectCount: number
  // Of these, those in the active space.
  spaceProjectCount: number
  // The item is open in a tab.
  entryHasTab: boolean
  // Whether this window can do it at all.
  isOffered(id: SidebarContextActionId): boolean
}

export function visibleMenuItems(
  items: readonly ContextMenuEntry[],
  target: SidebarContextTarget,
  surroundings: MenuSurroundings,
): ContextMenuEntry[] {
  const { currentFolderId, activeProjectCount, entryHasTab, isOffered } = surroundings
  // A folder needs a second project in the active space. A page needs a second active project or
  // any folder in its own. A project needs a folder to go to, or must lie in one now, so that it
  // can be taken out: with no folders listed but a `currentFolderId`, the row stays.
  const hasMoveTargets =
    (target.kind === 'project-item-folder' && surroundings.spaceProjectCount > 1) ||
    (target.kind === 'note' && (activeProjectCount > 1 || target.itemFolders.length > 0)) ||
    (target.kind === 'project' && (target.folders.length > 0 || Boolean(currentFolderId)))
  const fits = ({ id, separator }: ContextMenuEntry) => {
    // Must come before the check by id, since a separator is no command. All of them pass here.
    if (separator) return true
    if (id === 'move-dialog' && !hasMoveTargets) return false
    if (id === 'open-background' && entryHasTab) return false
    return isOffered(id as SidebarContextActionId) // only this module makes the rows
  }
  // Needed after the filter: when a whole group is gone, its separators would stand side by side
  // or at an end.
  return collapseMenuSeparators(items.filter(fits))
}

// Where a folder inside a project can be moved.
export function itemFolderMoveTargets(target: ItemFolderTarget, t: Translate): FolderMoveOption[] {
  const { itemFolders, folderId } = target
  // The current parent is handed over so that the targets can be worked out relative to where the
  // folder lies now.
  const parentId = folderCurrentParentId(itemFolders, folderId)
  return folderMoveMenuTargets(itemFolders, folderId, parentId, t('ctxMenu.projectRoot'))
}

const MAX_INLINE_TARGETS = 8

// More targets than a menu shows well are searched in a dialog.
function shouldUseFolderMoveDialog(targetCount: number): boolean {
  // Eight targets are still listed in the menu, nine go to the dialog.
  return targetCount > MAX_INLINE_TARGETS
}

export interface SidebarFolderCreateAction {
  kind: 'item-folder'
  projectId: string
  // Null: the project's root.
  parentId: string | null
}

/**
 * Takes any string as the id, and answers only when action and kind of target belong together.
 */
export function resolveSidebarFolderCreateAction(
  actionId: string,
  target: SidebarContextTarget,
  entityId: string,
): SidebarFolderCreateAction | null {
  if (actionId === 'create-item-folder' && target.kind === 'project') {
    // The row is the project itself, so its id is the project's and the new folder goes to the
    // root.
    return { kind: 'item-folder', projectId: entityId, parentId: null }
  }
  if (actionId === 'create-subfolder' && target.kind === 'project-item-folder') {
    // The row is the folder that becomes the parent; the project is known from the target.
    return { kind: 'item-folder', projectId: target.projectId, parentId: entityId }
  }
  return null
}

/**
 * Here `parentId` is the destination of the folder, not where it lies now.
 */
export interface SidebarFolderMoveAction extends SidebarFolderCreateAction {
  folderId: string
}

/**
 * Leaving out `destParentId` means the root, as does null. The null result means that nothing may
 * be moved.
 */
export function resolveSidebarFolderMoveAction(
  actionId: string,
  target: SidebarContextTarget,
  entityId: string,
  destParentId: string | null = null,
): SidebarFolderMoveAction | null {
  if (actionId !== 'move-folder' || target.kind !== 'project-item-folder') return null
  const { folderId, itemFolders, projectId } = target
  // The target's folders were collected for `folderId`, so an id of another row isn't judged by
  // them.
  if (entityId !== folderId) return null
  // Checked again although the menu lists only its own targets, because the destination comes in
  // as a plain id.
  if (isInvalidFolderMoveParent(itemFolders, entityId, destParentId)) return null
  return { kind: 'item-folder', projectId, folderId, parentId: destParentId }
}

function row(id: SidebarContextActionId, label: string): ContextMenuEntry {
  return { id, label }
}

function danger(id: SidebarContextActionId, label: string): ContextMenuEntry {
  return { id, label, danger: true }
}

function moveFolderRow(target: ItemFolderTarget, t: Translate): ContextMenuEntry[] {
  const count = itemFolderMoveTargets(target, t).length
  // Without a target there is no row, neither for the list nor for the dialog.
  if (count === 0) return []
  const id = shouldUseFolderMoveDialog(count) ? 'move-folder-dialog' : 'move-folder'
  return [row(id, t('ctxMenu.move'))]
}

function branchRow(target: ItemFolderTarget, t: Translate): ContextMenuEntry[] {
  // A folder with no folders inside has no branch to fold. Pages in it don't count.
  if (collectFolderDescendantIds(target.itemFolders, target.folderId).size === 0) return []
  return target.expanded
    ? [row('collapse-branch', t('ctxMenu.collapseBranch'))]
    : [row('expand-branch', t('ctxMenu.expandBranch'))]
}

function entryItems(
  { entryType, locked, isUnlocked, canMoveToFolder }: EntryTarget,
  t: Translate,
  rename: ContextMenuEntry,
  remove: ContextMenuEntry,
): ContextMenuEntry[] {
  const isPage = entryType === 'note'
  // A locked page that is unlocked for now gets both rows: it can be closed again or lose its lock
  // for good. One that is still closed gets only the second, an unlocked page only the first.
  const locks = [
    ...(!locked || isUnlocked ? [row('lock-item', t('ctxMenu.lock'))] : []),
    ...(locked ? [row('unlock-item', t('ctxMenu.unlock'))] : []),
  ]
  // Order of the groups is the order in the menu. Empty ones are allowed: a diagram has no locks,
  // and possibly nothing in the second group either. `canMoveToFolder` hides the move only when it
  // is exactly false; undefined keeps it.
  return joinMenuGroups([
    [
      row('open', t(isPage ? 'ctxMenu.openInEditor' : 'ctxMenu.openDiagram')),
      row('open-background', t('ctxMenu.openInBackgroundTab')),
      rename,
      ...(locked ? [] : [row('duplicate', t('ctxMenu.duplicate'))]),
    ],
    [
      ...(isPage ? [row('move-to-board', t('location.moveToBoard'))] : []),
      ...(canMoveToFolder === false ? [] : [row('move-dialog', t('ctxMenu.moveEllipsis'))]),
    ],
    isPage ? locks : [],
    [remove],
  ])
}
