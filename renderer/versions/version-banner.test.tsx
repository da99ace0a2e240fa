// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { connectPage } from '../shell/testing'
import { useToastStore } from '../ui'
import { VersionCheckoutBanner } from './version-banner'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

it('offers the newer text until somebody is there, when another computer went on from an older one', async () => {
  vi.useFakeTimers()
  const answers: Record<string, unknown> = {
    'versions:checkout-state': {
      activeVersionId: 'older',
      activeCreatedAt: '2026-03-05T10:00:00.000Z',
      activeLabel: null,
      headVersionId: 'newer',
    },
    'versions:list': [{ id: 'theirs', kind: 'auto' }, { id: 'newer' }, { id: 'older' }],
  }
  const page = connectPage(channel => answers[channel])
  const root = createRoot(document.createElement('div'))
  await act(async () => root.render(<VersionCheckoutBanner itemId="n_1" />))
  answers['versions:checkout-state'] = null
  await act(async () => page.listeners.get('items:changed')?.({} as never))
  const pass = () => act(async () => vi.advanceTimersByTimeAsync(60_000))
  await pass()
  expect(useToastStore.getState().toasts).toHaveLength(1)
  window.dispatchEvent(new Event('pointermove'))
  await pass()
  expect(useToastStore.getState().toasts).toHaveLength(0)
  await act(async () => root.unmount())
  vi.useRealTimers()
})
