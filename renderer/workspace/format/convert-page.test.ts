// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startTestBackend, type TestBackend } from '../../../backend/testing'
import { useConfirmStore } from '../../shell'
import { connectPage } from '../../shell/testing'
import { useToastStore } from '../../ui'
import { useEditorStore } from '../editor-store'
import { openNoteEditor } from '../open/open-item'
import { registerPaneApi } from '../save/pane-registry'
import { switchPageFormat } from './convert-page'

/**
 * The getter itself is kept, so each call reads the store as it stands then and not a copy from
 * the start.
 */
const editor = useEditorStore.getState
const toasts = () => useToastStore.getState().toasts.map(({ message }) => message)
let backend: TestBackend
let page: ReturnType<typeof connectPage>
let id: string

beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  backend = startTestBackend()
  page = connectPage((channel, payload) => backend.request(channel, payload))
  useToastStore.setState({ toasts: [] })
  const { projectId: project_id } = backend
  const draft = { type: 'note', title: 'Т', project_id, prepend_note_date: false } as const
  id = backend.invoke('items:create', draft).id
  await openNoteEditor(id)
})
afterEach(async () => {
  // A pane left registered would write its text into the store again at the next test's flush.
  registerPaneApi('primary', null)
  editor().closeAllTabs()
  await backend.close()
  vi.restoreAllMocks()
})

const stored = () => backend.invoke('items:get', { id })

it('converts what the editor holds at that moment', async () => {
  // Plays the part of a shown editor whose last typing has not reached the store. The switch
  // flushes the panes before it reads the tab, so the backend must get this text.
  registerPaneApi('primary', {
    flushToStore: () => editor().updateTabBody(id, '<p>только что</p>'),
  })
  await switchPageFormat(id, 'text')
  expect(stored()).toMatchObject({ body: 'только что', body_format: 'text' })
  expect(editor().tabs[0]).toMatchObject({ body: 'только что', viewMode: 'code', dirty: false })
})

it('leaves a page alone that could not be saved', async () => {
  // With the save refused, the conversion must not be asked for: the backend would convert the
  // older stored text, and the typing would be lost.
  page.failing.add('items:update')
  editor().updateTabBody(id, '<p>не сохранено</p>')
  await switchPageFormat(id, 'text')
  expect(toasts()).toEqual(['Не удалось преобразовать страницу'])
  expect(stored()?.body_format).not.toBe('text')
  expect(editor().tabs[0]).toMatchObject({ body: '<p>не сохранено</p>', viewMode: 'rich' })
})

it('names what would be lost, and does nothing unless the user agrees', async () => {
  editor().updateTabBody(id, '<table><tr><td><p>а</p></td></tr></table>')
  // Not awaited yet, as the promise settles only after the question is answered below.
  const conversion = switchPageFormat(id, 'text')
  const message = () => useConfirmStore.getState().request?.message
  // What finds it is loaded first.
  await expect.poll(message).toContain('Будут потеряны: 1 таблица.')
  // Null is no agreement: only true lets the conversion go on.
  useConfirmStore.getState().resolve(null)
  await conversion
  expect(page.sent.map(({ channel }) => channel)).not.toContain('items:convert-format')
})
