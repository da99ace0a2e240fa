// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, it, vi } from 'vitest'
import type { Item } from '../../shared/records'
import { useTreeStore } from '../projects'
import { areaOf } from '../shell'
import { TooltipProvider } from '../ui'
import { useBoardStore } from './board-store'
import { Card } from './cards/card'
import { card } from './testing'
import { useBoardViewModel } from './use-board-view-model'

import '../projects/area'

// React expects this flag wherever `act` is used outside a test library that sets it.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
// Runs after a failed case too, so a frozen clock does not leak into the next one.
afterEach(() => vi.useRealTimers())

const noIds = () => []

/**
 * Shows the filter's answer and the card side by side, because the two can differ for the same
 * task.
 */
function Board({ task }: { task: Item }) {
  const { passesFilters } = useBoardViewModel()
  return (
    <>
      <output>{passesFilters(task) && 'filtered'}</output>
      <Card
        item={task}
        zoneId="todo"
        isDone={false}
        projectColor={undefined}
        projectName={undefined}
        columnItemIds={noIds}
      />
    </>
  )
}

/**
 * Without a zone suffix the time is read as local, so the cases hold in whatever zone the tests
 * run.
 */
const at = (time: string) => new Date(`2026-03-${time}`)
const call = { all_day: false, scheduled_at: at('05T13:00').toISOString() }

/**
 * Subscribers are told although no field has changed.
 */
const refreshWithoutNews = () => useTreeStore.setState({})
const waitAMinute = () => vi.advanceTimersByTime(60_000)

// In the middle case the 13:00 call is late by 15:00, yet the date is the same: the card turns red
// while the filter keeps its earlier answer.
it.each([
  ['overnight', { due_date: '2026-03-05' }, '06T09:00', 'filtered', refreshWithoutNews],
  ['within the day', call, '05T15:00', '', refreshWithoutNews],
  ['while nobody does anything', { due_date: '2026-03-05' }, '06T00:00', 'filtered', waitAMinute],
])('a task becomes late %s on a board that stays open', async (_, due, later, filtered, pass) => {
  // setTimeout stays real, and the interval is faked so that waitAMinute can drive it. This has to
  // precede `listen`, or an interval started there would be a real one.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] })
  vi.setSystemTime(at('05T12:00'))
  useBoardStore.setState({ filters: { labels: [], priorities: [], due: ['overdue'] } })
  const stop = areaOf('projects')?.listen?.()
  const container = document.body.appendChild(document.createElement('div'))
  const root = createRoot(container)
  const task = card(due)
  await act(async () =>
    root.render(
      <TooltipProvider>
        <Board task={task} />
      </TooltipProvider>,
    ),
  )
  const shown = () => [
    container.querySelector('output')?.textContent,
    container.querySelector('.text-danger') !== null,
  ]
  expect(shown()).toEqual(['', false])
  // Moves the clock without firing any timer; only `pass` gives the board a reason to look again.
  vi.setSystemTime(at(later))
  await act(async () => pass())
  expect(shown()).toEqual([filtered, true])
  await act(async () => root.unmount())
  stop?.()
})
