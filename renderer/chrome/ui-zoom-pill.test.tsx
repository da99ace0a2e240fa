// @vitest-environment jsdom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, expect, it, vi } from 'vitest'
import { connectPage } from '../shell/testing'
import { TooltipProvider, useToastStore } from '../ui'
import { UiZoomPill } from './ui-zoom-pill'

// React expects this flag where `act` is used and warns without it.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

/**
 * Kept outside the tests so that `afterEach` can unmount the last one mounted, which also ends its
 * listeners.
 */
let root: Root | undefined
afterEach(() => act(() => root?.unmount()))

// The settings arrive when `tell` is called.
async function show(uiZoom?: number) {
  // Does nothing at first, but the promise below runs its callback at once, so `tell` already
  // finds the real resolver.
  let answer = (_settings: object) => {}
  const settings = new Promise<object>(resolve => {
    answer = resolve
  })
  // Only the settings are held back; other channels are answered with `undefined`.
  const page = connectPage(channel => (channel === 'settings:get' ? settings : undefined))
  const place = document.createElement('div')
  const mounted = createRoot(place)
  root = mounted
  await act(async () =>
    mounted.render(
      <TooltipProvider>
        <UiZoomPill />
      </TooltipProvider>,
    ),
  )
  return {
    page,
    // A function, so that each call reads the page as it is by then.
    text: () => place.textContent,
    tell: () => act(async () => answer({ uiZoom })),
    push: (factor: number) =>
      act(async () => page.listeners.get('ui:zoom-changed')?.({ factor } as never)),
    click: () => act(async () => place.querySelector('button')?.click()),
  }
}

it.each([
  [undefined, ''],
  [1, ''],
  [0.67, '67 %'],
  [1.27, '125 %'],
])('shows a stored zoom of %s as "%s"', async (uiZoom, text) => {
  const pill = await show(uiZoom)
  await pill.tell()
  expect(pill.text()).toBe(text)
})

it('does not go back to the settings once the backend has pushed a newer zoom', async () => {
  const pill = await show(1.5)
  // The push comes before the answer, so the stored 1.5 arrives late and must not replace 0.8.
  await pill.push(0.8)
  await pill.tell()
  expect(pill.text()).toBe('80 %')
})

it('goes when the window really has its normal size again, not when that is asked for', async () => {
  const pill = await show(1.5)
  await pill.tell()
  await pill.click()
  expect(pill.page.sent.at(-1)).toEqual({ channel: 'settings:save', payload: { uiZoom: 1 } })
  expect(pill.text()).toBe('150 %')
  await pill.push(1)
  expect(pill.text()).toBe('')
})

it('tells when the zoom could not be saved', async () => {
  const pill = await show(1.5)
  await pill.tell()
  pill.page.failing.add('settings:save')
  await pill.click()
  expect(useToastStore.getState().toasts.at(-1)).toMatchObject({
    message: 'Не удалось сохранить масштаб интерфейса',
    level: 'error',
  })
  expect(pill.text()).toBe('150 %')
})
