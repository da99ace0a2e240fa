// @vitest-environment jsdom
import { act, type ReactNode } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useAppStore, useBuildInfoStore } from '../../shell'
import { connectPage } from '../../shell/testing'
import { LocaleProvider, ModalShell, useToastStore } from '../../ui'
import { WhatsNewModal } from './whats-new'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

let root: Root
let page: ReturnType<typeof connectPage>
let changelogSeenVersion: string | undefined

beforeEach(() => {
  // Older than the running 0.1.0, so there is news to show unless a test says otherwise.
  changelogSeenVersion = '0.0.9'
  // The function reads the variable when it is called, so a test can still change it after this
  // setup and before it renders.
  page = connectPage(channel =>
    channel === 'settings:get'
      ? { uiLocale: 'ru', onboardingComplete: true, changelogSeenVersion }
      : undefined,
  )
  // The store is shared by the tests: an open settings window or an onboarding mark must not pass
  // from one to the next.
  useAppStore.setState(useAppStore.getInitialState(), true)
  useBuildInfoStore.setState({ appVersion: '0.1.0' })
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
afterEach(async () => {
  await act(async () => root.unmount())
  document.body.replaceChildren()
})

const show = (content: ReactNode) =>
  act(async () => root.render(<LocaleProvider>{content}</LocaleProvider>))
/**
 * An empty string means that no dialog is open.
 */
const dialog = () => document.querySelector('[role=dialog]')?.textContent ?? ''
const click = (name: string) =>
  act(async () =>
    [...document.querySelectorAll('button')].find(each => each.textContent === name)?.click(),
  )
/**
 * What was sent to be saved, in order; this is how the tests see whether a version was noted as
 * seen.
 */
const stamps = () =>
  page.sent.filter(({ channel }) => channel === 'settings:save').map(({ payload }) => payload)

it('tells what is new until the user has seen it, and leads to all notes', async () => {
  await show(<WhatsNewModal />)
  expect(dialog()).toContain('Zelkora обновлён до 0.1.0')
  // For Enter.
  expect(document.activeElement?.textContent).toBe('Понятно')
  // With the save failing, the card has to stay and a toast has to tell why.
  page.failing.add('settings:save')
  await click('Понятно')
  expect(dialog()).toContain('Zelkora обновлён')
  expect(useToastStore.getState().toasts).toHaveLength(1)
  page.failing.clear()
  // This button also notes the version before it leads on, so the card is gone and the help view
  // open after one click.
  await click('Журнал изменений')
  expect(dialog()).toBe('')
  // Only the last one is compared, since the failed try came before it.
  expect(stamps().at(-1)).toEqual({ changelogSeenVersion: '0.1.0' })
  expect(useAppStore.getState()).toMatchObject({ settingsOpen: true, helpInitialView: 'about' })
})

it('leaves the news for the next start when a dialog is open', async () => {
  const question = (
    <ModalShell open onClose={() => {}} title="Удалить?">
      {null}
    </ModalShell>
  )
  // Rendered on its own first, so that the question is already open when the card decides whether
  // to show.
  await show(question)
  await show(
    <>
      {question}
      <WhatsNewModal />
    </>,
  )
  expect(dialog()).toBe('Удалить?')
  // Nothing is noted as seen, which is what leaves the news due at the next start.
  expect(stamps()).toEqual([])
})

it('notes the version once it is known to whom was welcomed before', async () => {
  // No seen version is stored, and the session is marked as onboarded: the running version is
  // noted without a card.
  changelogSeenVersion = undefined
  useAppStore.getState().markOnboardedThisSession(true)
  await show(<WhatsNewModal />)
  expect(dialog()).toBe('')
  // Comparing the whole list also shows that it was saved once and not twice.
  expect(stamps()).toEqual([{ changelogSeenVersion: '0.1.0' }])
})
