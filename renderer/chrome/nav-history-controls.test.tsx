// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { TooltipProvider } from '../ui'
import { type NavLocation, useNavHistoryStore } from '../workspace'
import { NavHistoryControls } from './nav-history-controls'

// React warns about updates wrapped in act unless this global is set.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

const at = (container: NavLocation['container'], title?: string): NavLocation => ({
  scope: { kind: 'all' },
  view: 'calendar',
  container,
  fullscreen: false,
  ...(title !== undefined && { title }),
})
/**
 * Oldest first, as the store keeps them. The title of the first is a mere blank, so its label has
 * to fall back to the untitled text.
 */
const entries = [
  at({ kind: 'connections', itemId: 'n_1', path: [], over: at({ kind: 'main' }) }, ' '),
  at({ kind: 'editor', itemId: 'd_1' }, 'Схема стеллажей'),
  at({ kind: 'main' }),
]

const place = document.body.appendChild(document.createElement('div'))
const root = createRoot(place)
const walk = { back: vi.fn(), jumpTo: vi.fn() }
const rows = () => [...document.querySelectorAll<HTMLElement>('[role=menuitemradio]')]
const backButton = () => place.querySelector<HTMLElement>('[aria-label="Назад"]')!
const fire = (type: string) =>
  act(async () => {
    backButton().dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true }))
  })

beforeEach(async () => {
  vi.useFakeTimers()
  // Has to come before the render, because the component reads back from the store while it
  // renders. The index in the middle leaves a step to go back to.
  useNavHistoryStore.setState({ entries, index: 1, ...walk })
  await act(async () =>
    root.render(
      <TooltipProvider>
        <NavHistoryControls />
      </TooltipProvider>,
    ),
  )
})
afterEach(async () => {
  // Unmounts while the fake timers are still in place, so that the cleanup clears a timer of the
  // same kind.
  await act(async () => root.render(null))
  vi.useRealTimers()
  vi.clearAllMocks()
})

it('lists where the user has been, the newest first, and leads there', async () => {
  await fire('contextmenu')
  expect(rows().map(row => row.textContent)).toEqual([
    'Календарь',
    'Схема стеллажей',
    'Связи: Без названия',
  ])
  expect(rows().map(row => row.ariaChecked)).toEqual(['false', 'true', 'false'])
  // The bottom row is the oldest entry, so its store index is 0 and not 2.
  await act(async () => rows()[2]?.click())
  expect(walk.jumpTo).toHaveBeenCalledWith(0)
})

it.each([
  ['a click goes back', 200, 1, 0],
  ['a long press only opens the list', 450, 0, 3],
])('%s', async (_case, pressMs, steps, listed) => {
  // Released after 200 ms, the timer is cancelled and the click goes back. At 450 ms it has fired,
  // so the click is swallowed and three rows are listed. The extra second shows that a cancelled
  // press opens nothing later.
  await fire('pointerdown')
  await act(async () => vi.advanceTimersByTime(pressMs))
  await fire('pointerup')
  await fire('click')
  await act(async () => vi.advanceTimersByTime(1000))
  expect(walk.back).toHaveBeenCalledTimes(steps)
  expect(rows()).toHaveLength(listed)
})
