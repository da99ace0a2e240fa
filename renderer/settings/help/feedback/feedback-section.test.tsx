// @vitest-environment jsdom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { AppAbout } from '../../../../shared/channels/app'
import type { FeedbackSendResult } from '../../../../shared/channels/feedback'
import { connectPage } from '../../../shell/testing'
import { LocaleProvider, ThemeProvider } from '../../../ui'
import { FeedbackSection } from './feedback-section'

// Tells React that updates here run inside act; without it React warns about the environment.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
// jsdom has no matchMedia, so this stands in for it and reports that no query matches.
vi.stubGlobal('matchMedia', () => ({
  matches: false,
  addEventListener() {},
  removeEventListener() {},
}))
// jsdom doesn't implement scrollIntoView either, and a call would throw.
Element.prototype.scrollIntoView = () => {}

/**
 * The version reappears in the pattern that the first test expects in the report, so the two must
 * be changed together.
 */
const about: AppAbout = {
  appVersion: '1.2.3',
  packaged: true,
  shellVersion: '1.2.3',
  engineVersion: '120',
  runtimeVersion: '20',
  scriptEngineVersion: '11',
  platform: 'linux',
  osVersion: '6.1',
  arch: 'x64',
  autoUpdateSupported: false,
  dataFolder: '~/Zelkora',
  reports: { email: 'reports@example.org', canSend: true },
}

let root: Root
let page: ReturnType<typeof connectPage>
/**
 * Set when a report is sent. Calling it ends that sending, and a second report would replace it.
 */
let answer: (result: FeedbackSendResult) => void

beforeEach(async () => {
  // Plays the other side of the channels. The locale is ru, which is why the tests look for
  // Russian texts, and no mail client is found.
  page = connectPage(channel => {
    if (channel === 'settings:get') return { theme: 'light', uiLocale: 'ru' }
    if (channel === 'feedback:mail-status') return { state: 'absent' }
    // The promise stays open until settle is called, so that a test can type or close the form in
    // the middle of sending.
    if (channel === 'feedback:send') {
      return new Promise(resolve => {
        answer = resolve
      })
    }
    return null
  })
  root = createRoot(document.body.appendChild(document.createElement('div')))
  await show()
  // What was begun outlives the form, so text left by the test before would show up here. It is
  // cleared before each test.
  await write('')
})
afterEach(async () => {
  await act(async () => root.unmount())
  document.body.replaceChildren()
})

/**
 * Rendering again into the same root updates the form that is there. Passing null gives a build
 * without a reports address.
 */
const show = (reports = about.reports) =>
  act(async () =>
    root.render(
      <ThemeProvider>
        <LocaleProvider>
          <FeedbackSection about={{ ...about, reports }} />
        </LocaleProvider>
      </ThemeProvider>,
    ),
  )
const field = () => document.querySelector('textarea') as HTMLTextAreaElement
const text = () => document.body.textContent
/**
 * An ActionButton contains all its possible labels, so the text of the whole button would be
 * several of them run together. The one that isn't hidden is compared.
 */
const button = (name: string) =>
  [...document.querySelectorAll('button')].find(
    each => each.querySelector('[aria-hidden=false]')?.textContent === name,
  )
/**
 * A button that isn't found is passed over silently, so a wrong name shows up only in the
 * expectations that follow.
 */
const click = (name: string) => act(async () => button(name)?.click())
const settle = (result: FeedbackSendResult) => act(async () => answer(result))
const sentReports = () => page.sent.filter(({ channel }) => channel === 'feedback:send')

async function write(value: string) {
  await act(async () => {
    // React tracks the value through a setter of its own on the element. Going through the
    // prototype's setter gets past that, so React sees a difference when the event comes and calls
    // the change handler.
    Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')?.set?.call(
      field(),
      value,
    )
    // Must bubble, since React listens at the root and not at the field.
    field().dispatchEvent(new Event('input', { bubbles: true }))
  })
}

it('sends exactly what it shows, and is empty afterwards', async () => {
  await write(' \n ')
  expect(button('Отправить')?.disabled).toBe(true)
  await write('Не открылась схема')
  // Read before sending, because the payload is compared with the preview as it stood then.
  const shown = document.querySelector('pre')?.textContent
  expect(shown).toMatch(/^Не открылась схема\n\n--\nZelkora 1\.2\.3\n/)
  await click('Отправить')
  expect(sentReports().map(({ payload }) => payload)).toEqual([{ report: shown }])
  await settle({ ok: true })
  expect(field().value).toBe('')
  expect(text()).toContain('Отчёт отправлен. Спасибо!')
})

it('keeps what was written while it was being sent', async () => {
  await write('Первое')
  await click('Отправить')
  // Typed while the answer is still pending. Success may clear just the text that was sent, not
  // this longer one.
  await write('Первое, и ещё второе')
  await settle({ ok: true })
  expect(field().value).toBe('Первое, и ещё второе')
  expect(text()).toContain('форма успела измениться')
})

it('keeps the report when it could not be sent, and offers another way', async () => {
  await write('ok')
  await click('Отправить')
  await settle({ ok: false, kind: 'unknown' })
  expect(text()).toContain('отчёт мог и не дойти')
  expect(button('Написать письмом')).toBeDefined()
  expect(text()).toContain('Почтовый клиент в системе не найден')
  expect(field().value).toBe('ok')
  // The failure message belongs to the report that was tried, so editing the text takes it away.
  await write('ok!')
  expect(text()).not.toContain('отчёт мог и не дойти')
})

it('keeps what was begun when the form closes, also in the middle of sending', async () => {
  await write('Начато')
  await click('Отправить')
  // Unmounts the form but keeps the root, so the answer arrives with nobody there to take it. The
  // text must be back when the form is shown again.
  await act(async () => root.render(null))
  await settle({ ok: true })
  await show()
  expect(field().value).toBe('Начато')
})

// Without an address, copying is the way left, and it has to be enabled.
it('offers no sending to a build without an address', async () => {
  await show(null)
  await write('Не открылась схема')
  expect(button('Отправить')).toBeUndefined()
  expect(button('Прикрепить изображение')).toBeUndefined()
  expect(button('Скопировать отчёт')?.disabled).toBe(false)
  expect(text()).toContain('не указан адрес')
  expect(button('Написать письмом')).toBeUndefined()
})
