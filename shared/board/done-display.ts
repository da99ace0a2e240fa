import { parseISO, startOfDay, subDays } from 'date-fns'
import { z } from 'zod'
import type { Item } from '../records'
import { ARCHIVED_STATUS } from './columns'

// How a board shows its done column: in full, not at all, or without the cards that
// were finished long ago.
const MODES = ['show', 'hideColumn', 'hideOlderThan'] as const
export const KanbanDoneDisplaySchema = z.enum(MODES)
export type KanbanDoneDisplay = (typeof MODES)[number]

export const DEFAULT_KANBAN_DONE_DISPLAY: KanbanDoneDisplay = 'hideOlderThan'
export const DEFAULT_KANBAN_DONE_HIDE_DAYS = 7
export const KANBAN_DONE_HIDE_DAYS_PRESETS = [7, 14, 30, 90] as const

// Older data holds two retired modes.
export function resolveKanbanDoneDisplay(raw: unknown): KanbanDoneDisplay {
  if (raw === 'hideCards') return 'hideColumn'
  return MODES.find(mode => mode === raw) ?? DEFAULT_KANBAN_DONE_DISPLAY
}

export function resolveKanbanDoneHideDays(raw: unknown): number {
  if (typeof raw !== 'number' || !Number.isFinite(raw)) return DEFAULT_KANBAN_DONE_HIDE_DAYS
  const days = Math.trunc(raw)
  return days >= 1 && days <= 365 ? days : DEFAULT_KANBAN_DONE_HIDE_DAYS
}

// Counted in days of the calendar, whatever the hour.
function isDoneItemHiddenByAge(
  item: Pick<Item, 'updated_at'>,
  hideDays: number,
  now: Date,
): boolean {
  // A time that can't be read compares as false: the card stays.
  return timeOf(item.updated_at) < startOfDay(subDays(now, hideDays - 1))
}

export function shouldHideDoneItem(
  item: Pick<Item, 'status' | 'updated_at'>,
  doneColumnId: string,
  mode: KanbanDoneDisplay,
  hideDays: number,
  now: Date,
): boolean {
  return (
    item.status === doneColumnId &&
    mode === 'hideOlderThan' &&
    isDoneItemHiddenByAge(item, hideDays, now)
  )
}

// Whether the board shows the item before any filter of the user's.
export function isBoardBaseVisible(
  row: Pick<Item, 'on_board' | 'status' | 'updated_at'>,
  opts: { doneColumnId: string; mode: KanbanDoneDisplay; hideDays: unknown; now?: Date },
): boolean {
  if (!row.on_board || row.status === ARCHIVED_STATUS) return false
  if (row.status !== opts.doneColumnId) return true
  if (opts.mode === 'hideColumn') return false
  const hideDays = resolveKanbanDoneHideDays(opts.hideDays)
  const now = opts.now ?? new Date()
  return !shouldHideDoneItem(row, opts.doneColumnId, opts.mode, hideDays, now)
}

// The form in which the store writes times. The runtime reads it many times faster than
// the library does, and a board may hold tens of thousands of done cards.
const STORED_TIME_RE = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/

function timeOf(text: string): Date {
  return STORED_TIME_RE.test(text) ? new Date(text) : parseISO(text)
}
