// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it } from 'vitest'
import { startTestBackend, type TestBackend } from '../../../backend/testing'
import {
  emptyScene,
  parseDiagramItemBody,
  serializeExcalidrawDiagramBody,
} from '../../../shared/pages/diagram-body'
import type { ItemType } from '../../../shared/records'
import { useItemsStore } from '../../items'
import { workspacePorts } from '../../shell'
import { connectPage } from '../../shell/testing'
import { useEditorStore } from '../editor-store'
import { openDiagramEditor, openNoteEditor } from '../open/open-item'
import { syncOpenTabsFromRefetch } from '../open-tabs-sync'
import { tabOf } from '../state'
import { connectWorkspace } from './install'
import { bringBackPage, saveTab } from './tab-save'

// This window and another one show the same store.
const editor = useEditorStore.getState
/**
 * Read anew at each call, since the store replaces its tabs: a record kept from before a save
 * would show the old `dirty`.
 */
const tab = (id: string) => tabOf(editor(), id)
let backend: TestBackend
let page: ReturnType<typeof connectPage>

beforeEach(() => {
  backend = startTestBackend()
  // What the page asks for goes straight to a backend in this process. The page also keeps what it
  // sent in `page.sent`, which one test below measures.
  page = connectPage((channel, payload) => backend.request(channel, payload))
  connectWorkspace()
  useItemsStore.setState({ items: [] })
})
afterEach(async () => {
  editor().closeAllTabs()
  await backend.close()
})

/**
 * The third argument names another page as the sender. The tests of deletion rest on it: a page
 * purged from elsewhere is made again by a save, one purged through a plain `invoke` isn't.
 */
const elsewhere = (channel: string, payload?: object) =>
  backend.request(channel, payload, 'other-page')
/**
 * Looks into the store, not the tab, so a test can tell what was written from what is merely
 * shown. Undefined once the item is gone.
 */
const stored = (id: string) => backend.invoke('items:get', { id })?.body

async function openPage(body: string, type: ItemType = 'note'): Promise<string> {
  // Without the note date the stored body is exactly `body`, so the tests can compare whole
  // strings.
  const { id } = backend.invoke('items:create', {
    ...{ type, title: 'Заметки', project_id: backend.projectId, body },
    prepend_note_date: false,
  })
  // Awaited, so that the tab holds the stored text before anybody changes it. That text is what
  // both sides of a merge started from.
  await (type === 'diagram' ? openDiagramEditor(id) : openNoteEditor(id))
  return id
}

it.each<[string, string, string, string, string]>([
  [
    'other paragraphs',
    '<p>хлеб</p><p>сыр</p>',
    '<p>хлеб и соль</p><p>сыр</p>',
    '<p>хлеб</p><p>сыр и вино</p>',
    '<p>хлеб и соль</p><p>сыр и вино</p>',
  ],
  [
    'other words of a paragraph',
    '<p>хлеб и сыр</p>',
    '<p>белый хлеб и сыр</p>',
    '<p>хлеб и сыр сегодня</p>',
    '<p>белый хлеб и сыр сегодня</p>',
  ],
])('a save keeps what another window has written in %s', async (_name, from, there, here, both) => {
  // Three texts meet in the save: `from`, which both windows opened, `there`, by now in the store,
  // and `here` in the tab. In the first case the other window added "и соль" to one paragraph and
  // this one "и вино" to the next, and both have to be stored and shown.
  const id = await openPage(from)
  elsewhere('items:update', { id, body: there })
  editor().updateTabBody(id, here)
  expect(await saveTab(id)).toBe(true)
  expect(stored(id)).toBe(both)
  expect(tab(id)).toMatchObject({ body: both, dirty: false })
})

it('a page of another project shows what was written by a clock that is behind', async () => {
  const id = await openPage('<p>хлеб</p>')
  // The other write now carries a time an hour before the one the tab was opened with. Whoever
  // compared times alone would take it for old and go on showing "хлеб".
  backend.clock.now = new Date(backend.clock.now.getTime() - 60 * 60 * 1000)
  elsewhere('items:update', { id, body: '<p>хлеб и сыр</p>' })
  await syncOpenTabsFromRefetch()
  expect(tab(id)).toMatchObject({ body: '<p>хлеб и сыр</p>', dirty: false })
})

it('a word that two windows changed costs nobody the other lines, and is in a version', async () => {
  const id = await openPage('<p>встреча в среду</p><p>сыр</p>')
  const there = '<p>встреча в пятницу</p><p>сыр и вино</p>'
  elsewhere('items:update', { id, body: there })
  // Both changed "среду": the store says "пятницу", the tab "субботу". The word of the window that
  // saves last wins, but "и вино", which only the other one wrote, stays. The text that lost its
  // word must be found whole among the versions.
  editor().updateTabBody(id, '<p>встреча в субботу</p><p>сыр</p>')
  expect(await saveTab(id)).toBe(true)
  expect(stored(id)).toBe('<p>встреча в субботу</p><p>сыр и вино</p>')
  const texts = backend
    .invoke('versions:list', { itemId: id })
    .map(version => backend.invoke('versions:get', { id: version.id }).body)
  expect(texts).toContain(there)
})

it('a save keeps the shapes that another window has drawn, moved and erased', async () => {
  type Shape = { id: string; version: number; x: number; isDeleted?: boolean }
  const shape = (id: string, version = 1, more = {}): Shape => ({ id, version, x: 0, ...more })
  const scene = (...elements: Shape[]) =>
    serializeExcalidrawDiagramBody({ ...emptyScene(), elements })
  const files = { p: { dataURL: 'data:image/png;base64,AA==' } }
  const id = await openPage(scene(shape('a'), shape('b'), shape('c')), 'diagram')
  // Against the scene that both opened, the other window moves `a`, erases `c`, draws `d` and adds
  // a picture. This one moves `b` and draws `e`. The picture is put in by replacing text: if the
  // serialized form of empty files changed, nothing would be replaced and the check of `files`
  // below would fail.
  elsewhere('items:update', {
    id,
    body: scene(
      shape('a', 2, { x: 5 }),
      shape('b'),
      shape('c', 2, { isDeleted: true }),
      shape('d'),
    ).replace('"files": {}', `"files": ${JSON.stringify(files)}`),
  })
  editor().updateTabBody(id, scene(shape('a'), shape('b', 2, { x: 7 }), shape('c'), shape('e')))
  expect(await saveTab(id)).toBe(true)
  const now = parseDiagramItemBody(stored(id))
  expect(now).toMatchObject({ payload: { files } })
  const shapes = now.kind === 'excalidraw' ? (now.payload.elements as Shape[]) : []
  // Of each shape the higher version has won: `a` stands at 5 from the store, `b` at 7 from the
  // tab. An erased shape stays in the list with its mark, so `c` is expected as deleted, not as
  // absent.
  expect(shapes.map(({ id, x, isDeleted }) => [id, x, isDeleted === true])).toEqual([
    ['a', 5, false],
    ['b', 7, false],
    ['c', 0, true],
    ['d', 0, false],
    ['e', 0, false],
  ])
})

it('a stroke that is saved while something else goes into the drawing stays', async () => {
  const scene = (...ids: string[]) =>
    serializeExcalidrawDiagramBody({ ...emptyScene(), elements: ids.map(id => ({ id })) })
  const id = await openPage(scene('a'), 'diagram')
  // Reads the body, lets the tab save a new stroke meanwhile, and then writes the old body back.
  // If the save didn't wait for its turn, shape `b` would be overwritten.
  await workspacePorts.writeInTurn(id, async () => {
    const before = stored(id) ?? ''
    editor().updateTabBody(id, scene('a', 'b'))
    // Not awaited: a save that queues behind this turn can't end before the turn does, and waiting
    // for it here would never end.
    void saveTab(id)
    await new Promise(resolve => setTimeout(resolve, 10))
    backend.invoke('items:update', { id, body: before })
  })
  await saveTab(id)
  expect(stored(id)).toBe(scene('a', 'b'))
})

it('a stroke is stored without its pictures being sent again', async () => {
  const dataURL = `data:image/png;base64,${'A'.repeat(50_000)}`
  const scene = (...ids: string[]) =>
    serializeExcalidrawDiagramBody({
      ...emptyScene(),
      elements: ids.map(id => ({ id })),
      files: { p: { id: 'p', dataURL } },
    })
  const id = await openPage(scene('a'), 'diagram')
  // Forgets what opening the page has sent, so that only the requests of the save are measured.
  page.sent.length = 0
  editor().updateTabBody(id, scene('a', 'b'))
  expect(await saveTab(id)).toBe(true)
  // The picture alone has 50,000 characters, so anything below 1000 proves that it stayed at home.
  // The next two checks prove that it is missing neither in the store nor in the tab.
  expect(JSON.stringify(page.sent).length).toBeLessThan(1000)
  expect(stored(id)).toBe(scene('a', 'b'))
  expect(tab(id)).toMatchObject({ body: scene('a', 'b'), dirty: false })
})

it.each(['save', 'restore'])(
  'a page that another window has deleted for good is made again by a %s',
  async way => {
    const id = await openPage('<p>хлеб</p>')
    editor().updateTabBody(id, '<p>хлеб и соль</p>')
    // First into the trash, then out of it: after the purge the tab holds the only copy of the
    // words, the unsaved ones included.
    elsewhere('items:delete', { id })
    elsewhere('items:trash-purge', { id })
    await syncOpenTabsFromRefetch()
    expect(await (way === 'save' ? saveTab(id) : bringBackPage(id))).toBe(true)
    expect(stored(id)).toBe('<p>хлеб и соль</p>')
    expect(tab(id)?.dirty).toBe(false)
  },
)

it('a new page that another window has deleted is blank still, and comes back', async () => {
  const id = await openPage('')
  editor().markTabFreshDraft(id)
  await syncOpenTabsFromRefetch()
  elsewhere('items:delete', { id })
  await syncOpenTabsFromRefetch()
  expect(tab(id)?.isDeleted).toBe(true)
  expect(await bringBackPage(id)).toBe(true)
  // An empty string and not undefined: the row is back, though it has no words.
  expect(stored(id)).toBe('')
})

it('words of a page whose project is gone as well get a place in another one', async () => {
  // Made before the first project goes, so that the page has somewhere to be put.
  const other = backend.invoke('projects:create', { name: 'Другой' })
  const id = await openPage('<p>хлеб</p>')
  elsewhere('projects:delete', { id: backend.projectId })
  await elsewhere('items:trash-empty')
  editor().updateTabBody(id, '<p>хлеб и соль</p>')
  expect(await saveTab(id)).toBe(true)
  expect(backend.invoke('items:get', { id })?.project_id).toBe(other.id)
})

it('a page that was deleted for good here stays deleted', async () => {
  const id = await openPage('<p>хлеб</p>')
  // Same two steps as in the test above, but not sent by another page. The save then answers false
  // and must not bring the item back, even with unsaved words in the tab.
  backend.invoke('items:delete', { id })
  backend.invoke('items:trash-purge', { id })
  editor().updateTabBody(id, '<p>хлеб и соль</p>')
  expect(await saveTab(id)).toBe(false)
  expect(backend.invoke('items:get', { id })).toBeNull()
})
