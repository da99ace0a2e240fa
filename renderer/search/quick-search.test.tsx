// @vitest-environment jsdom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { SearchHit } from '../../shared/channels/search'
import { connectWorkspacePorts, registerArea, useAppStore } from '../shell'
import { connectPage } from '../shell/testing'
import { TooltipProvider } from '../ui'
import { QuickSearch } from './quick-search'
import { clearResults } from './search-requests'
import { useSearchStore } from './search-store'
// The search loads it by itself, but maybe after the last test.
import './results/search-results'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
// The test's document has no layout.
Element.prototype.scrollTo = () => {}
Element.prototype.scrollIntoView = () => {}
// Only its presence is asked for.
vi.stubGlobal(
  'ResizeObserver',
  class {
    observe() {}
    unobserve() {}
    disconnect() {}
  },
)

let root: Root
// The searches that wait for their answer, by their query.
let waiting: Map<string, { answer(hits: SearchHit[]): void; fail(): void }>
const openItem = vi.fn(() => true)

beforeEach(async () => {
  vi.useFakeTimers()
  openItem.mockClear()
  connectWorkspacePorts({ openItem })
  waiting = new Map()
  connectPage((channel, payload) => {
    if (channel === 'search:file-matches') return { files: [] }
    if (channel !== 'search:query') return null
    const { query } = payload as { query: string }
    return new Promise((answer, reject) => {
      waiting.set(query, { answer, fail: () => reject(new Error('')) })
    })
  })
  root = createRoot(document.body.appendChild(document.createElement('div')))
  useAppStore.setState({ searchOpen: true })
  await act(async () =>
    root.render(
      <TooltipProvider>
        <QuickSearch />
      </TooltipProvider>,
    ),
  )
})
afterEach(async () => {
  await act(async () => {
    root.unmount()
    clearResults()
  })
  document.body.replaceChildren()
  vi.useRealTimers()
})

const hit = (id: string): SearchHit => ({ kind: 'item', id, title: id, type: 'note' })

const type = (query: string) => act(async () => useSearchStore.getState().setQuery(query))
const pause = () => act(async () => void (await vi.advanceTimersByTimeAsync(200)))
const answerWith = (query: string, hits: SearchHit[]) =>
  act(async () => waiting.get(query)?.answer(hits))
const answer = (query: string, ...ids: string[]) => answerWith(query, ids.map(hit))

async function press(key: string) {
  const event = new KeyboardEvent('keydown', { key, bubbles: true })
  await act(async () => void document.querySelector('input')?.dispatchEvent(event))
}
const pressEnter = () => press('Enter')

it('opens what the newest query finds, however early Enter is pressed', async () => {
  await type('план')
  await pause()
  await answer('план', 'n_plan')
  await type('смета')
  await pressEnter()
  expect(openItem).not.toHaveBeenCalled()
  await answer('смета', 'n_budget')
  expect(openItem).toHaveBeenCalledExactlyOnceWith('n_budget', {
    beside: false,
    takesKeyboard: true,
  })
  expect(useAppStore.getState().searchOpen).toBe(false)
})

it.each([
  ['at the place that was found', false, { beside: false, revealQuery: 'планом' }],
  ['at its beginning, when its title was found', true, { beside: false }],
])('opens a page %s', async (_name, isInTitle, options) => {
  await type('план')
  await pause()
  await answerWith('план', [{ ...hit('n_plan'), excerpt: 'За [[планом]]', isInTitle }])
  await pressEnter()
  expect(openItem).toHaveBeenCalledExactlyOnceWith('n_plan', { ...options, takesKeyboard: true })
})

it.each([
  ['план', 'план| type:page'],
  ['план ', 'план | type:page'],
  ['type:task план', 'план| type:page'],
])('who presses a filter types on behind %j', async (query, expected) => {
  await type(query)
  const chips = [...document.querySelectorAll('button')]
  await act(async () => chips.find(({ textContent }) => textContent === 'Страницы')?.click())
  const { value, selectionStart } = document.querySelector('input')!
  expect(`${value.slice(0, selectionStart!)}|${value.slice(selectionStart!)}`).toBe(expected)
})

it('tells aloud which command Enter would run', async () => {
  const names = ['Новая схема', 'Новая задача']
  const palette = names.map(
    name => ({ id: name, group: 'create', title: () => name, run() {} }) as const,
  )
  registerArea({ id: 'items', palette })
  const told = () => document.querySelector('[role=status]')?.textContent
  await type('>нов')
  await press('ArrowDown')
  expect(told()).toBe('Результат 2 из 2: Новая задача')
  await type('>корзина')
  expect(told()).toBe('Команды не найдены')
})

it('opens nothing when the user types on after Enter', async () => {
  await type('план')
  await pressEnter()
  await type('план работ')
  await answer('план', 'n_plan')
  await pause()
  await answer('план работ', 'n_work')
  expect(openItem).not.toHaveBeenCalled()
})

it('says that texts of locked pages are left out, whichever project they are in', async () => {
  await type('план')
  await pause()
  await answer('план')
  expect(document.body.textContent).not.toContain('закрытых страниц')
  await answer('is:locked', 'n_locked')
  expect(document.body.textContent).toContain('закрытых страниц')
})

it('drops an answer that a newer one has overtaken', async () => {
  await type('план')
  await pause()
  await type('смета')
  await pause()
  await answer('смета', 'n_budget')
  await answer('план', 'n_plan')
  expect(useSearchStore.getState().results).toEqual([hit('n_budget')])
})

it('tells of a search that failed, and shows no older results for it', async () => {
  await type('план')
  await pause()
  await answer('план', 'n_plan')
  await type('смета')
  await pause()
  await act(async () => waiting.get('смета')?.fail())
  expect(document.body.textContent).toContain('Не удалось загрузить')
  expect(document.body.textContent).not.toContain('Ничего не найдено')
  await pressEnter()
  expect(openItem).not.toHaveBeenCalled()
})
