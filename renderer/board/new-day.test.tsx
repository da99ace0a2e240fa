// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, it, vi } from 'vitest'
import type { Item } from '../../shared/records'
import { useTodayStore } from '../projects'
import { TooltipProvider } from '../ui'
import { useBoardStore } from './board-store'
import { Card } from './cards/card'
import { card } from './testing'
import { useBoardViewModel } from './use-board-view-model'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
afterEach(() => vi.useRealTimers())

const noIds = () => []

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

const at = (time: string) => new Date(`2026-03-${time}`)
const call = { all_day: false, scheduled_at: at('05T13:00').toISOString() }

it.each([
  ['overnight', { due_date: '2026-03-05' }, '06T09:00', 'filtered'],
  ['within the day', call, '05T15:00', ''],
])('a task becomes late %s on a board that stays open', async (_name, due, later, filtered) => {
  vi.useFakeTimers({ toFake: ['Date'] })
  vi.setSystemTime(at('05T12:00'))
  useBoardStore.setState({ filters: { labels: [], priorities: [], due: ['overdue'] } })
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
  vi.setSystemTime(at(later))
  // A refresh that brings nothing new.
  await act(async () => useTodayStore.setState({}))
  expect(shown()).toEqual([filtered, true])
  await act(async () => root.unmount())
})
