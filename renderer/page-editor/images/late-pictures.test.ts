// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it } from 'vitest'
import { startTestBackend, type TestBackend } from '../../../backend/testing'
import { flushPendingEditorSaves, workspacePorts } from '../../shell'
import { connectPage } from '../../shell/testing'
import { useEditorStore } from '../../workspace'
import { connectWorkspace } from '../../workspace/save/install'
import { openPage } from '../core/testing'
import { picturesArrived } from './arriving-pictures'

let backend: TestBackend
let letIn: () => void
let id: string

beforeEach(async () => {
  // jsdom has no layout.
  Range.prototype.getClientRects = () => document.body.getClientRects()
  Range.prototype.getBoundingClientRect = () => document.body.getBoundingClientRect()
  backend = startTestBackend()
  const isThere = new Promise<void>(resolve => (letIn = resolve))
  connectPage(async (channel, payload) => {
    if (channel === 'attachments:save') await isThere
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

it.each(['tab', 'page'])(
  'a picture that comes when its %s was left is stored in it',
  async left => {
    const { closeTab, updateTabBody } = useEditorStore.getState()
    const onChange = (html: string) => updateTabBody(id, html)
    const session = openPage('', { itemId: id, events: { onChange } })
    const pixel = 'R0lGODlhAQABAAAAACwAAAAAAQABAAA='
    const html = `<p>Статья</p><img src="data:image/gif;base64,${pixel}">`
    session.view.pasteHTML(html, new Event('paste') as ClipboardEvent)
    session.destroy()
    await flushPendingEditorSaves()
    if (left === 'page') closeTab(id)
    letIn()
    // As the end of the program does.
    await picturesArrived()
    await flushPendingEditorSaves()
    expect(backend.invoke('items:get', { id })?.body).toMatch(/Статья.*src="zelkora-attachment:/)
  },
)
