import type { DateSelectArg } from '@fullcalendar/core'
import { addDays, format } from 'date-fns'
import { create } from 'zustand'
import {
  buildAllDayScheduleFromDayClick,
  buildScheduleFromSelection,
  type NewSchedule,
} from '../../../shared/schedule/calendar-slots'
import { getDateLocale, localDateString, safeParseISO } from '../../../shared/schedule/days'
import {
  formatDateTimePreview,
  formatTimedRangePreview,
} from '../../../shared/schedule/schedule-labels'
import { DEFAULT_LOCALE, type Locale } from '../../../shared/settings/record'
import { itemPlaceActions } from '../../items'
import {
  isAnyModalOpen,
  isEditableTarget,
  isFocusByKey,
  readCachedLocale,
  translateCached as t,
} from '../../ui'
import { useCalendarView } from '../calendar-view'
import { flashEvents } from '../grid/flash'
import { shownGrid } from '../grid/grid-api'
import { firstVisibleDayFrom } from '../model/visible-days'

// A task that is typed into the calendar: for what was selected on the grid, or for today.

export interface QuickAdd {
  schedule: NewSchedule
  // The day or the hours that the task will have.
  label: string
  // Where the pointer or the button was, in the window. Null: with neither.
  anchor: { x: number; y: number } | null
  // Of a button: a selection is in view anyway.
  day: Date | null
}

export const QUICK_ADD_WIDTH = 280

export const useQuickAdd = create<{ quickAdd: QuickAdd | null }>(() => ({ quickAdd: null }))

const locale = () => readCachedLocale() ?? DEFAULT_LOCALE

export const quickAddCommands = {
  startFromSelection({ start, end, allDay, jsEvent }: DateSelectArg): void {
    const schedule = buildScheduleFromSelection(start, end, allDay)
    const label = quickAddLabel(start, end, allDay, locale())
    const anchor = jsEvent && { x: jsEvent.clientX, y: jsEvent.clientY }
    useQuickAdd.setState({ quickAdd: { schedule, label, anchor, day: null } })
  },

  // The card ends where the button does.
  startFromButton({ right, bottom }: Pick<DOMRect, 'right' | 'bottom'>): void {
    const grid = shownGrid()
    const now = new Date()
    const day = firstVisibleDayFrom(now, (grid?.getOption('hiddenDays') as number[]) ?? [])
    const date = formatDateTimePreview(day, true, locale())
    const isToday = localDateString(day) === localDateString(now)
    grid?.unselect()
    useQuickAdd.setState({
      quickAdd: {
        schedule: buildAllDayScheduleFromDayClick(day),
        label: isToday ? t('calendar.todayPrefix') + date : date,
        anchor: { x: right - QUICK_ADD_WIDTH, y: bottom },
        day,
      },
    })
  },

  cancel(): void {
    if (!useQuickAdd.getState().quickAdd) return
    useQuickAdd.setState({ quickAdd: null })
    shownGrid()?.unselect()
  },

  // False: there is none, and the user was told why.
  async submit(title: string): Promise<boolean> {
    const { quickAdd } = useQuickAdd.getState()
    if (!quickAdd) return false
    const isByKey = isFocusByKey
    const { range } = useCalendarView.getState()
    quickAddCommands.cancel()
    const item = await itemPlaceActions.quickAddTask({ title, ...quickAdd.schedule })
    if (!item) return false
    const grid = shownGrid()
    const { schedule } = quickAdd
    const day = safeParseISO(schedule.all_day ? schedule.due_date : schedule.scheduled_at)
    // Whoever has turned on to another week meanwhile plans that one.
    const isAsLeft = useCalendarView.getState().range === range
    const isShown = grid && day && day >= grid.view.activeStart && day < grid.view.activeEnd
    if (day && isAsLeft && !isShown) grid?.gotoDate(day)
    // Who works by keys goes on from what he typed into the grid, unless he already types the next one or has
    // opened a menu. A button keeps the focus while it is there.
    const focused = (quickAdd.day === null && document.activeElement) || document.body
    const isBusy = isEditableTarget(focused) || isAnyModalOpen()
    flashEvents(item.id, isByKey && !isBusy ? focused : undefined)
    return true
  },
}

function quickAddLabel(start: Date, end: Date, allDay: boolean, locale: Locale): string {
  if (!allDay) return formatTimedRangePreview(start, end, locale)
  const last = addDays(end, -1)
  if (last <= start) return formatDateTimePreview(start, true, locale)
  const first = format(start, 'd MMMM', { locale: getDateLocale(locale) })
  return `${first} – ${formatDateTimePreview(last, true, locale)}`
}
