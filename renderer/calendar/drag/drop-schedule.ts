import { create } from 'zustand'
import type { Item } from '../../../shared/records'
import {
  calendarSlotToDate,
  formatCalendarSlotLabel,
  getScheduleDurationMs,
  TRAY_DROP_DURATION_MINUTES,
} from '../../../shared/schedule/calendar-slots'
import { buildMoment, localTimeString, safeParseISO } from '../../../shared/schedule/days'
import { scheduleAfterMove } from '../../../shared/schedule/event-move'
import { type SchedulePatch, scheduleSnapshotOf } from '../../../shared/schedule/schedule'
import { formatDateTimePreview } from '../../../shared/schedule/schedule-labels'
import { DEFAULT_LOCALE } from '../../../shared/settings/record'
import { itemById, useItemsStore } from '../../items'
import { readCachedLocale } from '../../ui'
import { useCalendarView } from '../calendar-view'
import { rescheduleWithUndo } from '../schedule/reschedule'
import type { Schedule } from './drop-intents'

// A page of the tree, or a task from beside the grid, that gets its date by a drop. A day of a
// month has no hours to drop onto: a small card asks for the time then.

export interface DropTimeCard {
  itemId: string
  dateKey: string
  dateLabel: string
  // Of the slot that it had.
  prefillTime: string
  durationMs: number
  // Before the drop: the undo leads there, also after a time was chosen.
  before: SchedulePatch
}

export const useDropTimeCard = create<{ card: DropTimeCard | null }>(() => ({ card: null }))

const locale = () => readCachedLocale() ?? DEFAULT_LOCALE

export const dropTimeCard = {
  close(): void {
    if (useDropTimeCard.getState().card) useDropTimeCard.setState({ card: null })
  },

  // False: it stays open for another attempt.
  async submit(card: DropTimeCard, time: string): Promise<void> {
    const { itemId, dateKey, durationMs, before } = card
    const item = itemOf(itemId)
    const start = buildMoment(dateKey, time)
    if (!item || !start || !matchesAfterAllDayDrop(item, dateKey)) {
      dropTimeCard.close()
      return
    }
    const isWritten = await rescheduleWithUndo({
      itemId,
      change: now => scheduleAfterMove(now, { from: null, to: start, allDay: false, durationMs }),
      from: item.title,
      to: formatDateTimePreview(start, false, locale()),
      before,
      onUndo: dropTimeCard.close,
    })
    if (isWritten && useDropTimeCard.getState().card === card) dropTimeCard.close()
  },
}

// A page of the tree.
export async function scheduleDropped({ itemId, dateKey, time }: Schedule): Promise<void> {
  const item = itemOf(itemId)
  if (!item || item.recurrence) return
  const allDay = time === null
  const durationMs = dropDurationMs(item)
  const before = scheduleSnapshotOf(item)
  const { view, range } = useCalendarView.getState()
  const updated = await dropTask(itemId, calendarSlotToDate(dateKey, time), allDay)
  const isStillThere = useCalendarView.getState().range === range && range !== null
  if (!allDay || view !== 'dayGridMonth' || !isStillThere) return
  if (!updated || !matchesAfterAllDayDrop(updated, dateKey)) return
  const hadTime = safeParseISO(item.scheduled_at)
  useDropTimeCard.setState({
    card: {
      itemId,
      dateKey,
      dateLabel: formatCalendarSlotLabel(dateKey, null, locale()),
      prefillTime: hadTime ? localTimeString(hadTime) : '',
      durationMs,
      before,
    },
  })
}

// A task of the board, or whatever else is dropped onto the grid.
export async function dropTask(itemId: string, start: Date, allDay: boolean): Promise<Item | null> {
  dropTimeCard.close()
  return rescheduleWithUndo({
    itemId,
    change: now =>
      scheduleAfterMove(now, { from: null, to: start, allDay, durationMs: dropDurationMs(now) }),
    from: itemOf(itemId)?.title ?? '',
    to: formatDateTimePreview(start, allDay, locale()),
    onUndo: dropTimeCard.close,
  })
}

// Only then a time can be added without taking something away.
function matchesAfterAllDayDrop(item: Item, dateKey: string): boolean {
  const { due_date, due_end_date, scheduled_at, scheduled_end_at, all_day } = item
  const isOneDay = all_day && due_date === dateKey && !due_end_date
  return Boolean(isOneDay && !scheduled_at && !scheduled_end_at && !item.recurrence)
}

function dropDurationMs(item: Item): number {
  return item.scheduled_at ? getScheduleDurationMs(item) : TRAY_DROP_DURATION_MINUTES * 60_000
}

function itemOf(itemId: string): Item | undefined {
  return itemById(useItemsStore.getState().items, itemId)
}
