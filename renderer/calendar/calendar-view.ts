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
}

export const FIRST_VIEW: CalendarView = 'timeGridWeek'
const CLOSED: CalendarPlace = { view: FIRST_VIEW, title: '', range: null }

export const useCalendarView = create<CalendarPlace>(() => CLOSED)

export function showPlace(view: CalendarView, title: string, start: Date, end: Date): void {
  const range = { from: localDateString(start), toExclusive: localDateString(end) }
  const known = useCalendarView.getState().range
  const isSame = known?.from === range.from && known.toExclusive === range.toExclusive
  useCalendarView.setState({ view, title, range: isSame ? known : range })
}

export function closeCalendarView(): void {
  useCalendarView.setState(CLOSED)
}
