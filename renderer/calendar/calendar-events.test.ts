// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest'
import { connectPage } from '../shell/testing'
import { loadEvents, useCalendarEvents } from './calendar-events'
import type { CalendarScope } from './calendar-scope'

// The zone is set through the environment, so it has to be put back for whatever runs next.
afterEach(() => vi.unstubAllEnvs())

// The grid works out the hours of a list when it gets it.
it('gives the grid a new list only for other events, or in another time zone', async () => {
  // Each read spreads this into a new object, so the lists can only be matched by content.
  const call = { id: 't_1', title: 'Созвон', type: 'task', all_day: false }
  connectPage(() => [{ ...call, scheduled_at: '2026-03-05T10:00:00.000Z' }])
  const read = async () => {
    const scope = { key: 'p', projectIds: ['p'] } as unknown as CalendarScope
    await loadEvents({ from: '2026-03-02', toExclusive: '2026-03-09' }, scope)
    return useCalendarEvents.getState().events
  }
  vi.stubEnv('TZ', 'Europe/Moscow')
  const shown = await read()
  expect(shown).toHaveLength(1)
  expect(await read()).toBe(shown)
  // On that day 10:00 UTC is 13:00 in Moscow but 11:00 in Berlin.
  vi.stubEnv('TZ', 'Europe/Berlin')
  expect(await read()).not.toBe(shown)
})
