import { type DragSource, type DropZoneDescriptor, parseZoneId, type RowBand } from '../../dnd'
import {
  type FolderRecord,
  folderCurrentParentId,
  isInvalidFolderMoveParent,
  type SidebarEntry,
  workspaceFolderSiblingIds,
} from '../../projects'
import type { SidebarTree } from '../tree/sidebar-tree'
import { filterEntriesByItemFolder } from '../tree/tree-model'

// Where a row of the tree may go. Each rule names the place that the row would take, or null
// when it can't go there. An index is its place once it has left the old one.

export interface SidebarDropInput {
  source: DragSource
  hoveredZoneId: string | null
  // Among the rows that the hovered list shows, the dragged one included.
  insertIndex: number
  band: RowBand | null
  snapshot: SidebarDragSnapshot
}

// The tree as it is drawn under the pointer.
export interface SidebarDragSnapshot
  extends Pick<SidebarTree, 'folders' | 'grouped' | 'itemFoldersByProject' | 'projectAllEntries'> {
  // The folder that is the active space: the top of the tree stands for it. Null in the
  // default space.
  activeSpaceRootId: string | null
}

export interface FolderPlace {
  parentId: string | null
  index: number
}

type Hover = Pick<SidebarDropInput, 'insertIndex' | 'band' | 'snapshot'> & {
  zone: DropZoneDescriptor
}

// Pages and diagrams go into folders and projects, never between them.
export function entryPlace({ zone, band }: Pick<Hover, 'zone' | 'band'>) {
  if (zone.kind === 'entry-list') return { projectId: zone.projectId, folderId: zone.folderId }
  if (isEdge(band)) return null
  if (zone.kind === 'project-row') return { projectId: zone.projectId, folderId: null }
  if (zone.kind === 'item-folder-row') return { projectId: zone.projectId, folderId: zone.folderId }
  return null
}

export function itemFolderPlace(
  hover: Hover,
  draggedId: string,
): (FolderPlace & { projectId: string }) | null {
  const { zone, snapshot } = hover
  if (!('projectId' in zone)) return null
  const { projectId } = zone
  const folders = snapshot.itemFoldersByProject[projectId] ?? []
  const place = placeInProject(hover, folders, draggedId)
  return place && isOutsideItself(folders, draggedId, place) ? { ...place, projectId } : null
}

export function workspaceFolderPlace(hover: Hover, draggedId: string): FolderPlace | null {
  const { folders } = hover.snapshot
  const place = placeInSpace(hover, draggedId)
  return place && isOutsideItself(folders, draggedId, place) ? place : null
}

// The folder is one that lists projects, null those in none.
export function projectPlace(
  { zone, band, insertIndex, snapshot: { grouped } }: Hover,
  draggedId: string,
): { folderId: string | null; index: number } | null {
  const idsIn = (folderId: string | null) => (grouped.get(folderId) ?? []).map(({ id }) => id)
  switch (zone.kind) {
    case 'project-list': {
      const { folderId } = zone
      return { folderId, index: indexWithout(idsIn(folderId), draggedId, insertIndex) }
    }
    case 'workspace-folder-row':
      return isEdge(band) ? null : { folderId: zone.folderId, index: insertIndex }
    // The gaps between the rows are too thin to aim at: the edges belong to them.
    case 'project-row': {
      const folderId = projectListOf(grouped, zone.projectId)
      if (!isEdge(band) || folderId === undefined || zone.projectId === draggedId) return null
      const others = idsIn(folderId).filter(id => id !== draggedId)
      return { folderId, index: others.indexOf(zone.projectId) + (band === 'after' ? 1 : 0) }
    }
    default:
      return null
  }
}

export function projectListOf(
  grouped: SidebarDragSnapshot['grouped'],
  projectId: string,
): string | null | undefined {
  for (const [folderId, projects] of grouped) {
    if (projects.some(({ id }) => id === projectId)) return folderId
  }
  return undefined
}

export function entriesIn(
  { itemFoldersByProject, projectAllEntries }: SidebarDragSnapshot,
  projectId: string,
  folderId: string | null,
): SidebarEntry[] {
  const folderIds = new Set((itemFoldersByProject[projectId] ?? []).map(({ id }) => id))
  return filterEntriesByItemFolder(projectAllEntries(projectId), folderId, folderIds)
}

// The project of the list that a row was taken from.
export function sourceProjectId({ zoneId }: DragSource): string | null {
  const zone = parseZoneId(zoneId)
  return zone && 'projectId' in zone ? zone.projectId : null
}

function placeInProject(
  { zone, band, insertIndex }: Hover,
  folders: readonly FolderRecord[],
  draggedId: string,
): FolderPlace | null {
  switch (zone.kind) {
    case 'item-folder-row':
      return placeAtFolderRow(folders, draggedId, zone.folderId, band)
    case 'item-folder-children':
      return placeInFolderList(folders, draggedId, zone.parentId, insertIndex)
    case 'project-row':
      if (band === 'after') return lastPlace(folders, draggedId, null)
      return { parentId: null, index: band === 'before' ? 0 : insertIndex }
    // Folders don't stand among pages: this one goes behind the others.
    case 'entry-list':
      return lastPlace(folders, draggedId, zone.folderId)
    default:
      return null
  }
}

function placeInSpace(
  { zone, band, insertIndex, snapshot }: Hover,
  draggedId: string,
): FolderPlace | null {
  const { folders, activeSpaceRootId: top } = snapshot
  switch (zone.kind) {
    case 'workspace-folder-row':
      return placeAtFolderRow(folders, draggedId, zone.folderId, band)
    case 'workspace-folder-children':
      return placeInFolderList(folders, draggedId, zone.parentId ?? top, insertIndex)
    case 'workspace-folder-root':
      if (folderCurrentParentId(folders, draggedId) === top) return null
      return { parentId: top, index: insertIndex }
    default:
      return null
  }
}

function placeAtFolderRow(
  folders: readonly FolderRecord[],
  draggedId: string,
  rowId: string,
  band: RowBand | null,
): FolderPlace | null {
  // Into the folder that it is already in: out of it, up behind it.
  const isInParent = folderCurrentParentId(folders, draggedId) === rowId
  if (!isEdge(band) && !isInParent) return lastPlace(folders, draggedId, rowId)
  const parentId = folderCurrentParentId(folders, rowId)
  const place = siblingsWithout(folders, parentId, draggedId).indexOf(rowId)
  return place < 0 ? null : { parentId, index: band === 'before' ? place : place + 1 }
}

function lastPlace(
  folders: readonly FolderRecord[],
  draggedId: string,
  parentId: string | null,
): FolderPlace {
  return { parentId, index: siblingsWithout(folders, parentId, draggedId).length }
}

function placeInFolderList(
  folders: readonly FolderRecord[],
  draggedId: string,
  parentId: string | null,
  insertIndex: number,
): FolderPlace {
  const ids = workspaceFolderSiblingIds(folders, parentId)
  return { parentId, index: indexWithout(ids, draggedId, insertIndex) }
}

function isOutsideItself(
  folders: readonly FolderRecord[],
  draggedId: string,
  { parentId }: FolderPlace,
): boolean {
  return !isInvalidFolderMoveParent(folders, draggedId, parentId)
}

function siblingsWithout(
  folders: readonly FolderRecord[],
  parentId: string | null,
  draggedId: string,
): string[] {
  return workspaceFolderSiblingIds(folders, parentId).filter(id => id !== draggedId)
}

// Of the hovered list: the dragged row still counts there.
export function indexWithout(
  ids: readonly string[],
  draggedId: string,
  insertIndex: number,
): number {
  const own = ids.indexOf(draggedId)
  return own >= 0 && own < insertIndex ? insertIndex - 1 : insertIndex
}

function isEdge(band: RowBand | null): boolean {
  return band === 'before' || band === 'after'
}
