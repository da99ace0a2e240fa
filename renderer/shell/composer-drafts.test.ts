// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import { addToComposerDraft, areComposerDraftsKept, keepComposerDrafts } from './composer-drafts'
import { connectPage } from './testing'

it('counts what was begun as kept only when the store has it', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const page = connectPage(() => undefined)
  const keep = async () => {
    keepComposerDrafts()
    await new Promise(resolve => setTimeout(resolve))
    return areComposerDraftsKept()
  }
  addToComposerDraft('chat', 'Позвонить')
  page.failing.add('session:keep-place')
  expect(await keep()).toBe(false)
  page.failing.clear()
  expect(await keep()).toBe(true)
  expect(page.sent.at(-1)?.payload).toMatchObject({ text: '{"chat":"Позвонить"}' })
})
