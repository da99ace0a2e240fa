import { useLayoutEffect, useRef } from 'react'
import { useCalendarEvents } from '../calendar-events'
import { shownGrid } from './grid-api'

// An event that begins before all others, or ends after them, changes the hours of the grid. The grid
// then scrolls as if it showed other days, and away from what was just dragged: the hours that were in
// view stay there.
export function useHoursInView(slotMin: string, slotMax: string, scrollTime: string): void {
  const range = useCalendarEvents(state => state.loaded?.range)
  const shownRange = useRef(range)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the former hours are seen when they go
  useLayoutEffect(
    () => () => {
      const { loaded } = useCalendarEvents.getState()
      const minutes = loaded?.range === shownRange.current ? minutesAtTop() : null
      // Within this very update the grid learns its new hours, and only then where they lie.
      queueMicrotask(() => shownGrid()?.scrollToTime(minutes === null ? scrollTime : { minutes }))
    },
    [slotMin, slotMax],
  )
  useLayoutEffect(() => {
    shownRange.current = range
  }, [range])
}

// Null: there are no hours.
function minutesAtTop(): number | null {
  const slots = document.querySelector('.calendar .fc-timegrid-slots')
  const edge = slots?.closest('.fc-scroller')?.getBoundingClientRect().top ?? 0
  for (const lane of slots?.querySelectorAll<HTMLElement>('[data-time]') ?? []) {
    const { bottom, height } = lane.getBoundingClientRect()
    if (bottom <= edge) continue
    const [hours = 0, minutes = 0] = (lane.dataset.time ?? '').split(':').map(Number)
    return hours * 60 + minutes + Math.round(30 * Math.max(0, 1 - (bottom - edge) / height))
  }
  return null
}
