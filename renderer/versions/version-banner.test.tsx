// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { connectPage } from '../shell/testing'
import { useToastStore } from '../ui'
import { VersionCheckoutBanner } from './version-banner'

// React warns about updates wrapped in `act` unless this global is set.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

// The page has gone on from an older version, and the newer text is offered.
async function goneOn() {
  // Both checkouts share this time, so the banner's `when` stays the same whichever version is
  // shown.
  const checkout = { activeCreatedAt: '2026-03-05T10:00:00.000Z', activeLabel: null }
  // Newest first. The answers hold this very array, so what a test adds or removes later is in the
  // next `history:load`.
  const versions: { id: string; kind?: string }[] = ['theirs', 'newer', 'older'].map(id => ({ id }))
  const answers: Record<string, unknown> = {
    'versions:checkout-state': { ...checkout, activeVersionId: 'older', headVersionId: 'newer' },
    'history:load': { versions },
  }
  const page = connectPage(channel => {
    // A press on the offer therefore fails and leaves the page's version alone.
    if (channel === 'versions:activate') throw new Error('Version not found')
    return answers[channel]
  })
  const root = createRoot(document.createElement('div'))
  await act(async () => root.render(<VersionCheckoutBanner itemId="n_1" />))
  // Null stands for a page that has left its older version. The event carries no `items`, so the
  // banner also looks whether the newer text is back.
  const show = async (activeVersionId: string | null, headVersionId = 'theirs') => {
    answers['versions:checkout-state'] = activeVersionId && {
      ...checkout,
      activeVersionId,
      headVersionId,
    }
    await act(async () => page.listeners.get('items:changed')?.({} as never))
  }
  // Going from 'older' to null runs the banner's cleanup, which makes the offer.
  await show(null)
  return { root, show, versions }
}

/**
 * Twice the 30 seconds an offer lasts, so one that isn't held would be gone.
 */
const pass = () => act(async () => vi.advanceTimersByTimeAsync(60_000))
/**
 * Counts the buttons in toasts, so plain messages don't disturb the numbers.
 */
const offers = () => useToastStore.getState().toasts.flatMap(({ actions }) => actions ?? [])

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }))
afterEach(() => void vi.useRealTimers())

it('offers the newer text until somebody is there, when another computer went on from an older one', async () => {
  const { root } = await goneOn()
  await pass()
  expect(offers()).toHaveLength(1)
  vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  window.dispatchEvent(new Event('pointermove'))
  await pass()
  expect(offers()).toHaveLength(0)
  await act(async () => root.unmount())
})

it('offers no newer text any more that somebody has fetched himself, also when he writes on', async () => {
  const { root, show, versions } = await goneOn()
  expect(offers()).toHaveLength(1)
  await show('newer')
  expect(offers()).toHaveLength(0)
  // Writing on puts a version above the fetched one. Its offer must stay settled although 'newer'
  // is no longer the first.
  versions.unshift({ id: 'on' })
  await show(null)
  await pass()
  expect(offers()).toHaveLength(0)
  await act(async () => root.unmount())
})

it('offers no newer text any more that another window has brought back', async () => {
  const { root, show, versions } = await goneOn()
  // 'again' is named and has the same `text_key` as 'newer' (both undefined), which counts as
  // brought back.
  versions.unshift({ id: 'on' }, { id: 'again', kind: 'named' })
  await show(null)
  expect(offers()).toHaveLength(0)
  await act(async () => root.unmount())
})

it('still offers the newer text to whoever has only looked at another older version', async () => {
  const { root, show, versions } = await goneOn()
  // It has to be in the list, since an older version missing there counts as deleted.
  versions.push({ id: 'oldest' })
  await show('oldest')
  await show(null)
  expect(offers()).toHaveLength(1)
  await act(async () => root.unmount())
})

it.each(['newer', 'older'])('offers nothing again once the %s version is deleted', async gone => {
  const { root, versions } = await goneOn()
  versions.splice(
    versions.findIndex(({ id }) => id === gone),
    1,
  )
  // Only the banner is drawn, not the toasts, so the pressed one is dismissed by hand below.
  const [{ id = '' } = {}] = useToastStore.getState().toasts
  offers()[0]?.onClick()
  useToastStore.getState().dismiss(id)
  await pass()
  expect(offers()).toHaveLength(0)
  await act(async () => root.unmount())
})
