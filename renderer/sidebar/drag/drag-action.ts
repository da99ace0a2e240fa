/*
 * Turns a hovered zone into the action that a drop there would carry out. The kind of the dragged
 * row picks one of four handlers, and each takes the new place from the matching rule in
 * drop-rules, then compares it with where the row stands now. The same list or parent gives a
 * reorder that carries the ids in their new order; another one gives a move. A refused place, a
 * row that can't be found or an unchanged order ends as a noop.
 */
import { reorderList } from '../../../shared/board/reorder'
import { type DropZoneDescriptor, parseZoneId } from '../../dnd'
import { itemFolderSiblingIds } from '../../projects'
import type { SidebarDragAction } from '../sidebar-types'
import {
  entriesIn,
  entryPlace,
  indexWithout,
  itemFolderPlace,
  projectListOf,
  projectPlace,
  type SidebarDropInput,
  sourceProjectId,
  workspaceFolderPlace,
} from './drop-rules'

// What a drop does. What the user sees while he still drags, and whether he may drop, come
// from this answer as well.

const NOOP: SidebarDragAction = { kind: 'noop' }

export function resolveSidebarDropOutcome(input: SidebarDropInput): SidebarDragAction {
  const zone = input.hoveredZoneId ? parseZoneId(input.hoveredZoneId) : null
  if (!zone) return NOOP
  const hover = { ...input, zone }
  switch (input.source.kind) {
    case 'note':
    case 'diagram-root':
      return entryAction(hover)
    case 'item-folder':
      return itemFolderAction(hover)
    case 'project':
      return projectAction(hover)
    case 'workspace-folder':
      return workspaceFolderAction(hover)
    default:
      return NOOP
  }
}

type Hover = SidebarDropInput & { zone: DropZoneDescriptor }

function entryAction(hover: Hover): SidebarDragAction {
  const { source, zone, insertIndex, snapshot } = hover
  const place = entryPlace(hover)
  const fromProject = sourceProjectId(source)
  if (!place || fromProject === null) return NOOP
  const { projectId, folderId } = place
  const ids = entriesIn(snapshot, projectId, folderId).map(({ id }) => id)
  const isList = zone.kind === 'entry-list'
  // Over an entry list the insert index still counts the dragged row, so a gap below it is one too
  // high. With a, b, c, dragging a to gap 2 gives index 1.
  const index = isList ? indexWithout(ids, source.id, insertIndex) : insertIndex
  // Already among the entries of the target: this is a reorder, even when the zone is the row of
  // the folder or project rather than its list.
  if (ids.includes(source.id)) {
    const item_ids = reordered(ids, source.id, index)
    if (!item_ids) return NOOP
    return {
      kind: 'reorder-item',
      payload: { project_id: projectId, folder_id: folderId, item_ids },
    }
  }

  // The entry must still belong to the project whose zone the drag began in. If it has gone from
  // there meanwhile, nothing is moved.
  if (!snapshot.projectAllEntries(fromProject).some(({ id }) => id === source.id)) return NOOP
  return {
    kind: 'move-item',
    itemId: source.id,
    projectId,
    folderId,
    destIndex: index,
    crossProject: projectId !== fromProject,
  }
}

function itemFolderAction(hover: Hover): SidebarDragAction {
  const { source, snapshot } = hover
  const place = itemFolderPlace(hover, source.id)
  const fromProject = sourceProjectId(source)
  const folders = snapshot.itemFoldersByProject[fromProject ?? ''] ?? []
  const folder = folders.find(({ id }) => id === source.id)
  if (!place || fromProject === null || !folder) return NOOP

  const { projectId, parentId, index } = place
  // A folder without a parent may have no parent_id at all. It counts as null here, or a reorder
  // at the top would pass for a move.
  if (projectId === fromProject && parentId === (folder.parent_id ?? null)) {
    const folder_ids = reordered(itemFolderSiblingIds(folders, source.id), source.id, index)
    return folder_ids ? { kind: 'reorder-item', projectId, folder_ids } : NOOP
  }
  // The source project is named only when the folder changes projects; otherwise the spread adds
  // no key.
  return {
    kind: 'move-item',
    projectId,
    ...(projectId !== fromProject && { sourceProjectId: fromProject }),
    folderId: source.id,
    parentId,
    index,
  }
}

function workspaceFolderAction(hover: Hover): SidebarDragAction {
  const { source, snapshot } = hover
  const place = workspaceFolderPlace(hover, source.id)
  const folder = snapshot.folders.find(({ id }) => id === source.id)
  if (!place || !folder) return NOOP
  if (place.parentId !== (folder.parent_id ?? null)) {
    return { kind: 'move-workspace', folderId: source.id, ...place }
  }
  // The parent is unchanged at this point, so the siblings of the dragged folder are the very list
  // that the index refers to.
  const siblings = itemFolderSiblingIds(snapshot.folders, source.id)
  const folder_ids = reordered(siblings, source.id, place.index)
  return folder_ids ? { kind: 'reorder-workspace', folder_ids } : NOOP
}

function projectAction(hover: Hover): SidebarDragAction {
  const { source, snapshot } = hover
  const { grouped, activeSpaceRootId } = snapshot
  const place = projectPlace(hover, source.id)
  const listId = projectListOf(grouped, source.id)
  // A null list is a real one, the projects in no folder. Only undefined means that the project is
  // in no list, so a plain falsy check would refuse valid drops.
  if (!place || listId === undefined) return NOOP
  // In a space, projects "in no folder" lie in the folder that the space is.
  const folderId = place.folderId ?? activeSpaceRootId
  // Compared by the key of the list, not by folderId. In a space with root s, the top list has the
  // key null but is sent as s; comparing s with null would turn each reorder at the top into a
  // move.
  if (place.folderId !== listId) return { kind: 'move-project', projectId: source.id, folderId }

  const ids = (grouped.get(listId) ?? []).map(({ id }) => id)
  const project_ids = reordered(ids, source.id, place.index)
  if (!project_ids) return NOOP
  return { kind: 'reorder-projects', updates: [{ folder_id: folderId, project_ids }] }
}

// The whole list in its new order. Null when nothing moves.
function reordered(ids: readonly string[], id: string, index: number): string[] | null {
  const from = ids.indexOf(id)
  // An index past the end means the last position: with three ids, 3 becomes 2, and the row that
  // is already last stays put.
  const to = Math.min(index, ids.length - 1)
  return from < 0 || from === to ? null : reorderList(ids, from, to)
}
