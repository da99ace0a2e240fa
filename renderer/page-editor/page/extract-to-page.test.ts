// @vitest-environment jsdom
import { TextSelection } from 'prosemirror-state'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { startTestBackend, type TestBackend } from '../../../backend/testing'
import type { ItemChange } from '../../../shared/records'
import { useItemsStore } from '../../items'
import { connectPage } from '../../shell/testing'
import type { EditorSession } from '../editor/editor-session'
import { openPage } from '../editor/testing'
import { extractSelectionToPage } from './extract-to-page'

/**
 * Both are made anew for each test, and the extraction has already run when a test begins: the
 * document is then "раз" with an embed below it, and the backend has a page titled "два".
 */
let backend: TestBackend
let session: EditorSession

beforeEach(async () => {
  // jsdom has no layout.
  Element.prototype.checkVisibility = () => false
  backend = startTestBackend()
  // What the page code asks for over a channel is answered by the test backend, so a page that is
  // made or deleted really changes there.
  connectPage((channel, payload) => backend.request(channel, payload))
  const { projectId: project_id } = backend
  const page = { type: 'note', title: 'Т', project_id, prepend_note_date: false } as const
  const item = backend.invoke('items:create', page)
  // createPageOf finds the project through this store. Without the item it would warn and make no
  // page.
  useItemsStore.setState({ items: [item] })
  session = openPage('<p>раз</p><p>два</p>', { itemId: item.id })
  const { state, dispatch } = session.view
  // The first paragraph takes positions 0 to 5, so the words of the second run from 6 to 9:
  // exactly "два" is selected.
  dispatch(state.tr.setSelection(TextSelection.create(state.doc, 6, 9)))
  await extractSelectionToPage(session)
})
afterEach(async () => {
  session.destroy()
  await backend.close()
})

/**
 * Asks the backend and not the items store, so that a test sees what was really kept.
 */
const pages = () => backend.invoke('items:list').map(({ title }) => title)

it('a page made of a selection goes and comes back with undo and redo', async () => {
  expect(pages()).toContain('два')
  session.undo()
  expect(session.getValue()).toBe('<p>раз</p><p>два</p>')
  // The text is back at once, but the page goes to the trash through a chain of awaited calls, so
  // this has to be polled.
  await expect.poll(pages).not.toContain('два')
  session.redo()
  await expect.poll(pages).toContain('два')
})

it('takes no paragraph that the selection only touches, as three presses select', async () => {
  const [{ id: itemId = '' } = {}] = useItemsStore.getState().items
  session.destroy()
  session = openPage('<p>раз</p><p>четыре</p><p>три</p>', { itemId })
  const { state, dispatch } = session.view
  // Position 4 is the end of "раз" and 14 the beginning of "три". Both lines are touched without a
  // letter of them being selected, and only "четыре", from 6 to 12, may leave.
  dispatch(state.tr.setSelection(TextSelection.create(state.doc, 4, 14)))
  await extractSelectionToPage(session)
  expect(pages()).toContain('четыре')
  expect(session.getValue()).toMatch(/^<p>раз<\/p><div .*<p>три<\/p>$/)
})

it('comes back with a redo of what an earlier run has undone', async () => {
  const { projectId: project_id } = backend
  const page = { type: 'note', title: 'три', project_id, prepend_note_date: false } as const
  const { id } = backend.invoke('items:create', page)
  const { state, dispatch } = session.view
  // This embed is put in by hand, so rememberExtracted never heard of the page, as after a
  // restart. The embed takes the place of "раз", and the redo therefore makes the text shorter, by
  // which settleExtracted knows that it has to restore the page.
  dispatch(state.tr.replaceWith(0, 5, state.schema.node('page_embed', { pageId: id })))
  session.undo()
  backend.invoke('items:delete', { id })
  session.redo()
  await expect.poll(pages).toContain('три')
})

it.each<ItemChange>([
  { body: '<p>два три</p>' },
  { checklist: [{ id: '1', text: 'а', done: false }] },
  { due_date: '2026-05-01' },
])('stays when somebody has written on in it, or planned with it: %j', async change => {
  const made = backend.invoke('items:list').find(({ title }) => title === 'два')!
  backend.invoke('items:update', { id: made.id, ...change })
  session.undo()
  // Nothing happens that could be polled for. The wait gives a wrong deletion time to show.
  await new Promise(resolve => setTimeout(resolve, 50))
  expect(pages()).toContain('два')
})

it('stays when a file was attached to it', async () => {
  const made = backend.invoke('items:list').find(({ title }) => title === 'два')!
  const file = { name: 'а.txt', mime: 'text/plain', bytes: new Uint8Array([1]) }
  // The file belongs to the new page itself. One that belongs to the first page would not keep it.
  await backend.request('files:attach', { itemId: made.id, ...file })
  session.undo()
  await new Promise(resolve => setTimeout(resolve, 50))
  expect(pages()).toContain('два')
})

it('stays when another page shows it by now', async () => {
  const [made] = backend.invoke('items:list').filter(({ title }) => title === 'два')
  const body = `<div class="note-page-embed" data-page-id="${made?.id}" data-zelkora-item-id="${made?.id}"></div>`
  const { projectId: project_id } = backend
  const other = { type: 'note', title: 'О', project_id, prepend_note_date: false, body } as const
  backend.invoke('items:create', other)
  // The first page is left out when the users are counted. The other one, whose body embeds the
  // page too, is what keeps it.
  session.undo()
  await new Promise(resolve => setTimeout(resolve, 50))
  expect(pages()).toContain('два')
})

it('stays when its place goes, but its text does not come back', async () => {
  const { dispatch } = session.view
  // The embed stands at the top level, so the offset that forEach gives is its position in the
  // document, here 5, and deleting from 5 to 6 takes it out.
  let place = 0
  session.view.state.doc.forEach(({ type }, pos) => {
    if (type.name === 'page_embed') place = pos
  })
  dispatch(session.view.state.tr.delete(place, place + 1))
  session.undo()
  session.redo()
  await new Promise(resolve => setTimeout(resolve, 50))
  // Neither the embed nor "два" is in the document now, so the new page is the last place that has
  // the words.
  expect(session.getValue()).toBe('<p>раз</p>')
  expect(pages()).toContain('два')
})
