import type { DatesSetArg } from '@fullcalendar/core'
import { create } from 'zustand'
import { localDateString } from '../../shared/schedule/days'
import type { DayRange } from './model/visible-days'

// Where the user is in the calendar, as the grid tells it.

export type CalendarView = 'timeGridWeek' | 'timeGridDay' | 'dayGridMonth'

interface CalendarPlace {
  view: CalendarView
  // Of the days that are shown, in the user's language.
  title: string
  // With the days of the neighbouring months that a month begins and ends with.
  range: DayRange | null
  // Where it opens after the board. Null: at the present day, whichever that is then.
  day: Date | null
}

export const useCalendarView = create<CalendarPlace>(() => ({
  view: 'timeGridWeek',
  title: '',
  range: null,
  day: null,
}))

export function showPlace({ view }: DatesSetArg): void {
  const { activeStart, activeEnd, currentStart, currentEnd, title } = view
  const range = { from: localDateString(activeStart), toExclusive: localDateString(activeEnd) }
  const known = useCalendarView.getState().range
  const isSame = known?.from === range.from && known.toExclusive === range.toExclusive
  const now = new Date()
  useCalendarView.setState({
    view: view.type as CalendarView,
    title,
    range: isSame ? known : range,
    day: currentStart <= now && now < currentEnd ? null : view.calendar.getDate(),
  })
}

export function closeCalendarView(): void {
  useCalendarView.setState({ title: '', range: null })
}
