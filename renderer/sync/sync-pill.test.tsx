// @vitest-environment jsdom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { connectPage } from '../shell/testing'
import { TooltipProvider } from '../ui'
import { SyncStatusPill } from './sync-pill'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

/**
 * Enabled, without an error and with nothing waiting, which syncHealth calls 'ok'.
 */
const calm = { enabled: true, lastError: null, outboxCount: 0, lastPushAt: '06:00:00' }
let tell: (status: object) => Promise<void>
let root: Root
beforeEach(async () => {
  // Has to come before the rendering, so that the timer of the pill is already a fake one.
  vi.useFakeTimers()
  const page = connectPage(() => calm)
  root = createRoot(document.body.appendChild(document.createElement('div')))
  await act(async () =>
    root.render(
      <TooltipProvider>
        <SyncStatusPill />
      </TooltipProvider>,
    ),
  )
  tell = status => act(async () => page.listeners.get('sync:status')?.(status as never))
})
afterEach(async () => {
  await act(async () => root.unmount())
  vi.useRealTimers()
})

const label = () => document.querySelector('button')?.textContent
const wait = (seconds: number) => act(async () => vi.advanceTimersByTime(seconds * 1000))

it('is quiet while edits go up, and tells when they do not', async () => {
  // Edits are pending for 45 seconds in all, but each upload changes lastPushAt and starts the 20
  // seconds anew, so 15 are never enough.
  for (const lastPushAt of ['06:00:10', '06:00:25', '06:00:40']) {
    await tell({ ...calm, outboxCount: 1, lastPushAt })
    await wait(15)
    expect(label()).toBe('Через облако')
  }
  // Now 25 seconds have passed since the last upload, and the pill speaks up.
  await wait(10)
  expect(label()).toBe('Отгрузка')
  await tell({ ...calm, lastPushAt: '06:01:10' })
  expect(label()).toBe('Через облако')
  // An error shows at once; only pending has to last.
  await tell({ ...calm, lastError: 'Нет сети', outboxCount: 1 })
  expect(label()).toBe('Ошибка')
})
