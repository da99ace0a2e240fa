// @vitest-environment jsdom
import { Calendar } from '@fullcalendar/core'
import dayGridPlugin from '@fullcalendar/daygrid'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useAppStore } from '../../shell'
import { followClock } from './tree-store'

// Faking the timers replaces Date as well, so setSystemTime can move the clock without letting any
// timer run.
beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

it('shows the new day in the calendar a minute after the computer has slept over midnight', async () => {
  vi.setSystemTime('2026-12-30T22:30:00')
  useAppStore.setState({ storageLocked: true })
  const stop = followClock()
  const place = document.createElement('div')
  const calendar = new Calendar(place, { plugins: [dayGridPlugin], initialView: 'dayGridMonth' })
  calendar.render()
  const marked = () => place.querySelector('.fc-day-today')?.getAttribute('data-date')
  expect(marked()).toBe('2026-12-30')

  // No timer goes on meanwhile.
  vi.setSystemTime('2026-12-31T08:00:00')
  // One minute is the period of followClock's interval. At its tick the date no longer equals the
  // day it remembers, so it sends `visibilitychange`, and the calendar moves its mark.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(marked()).toBe('2026-12-31')
  calendar.destroy()
  stop()
})
