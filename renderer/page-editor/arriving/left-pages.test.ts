// @vitest-environment jsdom
import { TextSelection } from 'prosemirror-state'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { startTestBackend, type TestBackend } from '../../../backend/testing'
import { flushPendingEditorSaves, workspacePorts } from '../../shell'
import { connectPage } from '../../shell/testing'
import { allArrived } from '../../transfer/on-its-way'
import { useEditorStore } from '../../workspace'
import { connectWorkspace } from '../../workspace/save/install'
import { registerPaneApi } from '../../workspace/save/pane-registry'
import { openPage } from '../editor/testing'
import { placeInOrder } from './files'
import { fileBlockActions } from './linked-files'

/**
 * Requests on these channels wait for letIn, so a test can leave the page while its file, picture
 * or diagram is still on its way.
 */
const SLOW = new Set(['attachments:save', 'files:attach', 'files:pickLink', 'items:create'])

let backend: TestBackend
let letIn: () => void
let id: string
// Done right before the next save arrives.
let beforeSave: (() => void) | null

beforeEach(async () => {
  // jsdom has no layout.
  Range.prototype.getClientRects = () => document.body.getClientRects()
  HTMLImageElement.prototype.decode = async () => {}
  Range.prototype.getBoundingClientRect = () => document.body.getBoundingClientRect()
  backend = startTestBackend()
  beforeSave = null
  // The executor runs at once, so letIn is set before any request can wait. Each test gets a new
  // gate; once opened, it holds nothing back for the rest of that test.
  const isThere = new Promise<void>(resolve => (letIn = resolve))
  connectPage(async (channel, payload) => {
    if (SLOW.has(channel)) await isThere
    if (channel === 'files:pickLink') return { id: 'f_1', item_id: id, name: 'смета.pdf' }
    if (channel === 'items:update') {
      // Runs once, between the moment a page is read and the moment its save reaches the backend,
      // which is where another window's write does the most harm.
      beforeSave?.()
      beforeSave = null
    }
    const answer = backend.request(channel, payload)
    // On its way back, other requests set out.
    await new Promise(resolve => setTimeout(resolve))
    return answer
  })
  connectWorkspace()
  const { projectId: project_id } = backend
  const page = { type: 'note', title: 'Т', project_id, prepend_note_date: false } as const
  // Asks the backend directly. Through the connected page, 'items:create' would wait for letIn,
  // which no test has called yet.
  id = backend.invoke('items:create', page).id
  await workspacePorts.openNoteEditor(id)
})
afterEach(async () => {
  useEditorStore.getState().closeAllTabs()
  await backend.close()
})

/**
 * Leaves the page while its pictures are still held back. The flush stores the text with their
 * placeholders: a picture finds its place by the token in there, and a text without that token is
 * left as it is.
 */
async function pasteAndLeave(pictures = 1) {
  const onChange = (html: string) => useEditorStore.getState().updateTabBody(id, html)
  const session = openPage('', { itemId: id, events: { onChange } })
  const pixel = 'R0lGODlhAQABAAAAACwAAAAAAQABAAA='
  const image = `<img src="data:image/gif;base64,${pixel}">`
  const html = `<p>Статья</p>${image.repeat(pictures)}`
  session.view.pasteHTML(html, new Event('paste') as ClipboardEvent)
  session.destroy()
  await flushPendingEditorSaves()
}

/**
 * The order counts: the gate opens, what arrives is written into the open tab or the stored page,
 * and only then does the flush bring a tab's text to the backend, where it is read.
 */
async function storedWithPicture() {
  letIn()
  // As the end of the program does.
  await allArrived()
  await flushPendingEditorSaves()
  return backend.invoke('items:get', { id })?.body
}

it('a diagram of pasted shapes comes into the page that was left meanwhile', async () => {
  const onChange = (html: string) => useEditorStore.getState().updateTabBody(id, html)
  const session = openPage('<p>Схема</p>', { itemId: id, events: { onChange } })
  const shapes = JSON.stringify({ type: 'excalidraw/clipboard', elements: [] })
  // Answers the shapes for whatever type is asked for, with no files among the items.
  const clipboardData = { getData: () => shapes, items: [], types: [] }
  session.view.pasteText(shapes, Object.assign(new Event('paste'), { clipboardData }) as never)
  session.destroy()
  useEditorStore.getState().closeTab(id)
  expect(await storedWithPicture()).toContain('data-diagram-id="')
})

it('a file that is chosen when its page was left is linked there', async () => {
  const session = openPage('', { itemId: id })
  fileBlockActions(session.view, id).attachFile?.()
  session.destroy()
  useEditorStore.getState().closeTab(id)
  letIn()
  const body = () => backend.invoke('items:get', { id })?.body
  // The link is made some time after letIn, so the stored body is asked for until the name turns
  // up.
  await expect.poll(body).toContain('смета.pdf')
})

// With 'tab' the editor is gone but the tab still holds the text, so the picture goes in there.
// With 'page' the tab is closed too, and the stored text is read, changed and saved.
it.each(['tab', 'page'])(
  'a picture that comes when its %s was left is stored in it',
  async left => {
    await pasteAndLeave()
    if (left === 'page') useEditorStore.getState().closeTab(id)
    expect(await storedWithPicture()).toMatch(/Статья.*src="zelkora-attachment:/)
  },
)

it('pictures that come at once when their page was left are all stored in it', async () => {
  await pasteAndLeave(3)
  useEditorStore.getState().closeTab(id)
  // Each picture reads the whole text and writes it back. Unless they take turns, two would start
  // from the same text and the later save would drop the other's picture.
  expect((await storedWithPicture())?.match(/src="zelkora-attachment:/g)).toHaveLength(3)
})

it('a picture that comes leaves the other pages on screen alone', async () => {
  const flushToStore = vi.fn()
  registerPaneApi('secondary', { flushToStore })
  await pasteAndLeave()
  // The flush in pasteAndLeave may have reached this pane already; only calls after the picture's
  // arrival count.
  flushToStore.mockClear()
  letIn()
  await allArrived()
  // Taken out before the checks, so that a failing one leaves no pane behind for the next test.
  registerPaneApi('secondary', null)
  expect(useEditorStore.getState().tabs[0]?.body).toContain('src="zelkora-attachment:')
  expect(flushToStore).not.toHaveBeenCalled()
})

it('a picture comes into a page that was left while another window writes there', async () => {
  await pasteAndLeave()
  useEditorStore.getState().closeTab(id)
  const body = backend.invoke('items:get', { id })?.body?.replace('</p>', '</p><p>Смета</p>')
  // Set only now, since the save inside pasteAndLeave would have used it up. The other window's
  // "Смета" lands after the picture's text was read, and the save has to keep both.
  beforeSave = () => backend.request('items:update', { id, body }, 'other-window')
  expect(await storedWithPicture()).toMatch(/Статья.*Смета.*src="zelkora-attachment:/)
})

describe('files that come when their page was left', () => {
  // Pasted behind the first line, while the second one is still written.
  async function pasteFilesAndLeave(left: string) {
    const value = '<p>Смета</p><p>Итого</p>'
    useEditorStore.getState().updateTabBody(id, value)
    const onChange = (html: string) => useEditorStore.getState().updateTabBody(id, html)
    const session = openPage(value, { itemId: id, events: { onChange } })
    const { view } = session
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 6)))
    const files = ['а.pdf', 'б.pdf'].map(name => new File(['x'], name))
    // Not awaited, as it cannot end before letIn. The first file's place is noted before the first
    // wait, so the text inserted below already moves it.
    void placeInOrder(
      view,
      id,
      files.map(file => ({ file })),
      null,
    )
    // 6 is the end of "Смета" and also the place of the files, which have to end up behind the
    // longer line instead of inside it.
    view.dispatch(view.state.tr.insertText(': план', 6))
    session.destroy()
    await flushPendingEditorSaves()
    if (left === 'page') useEditorStore.getState().closeTab(id)
  }

  it.each(['tab', 'page'])('stand in its text, in their order: a %s', async left => {
    await pasteFilesAndLeave(left)
    const stored = await storedWithPicture()
    expect(stored).toMatch(/^<p>Смета: план<\/p>.*а\.pdf.*б\.pdf.*<p>Итого<\/p>$/)
  })

  it('find their place although another window writes there', async () => {
    await pasteFilesAndLeave('page')
    const body = '<p>Срочно</p><p>Смета: план</p><p>Итого</p>'
    // The line "Смета: план" ended at 13 when the page was left. "Срочно" with its paragraph takes
    // 8 positions in front, so the first file belongs at 21. Both first lines begin with "С", an
    // overlap of 2 that placeIn has to count: 8 + 2 + (13 - 0 - 2) = 21.
    backend.request('items:update', { id, body }, 'other-window')
    expect(await storedWithPicture()).toMatch(
      /^<p>Срочно<\/p><p>Смета: план<\/p>.*а\.pdf.*б\.pdf.*Итого/,
    )
  })

  it('stay out of a text page', async () => {
    await pasteFilesAndLeave('page')
    // The page turns into plain text while the files are held back. Chips exist only as HTML, so
    // the stored body has to stay exactly as it is.
    backend.invoke('items:update', { id, body: 'Смета', body_format: 'text' })
    expect(await storedWithPicture()).toBe('Смета')
  })
})
