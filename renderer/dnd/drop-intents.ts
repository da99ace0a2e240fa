import type { Item, Project } from '../../shared/records'
import { type CalendarSlot, parseCalendarSlotZoneId } from './drag-support'
import {
  BOARD_COLUMN_KIND,
  BOARD_COLUMNS_ZONE_ID,
  type DragSourceKind,
  type DropZoneId,
  KANBAN_CARD_KIND,
  parseZoneId,
} from './zone-ids'

// Three drops lead from one surface to another: a page of the tree onto the board or into the
// calendar, and a card back into the tree. These rules say which are possible.

export type CrossSurfaceZone =
  | { kind: 'board-columns-strip' }
  | { kind: 'kanban-column'; columnId: string }
  | ({ kind: 'calendar-slot' } & CalendarSlot)
  // A null folder: the project's root.
  | { kind: 'tree'; projectId: string; folderId: string | null }

export type DropIntent =
  | { kind: 'move-to-board'; itemId: string; columnId: string }
  | { kind: 'return-to-tree'; itemId: string; projectId: string; folderId: string | null }
  // The page stays in the tree.
  | ({ kind: 'schedule'; itemId: string } & CalendarSlot)

export type RefusalReason =
  | 'foreignProjectBoard'
  | 'foreignProjectCalendar'
  | 'multiSelectTree'
  | 'recurringSchedule'
  | 'factsLoading'

export type CrossSurfaceVerdict =
  | { kind: 'intent'; intent: DropIntent }
  // Without a reason there is nothing that the user could do about it.
  | { kind: 'forbidden'; reasonKey: RefusalReason | null }

export interface DropIntentItemFacts {
  project_id: string
  on_board: boolean
  // Undefined: not loaded yet. Null: it doesn't repeat.
  recurrence?: Item['recurrence'] | null
}

export interface DropIntentInput {
  sourceKind: DragSourceKind
  sourceId: string
  item: DropIntentItemFacts | null
  zone: CrossSurfaceZone | null
  // What board and calendar show; null: all projects.
  scopeProjectId: string | null
  // Of the project that a zone of the tree belongs to.
  targetProjectStatus: Project['status'] | null
  selectedCardCount: number
}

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

// Null: the drag stays on its surface, whose own rules hold.
export function resolveDropIntent(input: DropIntentInput): CrossSurfaceVerdict | null {
  const { sourceKind, sourceId: itemId, item, zone, scopeProjectId } = input
  if (!zone || sourceKind === BOARD_COLUMN_KIND) return null
  const isCard = sourceKind === KANBAN_CARD_KIND
  if (zone.kind === 'tree') {
    if (!isCard) return null
    if (input.selectedCardCount > 1) return forbidden('multiSelectTree')
    if (!item?.on_board || input.targetProjectStatus !== 'active') return forbidden()
    const { projectId, folderId } = zone
    return allowed({ kind: 'return-to-tree', itemId, projectId, folderId })
  }
  if (isCard) return null
  if (sourceKind !== 'note' || !item) return forbidden()
  const isForeign = scopeProjectId !== null && scopeProjectId !== item.project_id
  switch (zone.kind) {
    case 'board-columns-strip':
      return forbidden()
    case 'kanban-column':
      if (item.on_board) return forbidden()
      if (isForeign) return forbidden('foreignProjectBoard')
      return allowed({ kind: 'move-to-board', itemId, columnId: zone.columnId })
    case 'calendar-slot': {
      if (isForeign) return forbidden('foreignProjectCalendar')
      if (item.recurrence === undefined) return forbidden('factsLoading')
      if (item.recurrence) return forbidden('recurringSchedule')
      return allowed({ kind: 'schedule', itemId, dateKey: zone.dateKey, time: zone.time })
    }
  }
}

function allowed(intent: DropIntent): CrossSurfaceVerdict {
  return { kind: 'intent', intent }
}

function forbidden(reasonKey: RefusalReason | null = null): CrossSurfaceVerdict {
  return { kind: 'forbidden', reasonKey }
}
