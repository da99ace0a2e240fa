import { useEffect, useLayoutEffect, useRef } from 'react'
import { localDateString } from '../../../shared/schedule/days'
import { useCalendarEvents } from '../calendar-events'
import { shownGrid } from './grid-api'

// An event that begins before all others, or ends after them, changes the hours of the grid. The grid
// then scrolls away from what was just dragged: the hours that were in view stay there. Other days
// begin at their first hour, and today at the present one, unless somebody has scrolled.
export function useHoursInView(slotMin: string, slotMax: string, scrollTime: string): void {
  const range = useCalendarEvents(state => state.loaded?.range)
  const shownRange = useRef(range)
  // The month in between takes the hours away, with where they stood.
  const scrolled = useRef<Element | null>(null)
  useEffect(() => {
    const onWheel = ({ target, deltaY }: WheelEvent) => {
      const scroller = scrollerOfHours()
      if (scroller?.contains(target as Node) && canScroll(scroller, deltaY)) {
        scrolled.current = scroller
      }
    }
    // Only its bar is the scroller's own.
    const onPress = ({ target }: PointerEvent) => {
      if (target === scrollerOfHours()) scrolled.current = target as Element
    }
    const options = { capture: true, passive: true }
    window.addEventListener('wheel', onWheel, options)
    window.addEventListener('pointerdown', onPress, options)
    return () => {
      window.removeEventListener('wheel', onWheel, options)
      window.removeEventListener('pointerdown', onPress, options)
    }
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the former hours are seen when they go
  useLayoutEffect(
    () => () => {
      const { loaded } = useCalendarEvents.getState()
      const scroller = scrollerOfHours()
      // Whoever sees the first hour of a week sees that of the next one, too.
      const isScrolled = scrolled.current === scroller && scroller?.scrollTop !== 0
      const isStaying = isScrolled || loaded?.range === shownRange.current
      const minutes = isStaying ? minutesAtTop() : null
      if (minutes !== null) scrollSoon({ minutes })
    },
    [slotMin, slotMax],
  )
  useLayoutEffect(() => {
    if (!range || range === shownRange.current) return
    shownRange.current = range
    if (scrolled.current === scrollerOfHours()) return
    const today = localDateString(new Date())
    scrollSoon(range.from <= today && today < range.toExclusive ? scrollTime : slotMin)
  }, [range, scrollTime, slotMin])
}

// Within this very update the grid learns its new hours, and only then where they lie.
function scrollSoon(time: string | { minutes: number }): void {
  queueMicrotask(() => shownGrid()?.scrollToTime(time))
}

function canScroll({ clientHeight, scrollHeight, scrollTop }: Element, by: number): boolean {
  return by < 0 ? scrollTop > 0 : by > 0 && scrollTop + clientHeight < scrollHeight - 1
}

function scrollerOfHours(): Element | null | undefined {
  return document.querySelector('.calendar .fc-timegrid-slots')?.closest('.fc-scroller')
}

// Null: there are no hours.
function minutesAtTop(): number | null {
  const slots = document.querySelector('.calendar .fc-timegrid-slots')
  const edge = scrollerOfHours()?.getBoundingClientRect().top ?? 0
  for (const lane of slots?.querySelectorAll<HTMLElement>('[data-time]') ?? []) {
    const { bottom, height } = lane.getBoundingClientRect()
    if (bottom <= edge) continue
    const [hours = 0, minutes = 0] = (lane.dataset.time ?? '').split(':').map(Number)
    return hours * 60 + minutes + Math.round(30 * Math.max(0, 1 - (bottom - edge) / height))
  }
  return null
}
