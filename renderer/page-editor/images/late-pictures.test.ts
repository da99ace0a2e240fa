// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startTestBackend, type TestBackend } from '../../../backend/testing'
import { flushPendingEditorSaves, workspacePorts } from '../../shell'
import { connectPage } from '../../shell/testing'
import { useEditorStore } from '../../workspace'
import { connectWorkspace } from '../../workspace/save/install'
import { registerPaneApi } from '../../workspace/save/pane-registry'
import { openPage } from '../core/testing'
import { picturesArrived } from './arriving-pictures'

let backend: TestBackend
/**
 * Ends the wait that holds back 'attachments:save'. It is made anew for each test, so every test
 * begins with its picture still outside.
 */
let letIn: () => void
let id: string
// Done right before the next save arrives.
let beforeSave: (() => void) | null

beforeEach(async () => {
  // jsdom has no layout.
  Range.prototype.getClientRects = () => document.body.getClientRects()
  // jsdom does not implement decode, so this one resolves at once.
  HTMLImageElement.prototype.decode = async () => {}
  Range.prototype.getBoundingClientRect = () => document.body.getBoundingClientRect()
  backend = startTestBackend()
  beforeSave = null
  const isThere = new Promise<void>(resolve => (letIn = resolve))
  connectPage(async (channel, payload) => {
    if (channel === 'attachments:save') await isThere
    if (channel === 'items:update') {
      // Cleared after one run, so only the first update meets the hook and later ones pass
      // straight through.
      beforeSave?.()
      beforeSave = null
    }
    return backend.request(channel, payload)
  })
  connectWorkspace()
  const { projectId: project_id } = backend
  const page = { type: 'note', title: 'Т', project_id, prepend_note_date: false } as const
  id = backend.invoke('items:create', page).id
  await workspacePorts.openNoteEditor(id)
})
afterEach(() => {
  useEditorStore.getState().closeAllTabs()
  backend.close()
})

/**
 * Leaves the item with its text stored and its picture still on the way: the save of the picture
 * hangs until letIn, while the session is destroyed and the pending body is flushed.
 */
async function pasteAndLeave() {
  const onChange = (html: string) => useEditorStore.getState().updateTabBody(id, html)
  const session = openPage('', { itemId: id, events: { onChange } })
  const pixel = 'R0lGODlhAQABAAAAACwAAAAAAQABAAA='
  const html = `<p>Статья</p><img src="data:image/gif;base64,${pixel}">`
  session.view.pasteHTML(html, new Event('paste') as ClipboardEvent)
  session.destroy()
  await flushPendingEditorSaves()
}

/**
 * The flush after the arrival matters when the tab is still open: the picture is then written into
 * the tab's body first and reaches the backend only with the next save.
 */
async function storedWithPicture() {
  letIn()
  // As the end of the program does.
  await picturesArrived()
  await flushPendingEditorSaves()
  return backend.invoke('items:get', { id })?.body
}

// With 'tab' the tab stays open without a view, so the picture goes into the store; with 'page'
// the tab is closed too, so it goes into the stored item.
it.each(['tab', 'page'])(
  'a picture that comes when its %s was left is stored in it',
  async left => {
    await pasteAndLeave()
    if (left === 'page') useEditorStore.getState().closeTab(id)
    expect(await storedWithPicture()).toMatch(/Статья.*src="zelkora-attachment:/)
  },
)

it('a picture that comes leaves the other pages on screen alone', async () => {
  const flushToStore = vi.fn()
  registerPaneApi('secondary', { flushToStore })
  await pasteAndLeave()
  // Calls made while leaving do not count, only those that the arriving picture causes.
  flushToStore.mockClear()
  letIn()
  await picturesArrived()
  registerPaneApi('secondary', null)
  expect(useEditorStore.getState().tabs[0]?.body).toContain('src="zelkora-attachment:')
  expect(flushToStore).not.toHaveBeenCalled()
})

it('a picture comes into a page that was left while another window writes there', async () => {
  await pasteAndLeave()
  useEditorStore.getState().closeTab(id)
  // The other window's text is built from the body that still waits for its picture, so both
  // changes have to survive together.
  const body = backend.invoke('items:get', { id })?.body?.replace('</p>', '</p><p>Смета</p>')
  beforeSave = () => backend.request('items:update', { id, body }, 'other-window')
  expect(await storedWithPicture()).toMatch(/Статья.*Смета.*src="zelkora-attachment:/)
})
