import type { ItemType } from '../../shared/records'

// By these attributes sidebar, board and calendar find the item under the pointer
// without knowing each other.

export const BOARD_ITEM_ID_ATTR = 'data-board-item-id'

export function boardItemAttrs(id: string) {
  return { [BOARD_ITEM_ID_ATTR]: id }
}

export function resolveBoardItemIdAtTarget(target: EventTarget | null): string | null {
  if (!(target instanceof Element)) return null
  return target.closest(`[${BOARD_ITEM_ID_ATTR}]`)?.getAttribute(BOARD_ITEM_ID_ATTR) || null
}

export function openItemSidebarAttrs(entry: {
  id: string
  projectId: string
  title: string
  itemType: ItemType
}) {
  return {
    'data-open-item': entry.id,
    'data-open-item-project': entry.projectId,
    'data-open-item-title': entry.title,
    'data-open-item-type': entry.itemType,
  }
}

export interface CalendarSlot {
  // "yyyy-MM-dd"
  dateKey: string
  // "HH:mm"; null for the whole day.
  time: string | null
}

export const CALENDAR_SLOT_PREFIX = 'calendar-slot:'
const SLOT_RE = /^calendar-slot:(\d{4}-\d{2}-\d{2})(?:T(\d{2}:\d{2}))?$/

export function buildCalendarSlotZoneId({ dateKey, time }: CalendarSlot): string {
  return `${CALENDAR_SLOT_PREFIX}${dateKey}${time ? `T${time}` : ''}`
}

export function parseCalendarSlotZoneId(zoneId: string): CalendarSlot | null {
  const slot = SLOT_RE.exec(zoneId)
  return slot?.[1] ? { dateKey: slot[1], time: slot[2] ?? null } : null
}

// A drop that leaves the card where it stands.
export function isSameColumnBoardReorderNoop(
  sameColumn: boolean,
  sourceIndex: number,
  insertIndex: number,
  columnTaskCount: number,
): boolean {
  if (!sameColumn || sourceIndex < 0) return false
  return columnTaskCount <= 1 || insertIndex === sourceIndex
}

// Who carries out a drop from one surface onto another. Each is registered by the
// surface that can do it; without one the drop does nothing.

export type MoveToBoardExecutor = (intent: { itemId: string; columnId: string }) => unknown
export type ReturnToTreeExecutor = (intent: {
  itemId: string
  projectId: string
  folderId: string | null
}) => unknown
export type ScheduleExecutor = (intent: { itemId: string } & CalendarSlot) => unknown

interface CrossSurfaceExecutors {
  moveToBoard: MoveToBoardExecutor | null
  returnToTree: ReturnToTreeExecutor | null
  schedule: ScheduleExecutor | null
}

const executors: CrossSurfaceExecutors = { moveToBoard: null, returnToTree: null, schedule: null }

export function crossSurfaceExecutors(): Readonly<CrossSurfaceExecutors> {
  return executors
}

export function registerMoveToBoardExecutor(execute: MoveToBoardExecutor | null): void {
  executors.moveToBoard = execute
}

export function registerReturnToTreeExecutor(execute: ReturnToTreeExecutor | null): void {
  executors.returnToTree = execute
}

export function registerScheduleExecutor(execute: ScheduleExecutor | null): void {
  executors.schedule = execute
}
