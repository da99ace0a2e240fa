// The engine keeps no list of sources and places. Both are elements of the page that say by
// these attributes what they are, and the engine asks the page what lies under the pointer.

// A place that takes drops; its value is a `DropZoneId`.
export const ATTR_DROP_ZONE = 'data-drop-zone'
// Beside it on a row, whose height is divided into before, inside and after.
export const ATTR_DROP_ROW = 'data-drop-row'
// On a source: its place in its list.
export const ATTR_DROP_INDEX = 'data-drop-index'
export const ATTR_DRAG_KIND = 'data-drag-kind'
export const ATTR_DRAG_ID = 'data-drag-id'
// The visible row of a source in the tree, without what is unfolded below it.
export const ATTR_DRAG_ROW_OWNER = 'data-drag-row-owner'
// A row of the tree with all that is unfolded below it; its value is the row's zone.
export const ATTR_DROP_BLOCK = 'data-drop-block'
export const BOARD_COLUMNS_LAYOUT_CLASS = 'board-columns-row'

export const KANBAN_CARD_KIND = 'kanban-card'
export const BOARD_COLUMN_KIND = 'board-column'

export const SIDEBAR_DRAG_KINDS = [
  'note',
  'diagram-root',
  'item-folder',
  'workspace-folder',
  'project',
] as const

export type SidebarDragKind = (typeof SIDEBAR_DRAG_KINDS)[number]

export interface DragSource {
  // One of the above, or what its surface calls it.
  kind: string
  id: string
  // Where it lies: its list, a card's column, or "board-columns" for a column.
  zoneId: DropZoneId
  // Its place there, as drawn.
  index: number
}

// Besides the zones below, ids of board columns, calendar slots and whatever else a surface names
// stand in the same attribute. `parseZoneId` answers null for them.
export type DropZoneId = string

// A null folder or parent is the top level.
export type DropZoneDescriptor =
  | { kind: 'entry-list'; projectId: string; folderId: string | null }
  | { kind: 'project-row'; projectId: string }
  | { kind: 'project-list'; folderId: string | null }
  | { kind: 'item-folder-row'; projectId: string; folderId: string }
  | { kind: 'item-folder-children'; projectId: string; parentId: string | null }
  | { kind: 'workspace-folder-row'; folderId: string }
  | { kind: 'workspace-folder-children'; parentId: string | null }
  | { kind: 'workspace-folder-root' }
  | { kind: 'board-columns' }
  | { kind: 'note-editor'; itemId: string }

export type RowZone = Extract<
  DropZoneDescriptor,
  { kind: 'project-row' | 'item-folder-row' | 'workspace-folder-row' }
>

// Where on a row the pointer is.
export type RowBand = 'before' | 'inside' | 'after'

const UNCATEGORIZED_ITEM_FOLDER = '__none__'
const UNCATEGORIZED_WORKSPACE_FOLDER = '__none__'
const ITEM_FOLDER_ROOT = '__root__'
const WORKSPACE_FOLDER_ROOT = 'root'
export const BOARD_COLUMNS_ZONE_ID = 'board-columns'
const PROJECTS_ROOT_ZONE_ID = 'workspace-folders:root'

export function isSidebarDragKind(kind: string): kind is SidebarDragKind {
  return SIDEBAR_DRAG_KINDS.some(each => each === kind)
}

export function isRowZone(zone: DropZoneDescriptor): zone is RowZone {
  return (
    zone.kind === 'project-row' ||
    zone.kind === 'item-folder-row' ||
    zone.kind === 'workspace-folder-row'
  )
}

export function buildZoneId(zone: DropZoneDescriptor): DropZoneId {
  switch (zone.kind) {
    case 'entry-list':
      return `entries:${zone.projectId}:${zone.folderId ?? UNCATEGORIZED_ITEM_FOLDER}`
    case 'project-row':
      return `project-row:${zone.projectId}`
    case 'project-list':
      return `folder:${zone.folderId || UNCATEGORIZED_WORKSPACE_FOLDER}`
    case 'item-folder-row':
      return `item-folder-target:${zone.projectId}:${zone.folderId}`
    case 'item-folder-children':
      return `item-folders:${zone.projectId}:${zone.parentId ?? ITEM_FOLDER_ROOT}`
    case 'workspace-folder-row':
      return `folder-target:${zone.folderId}`
    case 'workspace-folder-children':
      return `workspace-folder-siblings:${zone.parentId ?? WORKSPACE_FOLDER_ROOT}`
    case 'workspace-folder-root':
      return PROJECTS_ROOT_ZONE_ID
    case 'board-columns':
      return BOARD_COLUMNS_ZONE_ID
    case 'note-editor':
      return `note-editor:${zone.itemId}`
  }
}

export function parseZoneId(zoneId: string): DropZoneDescriptor | null {
  if (zoneId === PROJECTS_ROOT_ZONE_ID) return { kind: 'workspace-folder-root' }
  if (zoneId === BOARD_COLUMNS_ZONE_ID) return { kind: 'board-columns' }
  const colon = zoneId.indexOf(':')
  const rest = zoneId.slice(colon + 1)
  if (colon < 0 || !rest) return null
  switch (zoneId.slice(0, colon)) {
    case 'entries':
      return inProject(rest, (projectId, id) => ({
        kind: 'entry-list',
        projectId,
        folderId: id === UNCATEGORIZED_ITEM_FOLDER ? null : id,
      }))
    case 'item-folder-target':
      return inProject(rest, (projectId, folderId) => ({
        kind: 'item-folder-row',
        projectId,
        folderId,
      }))
    case 'item-folders':
      return inProject(rest, (projectId, id) => ({
        kind: 'item-folder-children',
        projectId,
        parentId: id === ITEM_FOLDER_ROOT ? null : id,
      }))
    case 'workspace-folder-siblings':
      return {
        kind: 'workspace-folder-children',
        parentId: rest === WORKSPACE_FOLDER_ROOT ? null : rest,
      }
  }
  if (rest.includes(':')) return null
  switch (zoneId.slice(0, colon)) {
    case 'project-row':
      return { kind: 'project-row', projectId: rest }
    case 'folder':
      return {
        kind: 'project-list',
        folderId: rest === UNCATEGORIZED_WORKSPACE_FOLDER ? null : rest,
      }
    case 'folder-target':
      return { kind: 'workspace-folder-row', folderId: rest }
    case 'note-editor':
      return { kind: 'note-editor', itemId: rest }
    default:
      return null
  }
}

// The item whose editor the zone is.
export function parseNoteEditorDropTarget(zoneId: string | null): string | null {
  const zone = zoneId ? parseZoneId(zoneId) : null
  return zone?.kind === 'note-editor' ? zone.itemId : null
}

export interface CalendarSlot {
  // "yyyy-MM-dd"
  dateKey: string
  // "HH:mm"; null for the whole day.
  time: string | null
}

const SLOT_RE = /^calendar-slot:(\d{4}-\d{2}-\d{2})(?:T(\d{2}:\d{2}))?$/

export function buildCalendarSlotZoneId({ dateKey, time }: CalendarSlot): DropZoneId {
  return `calendar-slot:${dateKey}${time ? `T${time}` : ''}`
}

export function parseCalendarSlotZoneId(zoneId: string): CalendarSlot | null {
  const slot = SLOT_RE.exec(zoneId)
  return slot?.[1] ? { dateKey: slot[1], time: slot[2] ?? null } : null
}

// The places that take something from another surface.
export type CrossSurfaceZone =
  | { kind: 'board-columns-strip' }
  | { kind: 'kanban-column'; columnId: string }
  | ({ kind: 'calendar-slot' } & CalendarSlot)
  // A null folder: the project's root.
  | { kind: 'tree'; projectId: string; folderId: string | null }

export function classifyCrossSurfaceZone(
  zoneId: DropZoneId,
  columnIds: readonly string[],
): CrossSurfaceZone | null {
  if (zoneId === BOARD_COLUMNS_ZONE_ID) return { kind: 'board-columns-strip' }
  const slot = parseCalendarSlotZoneId(zoneId)
  if (slot) return { kind: 'calendar-slot', ...slot }
  const zone = parseZoneId(zoneId)
  switch (zone?.kind) {
    case undefined:
      return columnIds.includes(zoneId) ? { kind: 'kanban-column', columnId: zoneId } : null
    case 'entry-list':
    case 'item-folder-row':
      return { kind: 'tree', projectId: zone.projectId, folderId: zone.folderId }
    case 'project-row':
      return { kind: 'tree', projectId: zone.projectId, folderId: null }
    default:
      return null
  }
}

// Project ids have no colon, what follows may.
function inProject(
  rest: string,
  build: (projectId: string, id: string) => DropZoneDescriptor,
): DropZoneDescriptor | null {
  const colon = rest.indexOf(':')
  const id = rest.slice(colon + 1)
  return colon > 0 && id ? build(rest.slice(0, colon), id) : null
}
