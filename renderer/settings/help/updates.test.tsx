// @vitest-environment jsdom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { UpdateStatus } from '../../../shared/channels/app'
import { useUpdateStore } from '../../shell'
import { connectPage } from '../../shell/testing'
import { useToastStore } from '../../ui'
import { UpdateBanner } from './update-banner'
import { UpdateCheck } from './update-check'

// Tells React that updates run inside `act`; without it React warns that the environment is not
// set up for that.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

let root: Root
let page: ReturnType<typeof connectPage>

beforeEach(async () => {
  // Lets a test jump over the 25 seconds of a check without an answer.
  vi.useFakeTimers()
  // Only 'settings:get' has an answer with content. The commands for updates change nothing by
  // themselves, so the tests send the statuses through `tell`.
  page = connectPage(channel => (channel === 'settings:get' ? { updateMode: 'check' } : undefined))
  // The store outlives a test. `true` replaces its state instead of merging, so that a dismissed
  // banner or a ready version doesn't leak into the next one.
  useUpdateStore.setState(useUpdateStore.getInitialState(), true)
  useToastStore.setState({ toasts: [] })
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
afterEach(async () => {
  // Unmounting comes first, so that effect cleanups still find the fake timers they were set with.
  await act(async () => root.unmount())
  document.body.replaceChildren()
  vi.useRealTimers()
})

/**
 * The store takes the statuses one after another, while React renders after the loop. A test that
 * needs a render in between calls this twice.
 */
const tell = (...statuses: UpdateStatus[]) =>
  act(async () => {
    for (const status of statuses) useUpdateStore.getState().setStatus(status)
  })
/**
 * The close button holds only an icon, so it is found by its label and the others by their text.
 */
const button = (name: string) =>
  [...document.querySelectorAll('button')].find(
    each => each.textContent === name || each.getAttribute('aria-label') === name,
  )
/**
 * A missing or disabled button makes this do nothing, so it is the expectation after the click
 * that notices it.
 */
const click = (name: string) => act(async () => button(name)?.click())
const text = () => document.body.textContent ?? ''
const toasts = () => useToastStore.getState().toasts.map(({ message }) => message)

/**
 * By default nobody has asked for an install on quit, so the banner still offers it.
 */
const ready = (version: string, installOnQuit = false) =>
  ({ phase: 'ready', version, installOnQuit }) as const
/**
 * By default the user has to act, which is the case the banner is for.
 */
const available = (version: string, requiresAction = true) =>
  ({ phase: 'available', version, requiresAction }) as const

describe('the banner', () => {
  beforeEach(() => act(async () => root.render(<UpdateBanner />)))

  it('comes back for another version only', async () => {
    await tell(available('1.1.0'))
    expect(text()).toContain('Доступно обновление 1.1.0')
    await click('Позже')
    // The same version found by another check: the dismissal holds.
    await tell({ phase: 'checking' }, available('1.1.0'))
    expect(text()).toBe('')
    // The number is unchanged, but going from available to ready is news, so the banner returns.
    await tell(ready('1.1.0'))
    expect(text()).toContain('Готово обновление 1.1.0')
    await click('Позже')
    // Neither the agreed install nor an error brings back a banner dismissed for this ready
    // version.
    await tell(ready('1.1.0', true), { phase: 'error', message: 'Нет сети' })
    expect(text()).toBe('')
    await tell(ready('1.2.0'))
    expect(text()).toContain('Готово обновление 1.2.0')
  })

  it('shows nothing of a version that comes by itself', async () => {
    // The second status needs no action from the user, and it takes back the offer made by the
    // first.
    await tell(available('1.1.0'), available('1.1.0', false))
    expect(text()).toBe('')
  })

  it('goes when the backend agrees to install at the exit, and asks again when it refuses', async () => {
    await tell({ phase: 'error', message: 'Нет сети' }, ready('1.1.0'))
    await click('При выходе')
    expect(button('При выходе')?.disabled).toBe(true)
    // This error is newer than the wish, so it counts as a refusal and the button can be pressed
    // again.
    await tell({ phase: 'error', message: 'Нет места' })
    expect(button('При выходе')?.disabled).toBe(false)
    // The refusal is still the current status here. It is the one stored with the new wish, so it
    // doesn't refuse that wish too.
    await click('При выходе')
    await tell(ready('1.1.0', true))
    expect(text()).toBe('')
    // One toast in all: the refused wish said nothing, and the agreed one spoke once.
    expect(toasts()).toEqual(['Обновление установится при следующем выходе'])
  })
})

describe('the check for updates', () => {
  beforeEach(() => act(async () => root.render(<UpdateCheck />)))

  it('is not waited for without end', async () => {
    await click('Проверить обновления')
    expect(page.sent.at(-1)?.channel).toBe('app:check-for-update')
    expect(button('Проверить обновления')?.disabled).toBe(true)
    // Exactly the length of the wait, so the timer of `useCheck` fires here.
    await act(async () => vi.advanceTimersByTime(25_000))
    expect(text()).toContain('Проверка заняла слишком долго')
    expect(button('Проверить обновления')?.disabled).toBe(false)
    // An answer that comes after the wait still counts and replaces the hint about the stall.
    await tell({ phase: 'up-to-date' })
    expect(text()).toContain('У вас последняя версия')
  })

  it('keeps what is ready while it fails or is handed over', async () => {
    await tell(ready('1.1.0'), { phase: 'error', message: 'Нет сети' })
    expect(text()).toContain('Нет сети')
    // An error leaves the install button usable, so the user can try again.
    expect(button('Перезапустить и установить')?.disabled).toBe(false)
    await tell({ phase: 'staging', version: '1.1.0', stale: true })
    expect(text()).toContain('ответа нет')
    // A stale hand-over is still a hand-over: the hint turns into an error, but the button stays
    // disabled.
    expect(button('Перезапустить и установить')?.disabled).toBe(true)
  })

  it('puts back the way of updating when it can not be stored', async () => {
    // Looks the checked radio up at each call. The text of its label holds the name of the mode
    // followed by its hint, so the test matches only the beginning.
    const chosen = () =>
      document.querySelector<HTMLInputElement>('input:checked')?.closest('label')?.textContent
    page.failing.add('settings:save')
    // The first radio is 'auto', while the stored mode is 'check'. The failing save has to bring
    // the selection back to 'check'.
    const [automatic] = document.querySelectorAll('input')
    await act(async () => automatic?.click())
    expect(chosen()).toMatch(/^Только проверять/)
    expect(toasts()).toEqual(['Не удалось сохранить режим обновлений'])
  })
})
