import { type DropZoneDescriptor, isRowZone, parseZoneId } from '../../dnd'
import { folderCurrentParentId } from '../../projects'
import {
  itemFolderDroppableId,
  projectListDroppableId,
  workspaceFolderSiblingDroppableId,
} from '../sidebar-ids'
import type { SidebarDragAction, SidebarDropFeedback } from '../sidebar-types'
import { entriesIn, projectListOf, type SidebarDropInput } from './drop-rules'

// Where the tree shows what a drop would do: a line between rows, or the row or list that
// takes it as a whole.

export const NO_FEEDBACK: SidebarDropFeedback = { kind: 'none' }

export function resolveSidebarDropFeedback(
  { source, hoveredZoneId, insertIndex, snapshot }: SidebarDropInput,
  action: SidebarDragAction,
): SidebarDropFeedback {
  const zone = hoveredZoneId ? parseZoneId(hoveredZoneId) : null
  if (!hoveredZoneId || !zone || action.kind === 'noop') return NO_FEEDBACK
  if (isRowZone(zone)) {
    const listId = fillTargetMatchesRow(zone, action) ? null : listAround(zone, snapshot)
    // The list finds the row's edge by itself.
    return listId ? { kind: 'line', zoneId: listId, index: 0 } : fill(hoveredZoneId)
  }
  if (zone.kind === 'workspace-folder-root') return fill(hoveredZoneId)
  if (zone.kind === 'entry-list') {
    // A folder goes among the folders there, not where the pointer is.
    if (source.kind === 'item-folder') return fill(hoveredZoneId)
    const mayBeEmpty = zone.folderId === null && insertIndex === 0
    if (mayBeEmpty && entriesIn(snapshot, zone.projectId, null).length === 0) {
      return { kind: 'plate', zoneId: hoveredZoneId }
    }
  }
  return { kind: 'line', zoneId: hoveredZoneId, index: insertIndex }
}

// Whether the drop lands inside the row, not beside it.
function fillTargetMatchesRow(zone: DropZoneDescriptor, action: SidebarDragAction): boolean {
  switch (zone.kind) {
    case 'project-row':
      return action.kind === 'move-item' || action.kind === 'reorder-item'
    case 'item-folder-row':
      if (action.kind === 'reorder-item') return action.payload !== undefined
      if (action.kind !== 'move-item') return false
      return action.itemId !== undefined || action.parentId === zone.folderId
    case 'workspace-folder-row':
      if (action.kind === 'move-workspace') return action.parentId === zone.folderId
      return action.kind === 'move-project' || action.kind === 'reorder-projects'
    default:
      return false
  }
}

// The list that a row stands in.
function listAround(
  zone: DropZoneDescriptor,
  { folders, grouped, itemFoldersByProject, activeSpaceRootId }: SidebarDropInput['snapshot'],
): string | null {
  switch (zone.kind) {
    case 'project-row':
      return projectListDroppableId(projectListOf(grouped, zone.projectId) ?? null)
    case 'item-folder-row': {
      const { projectId, folderId } = zone
      const parentId = folderCurrentParentId(itemFoldersByProject[projectId] ?? [], folderId)
      return itemFolderDroppableId(projectId, parentId)
    }
    case 'workspace-folder-row': {
      const parentId = folderCurrentParentId(folders, zone.folderId)
      return workspaceFolderSiblingDroppableId(parentId === activeSpaceRootId ? null : parentId)
    }
    default:
      return null
  }
}

function fill(zoneId: string): SidebarDropFeedback {
  return { kind: 'fill', zoneId }
}
