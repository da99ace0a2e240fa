// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { startTestBackend } from '../../../backend/testing'
import type { LlmTestReply } from '../../../shared/channels/settings'
import { connectPage } from '../../shell/testing'
import { TooltipProvider } from '../../ui'
import { changeSettings, draftOf, readSettings, useDraft } from '../draft'
import { ConnectionTab } from './connection-tab'

// Tells React that act is used here, so it doesn't warn about updates.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
// jsdom doesn't implement it, and a call would throw.
Element.prototype.scrollIntoView = () => {}

function Tab() {
  const settings = draftOf(useDraft())
  return settings && <ConnectionTab settings={settings} change={changeSettings} leave={vi.fn()} />
}

it('a model that one writes while the server is asked stays, and so does its field', async () => {
  const backend = startTestBackend()
  // Replaced by the resolver of the pending request, so the test decides when the server answers.
  let answer = (_reply: LlmTestReply) => {}
  connectPage((channel, payload) =>
    channel === 'settings:test-llm'
      ? new Promise(resolve => (answer = resolve))
      : backend.request(channel, payload),
  )
  // Without a draft the Tab renders nothing, so the settings are read first.
  await readSettings()
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  await act(async () =>
    root.render(
      <TooltipProvider>
        <Tab />
      </TooltipProvider>,
    ),
  )
  const test = [...document.querySelectorAll('button')].find(
    button => button.textContent === 'Тест соединения',
  )
  await act(async () => test?.click())
  const field = document.querySelector<HTMLInputElement>('input[aria-label="Модель"]')
  await act(async () => {
    field?.focus()
    // The setter of the prototype goes around the one React puts on the element to track its
    // value. With a plain assignment React would see no change and skip the input event.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, 'своя')
    field?.dispatchEvent(new Event('input', { bubbles: true }))
  })
  // Now a list arrives that would turn the field into a select, along with a model that differs
  // from the typed one.
  await act(async () => answer({ ok: true, models: ['small', 'large'], modelUsed: 'small' }))
  expect(document.activeElement).toBe(field)
  expect(field?.value).toBe('своя')

  await act(async () => field?.blur())
  // An input's value isn't part of textContent, so finding the word shows that the select has
  // taken over and still displays the typed model, though the list lacks it.
  expect(document.body.textContent).toContain('своя')
  await act(async () => root.unmount())
  await backend.close()
})
