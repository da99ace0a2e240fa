import { type FocusEvent, useEffect, useRef } from 'react'
import { resolveItemId } from '../../../shared/schedule/occurrence-schedule'
import { giveFocusBack, isFocusLost, rememberHeir } from '../../ui'
import { resolveCalendarEventIdAtTarget } from '../grid/event-content'
import { eventsOf } from '../grid/flash'
import type { CalendarGridEvent } from '../model/grid-event'

// An event that moves is drawn anew. Whoever works by keys stays at it, and comes to the next one when
// it goes.
export function useEventFocus(events: readonly CalendarGridEvent[]) {
  const focused = useRef<Element>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: when they were drawn anew
  useEffect(() => {
    const isGone = focused.current?.isConnected === false
    if (isGone && isFocusLost()) giveFocusBack(focused.current)
  }, [events])
  return {
    onFocus({ target, currentTarget }: FocusEvent) {
      const id = resolveCalendarEventIdAtTarget(target)
      focused.current = id ? target : null
      if (!id) return
      const all = () => [...currentTarget.querySelectorAll('.fc-event')]
      const place = all().indexOf(target)
      rememberHeir(target, () => {
        return eventsOf(resolveItemId(id))[0] ?? all()[place] ?? all().at(-1) ?? null
      })
    },
    onBlur({ target }: FocusEvent) {
      // The browser tells this also while the event is being taken away.
      queueMicrotask(() => {
        if (target.isConnected && focused.current === target) focused.current = null
      })
    },
  }
}
