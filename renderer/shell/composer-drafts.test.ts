// @vitest-environment jsdom
import { act, createElement } from 'react'
import { createRoot } from 'react-dom/client'
import { beforeEach, expect, it, vi } from 'vitest'
import { connectPage } from './testing'

// Without this flag React warns that the environment isn't set up for `act`.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

/**
 * Stands for the store that the windows of one test share; emptied before each test.
 */
let stored: Record<string, string>

beforeEach(() => {
  stored = {}
})

// Its own copy of the program, over the one store.
async function openWindow() {
  // The next import then runs the modules anew, so each window has its own drafts and timer.
  vi.resetModules()
  const page = connectPage((channel, payload) => {
    // A copy, so that a window holds what was stored when it read, not what others write later.
    if (channel === 'session:places') return { ...stored }
    const { key, text } = payload as { key: string; text: string }
    stored[key] = text
  })
  const drafts = await import('./composer-drafts')
  const { readPlaces } = await import('./places')
  await readPlaces()
  const read = async (name: string) => {
    const place = document.createElement('div')
    await act(async () =>
      createRoot(place).render(createElement(Field, { name, useDraft: drafts.useComposerDraft })),
    )
    return place.textContent
  }
  return { ...drafts, page, read }
}

interface FieldProps {
  name: string
  useDraft: typeof import('./composer-drafts').useComposerDraft
}

const Field = ({ name, useDraft }: FieldProps) => useDraft(name).draft

it('keeps what was begun in two windows, whichever of them goes last', async () => {
  const one = await openWindow()
  const other = await openWindow()
  // Both windows have read an empty store by now; if either wrote all drafts as one record, the
  // later one would erase the other's.
  one.addToComposerDraft('chat', 'вопрос')
  other.addToComposerDraft('board', 'задача')
  one.keepComposerDrafts()
  other.keepComposerDrafts()
  const { read } = await openWindow()
  expect([await read('chat'), await read('board')]).toEqual(['вопрос', 'задача'])
})

it('keeps what was begun also when the window goes without a word', async () => {
  const one = await openWindow()
  vi.useFakeTimers()
  one.addToComposerDraft('chat', 'воп')
  // The first letters start the timer and later ones don't restart it: 900 + 100 reaches the 1000
  // ms, and the letters typed at 900 are stored too.
  vi.advanceTimersByTime(900)
  one.addToComposerDraft('chat', 'рос')
  vi.advanceTimersByTime(100)
  vi.useRealTimers()
  const { read } = await openWindow()
  expect(await read('chat')).toBe('вопрос')
})

it('counts what was begun as kept only when the store has it', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { addToComposerDraft, areComposerDraftsKept, keepComposerDrafts, page } = await openWindow()
  const keep = async () => {
    keepComposerDrafts()
    // A turn of the event loop lets the promises of the write settle before the flag is read.
    await new Promise(resolve => setTimeout(resolve))
    return areComposerDraftsKept()
  }
  addToComposerDraft('chat', 'Позвонить')
  page.failing.add('session:keep-place')
  expect(await keep()).toBe(false)
  // After the failure the text still differs from what counts as kept, so the same call sends it
  // again.
  page.failing.clear()
  expect(await keep()).toBe(true)
  expect(Object.values(stored)).toEqual(['Позвонить'])
})
