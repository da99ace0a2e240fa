// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { startTestBackend, type TestBackend } from '../../../backend/testing'
import { textMark } from '../../../shared/text/text-mark'
import { useItemsStore } from '../../items'
import { connectPage } from '../../shell/testing'
import { fitNoteHistoryPersistWindow } from './persist-window'
import {
  dropNoteHistoryAfterIrreversibleEdit,
  getNoteHistory,
  loadPersistedEditorHistory,
  persistWaitingHistories,
  setCodeHistory,
  setNoteHistory,
} from './undo-cache'

const history = (htmls: readonly string[], pointer: number) => ({
  stack: htmls.map(html => ({ html, selection: null })),
  pointer,
})

describe('the part that is kept', () => {
  const whole = history([...'abcde'], 2)
  // One-letter texts make all entries equally long: 29 characters each.
  const entry = JSON.stringify(whole.stack[0]).length
  // The 24 are the 23 characters of the empty wrapper and one digit for the pointer; the rest are
  // the entries and the commas between them. Five entries take 24 + 145 + 4 = 173.
  const sizeOf = (entries: number) => 24 + entries * entry + entries - 1
  // In the second row the limit is 143: from 'c' the window grows back to 'a' at 113, then forward
  // to 'd' at 143, and 'e' no longer fits.
  it.each([
    ['everything that fits', 2, sizeOf(5), 'abcde'],
    ['what undo needs before what redo needs', 2, sizeOf(4), 'abcd'],
    ['the newest of what undo needs', 2, sizeOf(2), 'bc'],
    ['what redo needs when there is nothing to undo', 0, sizeOf(3), 'abc'],
    ['nothing when the current entry is too large', 2, sizeOf(1) - 1, undefined],
  ])('is %s', (_name, pointer, limit, kept) => {
    const fitted = fitNoteHistoryPersistWindow({ ...whole, pointer }, limit)
    expect(fitted?.stack.map(({ html }) => html).join('')).toBe(kept)
    if (!fitted) return
    // The pointer counts from the start of the window: for 'bc' it is 1 and still names 'c'.
    expect(fitted.stack[fitted.pointer]).toEqual(whole.stack[pointer])
    expect(JSON.stringify(fitted).length).toBeLessThanOrEqual(limit)
  })
})

describe('over restarts', () => {
  let backend: TestBackend
  let id: string
  beforeEach(() => {
    backend = startTestBackend()
    connectPage((channel, payload) => backend.request(channel, payload))
    const fields = { type: 'note', title: 'Заметки', project_id: backend.projectId } as const
    const item = backend.invoke('items:create', fields)
    // The lock is looked up in this store when a history is written out.
    useItemsStore.setState({ items: [item] })
    id = item.id
  })
  afterEach(() => backend.close())
  // Without the flush the load would be answered from the waiting histories in memory and prove
  // nothing about the backend.
  const stored = () => {
    persistWaitingHistories()
    return loadPersistedEditorHistory(id)
  }

  it('keeps the newest fifty entries', async () => {
    const htmls = Array.from({ length: 60 }, (_, index) => String(index))
    setNoteHistory(id, history(htmls, 59))
    const kept = await stored()
    // Ten of the 60 go from the front, so pointer 59 becomes 49.
    expect(kept).toEqual({ kind: 'note', state: history(htmls.slice(10), 49) })
    expect(getNoteHistory(id)?.stack).toHaveLength(60)
  })

  it('keeps no older history when the new one is too large', async () => {
    setCodeHistory(id, { doc: 'a' })
    // The small history has to be stored first, or the null below would show no clearing.
    expect(await stored()).not.toBeNull()
    setCodeHistory(id, { doc: 'a'.repeat(4_194_305) })
    expect(await stored()).toBeNull()
  })

  it('brings back nothing that was made unreadable right after', async () => {
    setNoteHistory(id, history(['тайна'], 0))
    // Comes while the write still waits, so that write has to be called off too.
    dropNoteHistoryAfterIrreversibleEdit(id)
    expect(await stored()).toBeNull()
  })

  // 300,000 characters exceed the 262,144 that are stored as they are, so the backend gets a mark
  // in place of the long text.
  it.each([
    ['', 'a', { doc: 'a' }],
    [', a long text by its mark', 'a'.repeat(300_000), { docMark: textMark('a'.repeat(300_000)) }],
  ])('is there at once, and stored before the window closes%s', async (_name, doc, kept) => {
    setCodeHistory(id, { doc })
    expect(await loadPersistedEditorHistory(id)).toMatchObject({ state: { doc } })
    expect(await stored()).toMatchObject({ state: kept })
  })

  it('sends none of a page with a lock', async () => {
    useItemsStore.setState(({ items }) => ({
      items: items.map(each => ({ ...each, locked: true })),
    }))
    setNoteHistory(id, history(['тайна'], 0))
    expect(await stored()).toBeNull()
  })
})
