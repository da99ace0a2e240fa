import type { CalendarApi } from '@fullcalendar/core'

// The grid itself, while it is shown: for what moves through it or asks where it is.
let grid: CalendarApi | null = null

export function connectGrid(api: CalendarApi | null): void {
  grid = api
}

export function shownGrid(): CalendarApi | null {
  return grid
}
