// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { rejectionText } from '../../../backend/rejection-text'
import { startTestBackend, type TestBackend } from '../../../backend/testing'
import type { Item } from '../../../shared/records'
import { itemById, useItemsStore } from '../../items'
import { registerArea, useAppStore, workspacePorts } from '../../shell'
import { connectPage } from '../../shell/testing'
import { useToastStore } from '../../ui'
import { popClosedTab } from '../closed-tabs'
import { useEditorStore } from '../editor-store'
import { useItemLockStore } from '../item-lock-store'
import { useNavHistoryStore } from '../nav-history'
import { openItemInBackgroundTab, openNoteEditor } from '../open/open-item'
import { requestCloseSidePage } from '../open/side-page'
import { installSessionTabsWriter } from '../session/session-writer'
import { useWorkspaceChromeStore } from './chrome-store'
import {
  cancelPendingClose,
  confirmPendingClose,
  requestCloseTab,
  requestCloseTabs,
} from './close-tabs'
import { runExitFlush, saveAllTyped } from './exit-flush'
import { installEditorWorkspace } from './install'
import { registerPaneApi } from './pane-registry'
import { flushAndSaveAll } from './save-all'
import { switchToTab } from './switch-tabs'

const editor = useEditorStore.getState
/**
 * Looks among the tabs only. A page that is held at the side, or was put aside while it closes,
 * gives undefined here.
 */
const tab = (id: string) => editor().tabs.find(each => each.itemId === id)
/**
 * The async variant lets promises settle between the timers, so a save that a timer starts can get
 * its answer within the same call.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
let backend: TestBackend
/**
 * Tests put another connection here to slow, refuse or hang requests. `updatesOf` then counts only
 * what went through the new one.
 */
let page: ReturnType<typeof connectPage>
let stop: () => void

/**
 * Goes to the backend directly, past the page's connection, so it appears in no count of
 * `page.sent` and works whatever the page is made to fail.
 */
const createPage = (title: string): Item =>
  backend.invoke('items:create', {
    type: 'note',
    title,
    project_id: backend.projectId,
    prepend_note_date: false,
  })
/**
 * Reads from the backend itself, which shows what has really arrived there even while requests of
 * the page fail.
 */
const stored = (id: string) => backend.invoke('items:get', { id })
const updatesOf = (id: string) =>
  page.sent.filter(
    ({ channel, payload }) => channel === 'items:update' && (payload as { id: string }).id === id,
  ).length

// The clock is replaced before the workspace is installed, because autosave relies on both
// `setTimeout` and `Date.now`. Errors on the console are silenced since many of these tests make
// saves fail on purpose.
beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  backend = startTestBackend()
  page = connectPage((channel, payload) => backend.request(channel, payload))
  useItemsStore.setState({ items: [] })
  useToastStore.setState({ toasts: [] })
  stop = installEditorWorkspace()
})
// The stores and the pane registry are module state and outlive a test. The tabs are closed while
// autosave still listens, so that it clears their timers and forgets their saves. The followers
// are stopped before the backend closes, and the real clock comes back after that.
afterEach(async () => {
  registerPaneApi('primary', null)
  useWorkspaceChromeStore.getState().clearConfirm()
  editor().closeAllTabs()
  editor().minimizeEditor()
  stop()
  await backend.close()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

describe('saving', () => {
  // A letter every 100 ms never leaves the 1200 ms of quiet, so only the upper limit can bring a
  // save. The letter typed at 2400 ms gets min(1200, 0 + 2500 - 2400) = 100 ms, and the timer
  // fires at 2500 ms with 25 letters.
  it('stores what is typed without a pause within three seconds', async () => {
    const { id } = createPage('Заметки')
    await openNoteEditor(id)
    for (let typed = 1; typed <= 100; typed++) {
      editor().updateTabBody(id, 'я'.repeat(typed))
      await pass(100)
      // Thirty letters at 100 ms each are the three seconds that may be lost at most.
      expect(typed - (stored(id)?.body?.length ?? 0)).toBeLessThanOrEqual(30)
    }
    // The 100 letters take ten seconds. With a limit of 2.5 seconds that makes saves at 2.5, 5,
    // 7.5 and 10 seconds, which is four.
    expect(updatesOf(id)).toBeLessThan(5)
  })

  // Here the letters stay in the pane and the tab is only marked. `followTab` doesn't count a mark
  // on a dirty tab as an edit while body and title are the same, so the letters don't push the
  // save back.
  it('lets a page that is being written rest between two saves', async () => {
    const { id } = createPage('Заметки')
    await openNoteEditor(id)
    page = connectPage(async (channel, payload) => {
      await new Promise(resolve => setTimeout(resolve, 20))
      return backend.request(channel, payload)
    })
    let text = ''
    // Reads `text` when it is called, so a save takes all letters typed up to then, not those
    // there when the pane was registered.
    const flushToStore = () => editor().updateTabBody(id, text)
    registerPaneApi('primary', { flushToStore })
    for (let typed = 1; typed <= 200; typed++) {
      text += 'я'
      editor().markTabPendingEdit(id)
      await pass(50)
    }
    expect(updatesOf(id)).toBeLessThan(10)
    // Sixty letters at 50 ms each are again three seconds.
    expect(text.length - (stored(id)?.body?.length ?? 0)).toBeLessThanOrEqual(60)
    await pass(3000)
    expect(stored(id)?.body).toBe(text)
    expect(tab(id)?.dirty).toBe(false)
  })

  it('tries again for as long as it fails, ever more rarely, and when the connection is back', async () => {
    const { id } = createPage('Заметки')
    await openNoteEditor(id)
    page.failing.add('items:update')
    editor().updateTabBody(id, 'текст')
    const tries: number[] = []
    for (let second = 0; second < 60; second++) {
      await pass(1000)
      tries.push(updatesOf(id))
    }
    // `tries[second]` is noted after second + 1 seconds: one try by 3 s, two by 5 s, three by 10
    // s, four by 25 s, five by 46 s, and no sixth by 60 s.
    expect([2, 4, 9, 24, 45, 59].map(second => tries[second])).toEqual([1, 2, 3, 4, 5, 5])
    expect(tab(id)).toMatchObject({ saveFailed: true, body: 'текст' })

    page.failing.clear()
    // An event without a project stands for a connection that is back: autosave then calls
    // `resumeFailedSaves(true)`. No time passes afterwards, so the save can't come from the next
    // timed try.
    page.listeners.get('items:changed')?.({} as never)
    await pass(0)
    expect(tab(id)).toMatchObject({ saveFailed: false, dirty: false })
    expect(stored(id)?.body).toBe('текст')
  })

  it.each([
    ['is full', 'SQLITE_FULL', 'На диске нет места'],
    ['can only be read', 'SQLITE_IOERR_WRITE', 'Диск не принимает запись'],
  ])('says that the disk %s, and saves when it takes texts again', async (_name, code, words) => {
    // The refusal has to carry the text that the backend makes of the SQLite code, because the
    // trouble shown on the tab depends on it. That is why the connection is replaced here instead
    // of adding the channel to `page.failing`.
    const { id } = createPage('Заметки')
    await openNoteEditor(id)
    let isRefused = true
    page = connectPage((channel, payload) => {
      if (!isRefused || channel !== 'items:update') return backend.request(channel, payload)
      throw new Error(rejectionText(Object.assign(new Error(), { code })))
    })
    editor().updateTabBody(id, 'текст')
    await pass(10 * 60_000)
    expect(tab(id)?.saveTrouble).toContain(words)
    isRefused = false
    // Nothing tells the page that the disk takes texts again. The next timed try has to find out,
    // and must come within 20 seconds even after ten minutes of failing.
    await pass(20_000)
    expect(tab(id)).toMatchObject({ saveFailed: false, dirty: false })
    expect(stored(id)?.body).toBe('текст')
  })

  it('goes on telling of a failure while the user types', async () => {
    const { id } = createPage('Заметки')
    await openNoteEditor(id)
    page.failing.add('items:update')
    editor().updateTabBody(id, 'т')
    // Longer than the 1200 ms of quiet, so the first save has been tried and has failed before the
    // next letter comes.
    await pass(1500)
    editor().updateTabBody(id, 'те')
    expect(tab(id)?.saveFailed).toBe(true)
    // Taken back: nothing is left that could be lost.
    editor().updateTabBody(id, '')
    expect(tab(id)).toMatchObject({ dirty: false, saveFailed: false })
  })

  it('tells of a save that gets no answer, until it comes', async () => {
    const { id } = createPage('Заметки')
    await openNoteEditor(id)
    page = connectPage(async (channel, payload) => {
      if (channel === 'items:update') await new Promise(resolve => setTimeout(resolve, 20_000))
      return backend.request(channel, payload)
    })
    editor().updateTabBody(id, 'текст')
    // The save goes out after 1.2 s and is answered at 21.2 s. At 15 s it is still open and must
    // count as failed, though nothing was rejected; at 25 s the late answer has cleared that.
    await pass(15_000)
    expect(tab(id)?.saveFailed).toBe(true)
    await pass(10_000)
    expect(tab(id)).toMatchObject({ saveFailed: false, dirty: false })
    expect(stored(id)?.body).toBe('текст')
  })

  it('leaves no editor whose text cannot be read', async () => {
    const [first, second] = [createPage('Первая'), createPage('Вторая')]
    await openItemInBackgroundTab(second.id, 'note')
    await openNoteEditor(first.id)
    registerPaneApi('primary', {
      flushToStore() {
        throw new Error('Не читается')
      },
    })
    // The switch would take the unreadable editor off the screen, so it is refused with an error
    // and the first page stays in front, marked as failed.
    expect(() => switchToTab(second.id)).toThrow('жест отменён')
    expect(editor().activeTabId).toBe(first.id)
    expect(tab(first.id)?.saveFailed).toBe(true)
    // The tab behind it has no part in that.
    editor().updateTabBody(second.id, 'текст')
    // `saveAllDirtyTabs` notes the error of the pane, still saves each tab concerned, and throws
    // the first error at the end. So the call rejects although the second page is stored.
    await expect(flushAndSaveAll()).rejects.toThrow('Не читается')
    expect(stored(second.id)?.body).toBe('текст')
  })

  it('tells the backend when something is left unsaved', async () => {
    const { id } = createPage('Заметки')
    await openNoteEditor(id)
    editor().updateTabBody(id, 'текст')
    page.failing.add('items:update')
    const answers: boolean[] = []
    // No time has passed since the edit, so autosave hasn't run yet. The save is that of the flush
    // itself.
    await runExitFlush(ok => answers.push(ok))
    page.failing.clear()
    await runExitFlush(ok => answers.push(ok))
    expect(answers).toEqual([false, true])
    expect(stored(id)?.body).toBe('текст')
  })

  it('lets the store be locked when only the order of the tabs can not be kept', async () => {
    const { id } = createPage('Заметки')
    const stopWriter = installSessionTabsWriter()
    page.failing.add('session:tabs-save')
    await openNoteEditor(id)
    editor().updateTabBody(id, 'текст')
    // `saveAllTyped` waits for the snapshot of the tabs but leaves its outcome out of the answer.
    // `runExitFlush` has it among its legs, so the same failure makes it answer no below.
    expect(await saveAllTyped()).toBe(true)
    expect(stored(id)?.body).toBe('текст')
    const answer = vi.fn()
    await runExitFlush(answer)
    expect(answer).toHaveBeenCalledWith(false)
    stopWriter()
  })

  it('tells the backend when an area still holds something, and saves the tabs all the same', async () => {
    const { id } = createPage('Заметки')
    await openNoteEditor(id)
    editor().updateTabBody(id, 'текст')
    // Fails on the first call and resolves from then on. `savePersistently` keeps the rejection
    // until the tabs are saved and only then throws it, so the text is stored although the first
    // answer is no.
    const beforeExit = vi.fn(async () => {}).mockRejectedValueOnce(new Error('Не записано'))
    registerArea({ id: 'item-panel', beforeExit })
    const answers: boolean[] = []
    await runExitFlush(ok => answers.push(ok))
    expect(stored(id)?.body).toBe('текст')
    await runExitFlush(ok => answers.push(ok))
    expect(answers).toEqual([false, true])
  })
})

describe('a page at the side of the board', () => {
  const app = useAppStore.getState
  // The opening isn't awaited. Passing no time lets it go as far as it can without a timer of
  // autosave firing.
  const openAtSide = async ({ id }: Item) => {
    void workspacePorts.openAtSide(id, false)
    await pass(0)
  }
  let first: Item
  let second: Item
  beforeEach(async () => {
    useNavHistoryStore.setState({ entries: [], index: -1 })
    ;[first, second] = [createPage('Первая'), createPage('Вторая')]
    await openAtSide(first)
    // Each test starts with this text unsaved, since no time passes after it.
    editor().updateTabBody(first.id, 'текст')
  })
  afterEach(() => app().closeItem())

  it('is stored when another takes its place, and has no tab', async () => {
    await openAtSide(second)
    expect(stored(first.id)?.body).toBe('текст')
    // The lists must match in length too: the first page is held nowhere any more, neither as a
    // tab nor at the side.
    expect(editor()).toMatchObject({ tabs: [], sideTabs: [{ itemId: second.id }] })
  })

  it('stays open while it is not stored, and gets a tab when another takes its place', async () => {
    page.failing.add('items:update')
    await requestCloseSidePage()
    expect(app().selectedItemId).toBe(first.id)
    expect(useWorkspaceChromeStore.getState().pendingCloseTabIds).toEqual([first.id])
    // Takes back only the question. The page stays at the side with its unsaved text.
    cancelPendingClose()
    await openAtSide(second)
    // `tab` looks among the tabs only, so this shows that the page has moved there from the side
    // instead of being dropped with its text.
    expect(tab(first.id)).toMatchObject({ saveFailed: true, body: 'текст' })
    expect(useToastStore.getState().toasts).toHaveLength(1)
    page.failing.clear()
    await pass(5000)
    expect(stored(first.id)?.body).toBe('текст')
  })

  it('is passed over on the way back when it was deleted, and whoever asks for it is told', async () => {
    await openAtSide(second)
    // Deleted behind the page's back, so that the history still leads to an item that is gone.
    backend.invoke('items:delete', { id: first.id })
    await useNavHistoryStore.getState().back()
    expect(app().selectedItemId).toBe(second.id)
    expect(useToastStore.getState().toasts).toEqual([])
    await openAtSide(first)
    expect(app().selectedItemId).toBeNull()
    expect(useToastStore.getState().toasts).toMatchObject([{ message: 'Страница удалена' }])
  })

  it('closes with what can not be stored when the user gives that up', async () => {
    page.failing.add('items:update')
    await requestCloseSidePage()
    // With a single page pending, it is closed through `closeTab`, and the side page is closed
    // because that page is the selected one.
    confirmPendingClose()
    await pass(0)
    expect(app().selectedItemId).toBeNull()
    expect(editor()).toMatchObject({ tabs: [], sideTabs: [] })
    page.failing.clear()
  })

  it('goes on in a tab when it is opened in the editor', async () => {
    await openNoteEditor(first.id)
    expect(tab(first.id)?.body).toBe('текст')
    // The page must not be held twice, or two copies of its text could go different ways.
    expect(editor().sideTabs).toEqual([])
    expect(app().selectedItemId).toBeNull()
  })

  it('keeps the program from ending before it is stored', async () => {
    page.failing.add('items:update')
    const answers: boolean[] = []
    // There is no tab here besides the page at the side, so it alone must make the answer no.
    await runExitFlush(ok => answers.push(ok))
    page.failing.clear()
    await runExitFlush(ok => answers.push(ok))
    expect(answers).toEqual([false, true])
    expect(stored(first.id)?.body).toBe('текст')
  })
})

describe('closing', () => {
  it('closes what is stored, drops untouched drafts and asks for the rest', async () => {
    // Only the first has a name that `isNewPageTitle` knows, so only it can count as an untouched
    // draft.
    const [draft, kept, failing] = [
      createPage('Новая страница'),
      createPage('Отчёт'),
      createPage('Письмо'),
    ]
    const ids = [draft.id, kept.id, failing.id]
    for (const id of ids) {
      await openNoteEditor(id)
      // All three are marked as drafts, which leaves name and content to decide which one is
      // discarded.
      editor().markTabFreshDraft(id)
    }
    editor().updateTabBody(kept.id, 'текст')
    // The length alone makes this save fail. An entry in `page.failing` would hit the updates of
    // the other pages too.
    editor().updateTabBody(failing.id, 'x'.repeat(64_000_001))
    await requestCloseTabs(ids)
    // `letGo` doesn't wait for the draft to be discarded, so that request needs a moment after the
    // closing has resolved.
    await pass(0)
    expect(editor().tabs.map(each => each.itemId)).toEqual([failing.id])
    expect(useWorkspaceChromeStore.getState()).toMatchObject({
      confirmClose: 'tab',
      pendingCloseTabIds: [failing.id],
    })
    expect(stored(draft.id)).toBeNull()
    expect(stored(kept.id)?.body).toBe('текст')
    // Only the stored page can be opened again: the discarded draft and the failed page were both
    // purged from the closed tabs.
    expect(popClosedTab()).toBe(kept.id)

    confirmPendingClose()
    expect(editor().tabs).toEqual([])
    await pass(60_000)
    // The one update is that of the closing. Once the user has given the page up, its tab is gone
    // and no further try may follow within a minute.
    expect(updatesOf(failing.id)).toBe(1)
  })

  it('stores what comes into a closed page while the others are saved', async () => {
    const [first, second] = [createPage('Первая'), createPage('Вторая')]
    for (const { id } of [first, second]) await openNoteEditor(id)
    editor().updateTabBody(second.id, 'текст')
    // The second page is saved first, so the first one waits its turn, already closed but still
    // held. The tabs are gone before the first await, which is why the next line can check them at
    // once.
    const closing = requestCloseTabs([second.id, first.id])
    expect(editor().tabs).toEqual([])
    // A picture that was on its way.
    editor().updateTabBody(first.id, 'в последний миг')
    await closing
    expect(editor().sideTabs).toEqual([])
    expect(stored(first.id)?.body).toBe('в последний миг')
  })

  it('leaves a page open whose editor can not be read, and asks', async () => {
    const [left, other] = [createPage('Письмо'), createPage('Отчёт')]
    for (const { id } of [other, left]) await openNoteEditor(id)
    editor().markTabPendingEdit(left.id)
    registerPaneApi('primary', {
      flushToStore() {
        throw new Error('Редактор не читается')
      },
    })
    // The left page is in the pane that throws, so `flushFailureClaim` keeps it from closing. The
    // other one is on no pane, is complete in its tab and closes as usual.
    await requestCloseTabs([left.id, other.id])
    expect(editor().tabs.map(each => each.itemId)).toEqual([left.id])
    expect(useWorkspaceChromeStore.getState().pendingCloseTabIds).toEqual([left.id])
    registerPaneApi('primary', null)
    cancelPendingClose()
  })

  it('is undone by opening the page before it is stored', async () => {
    const { id } = createPage('Письмо')
    await openNoteEditor(id)
    editor().updateTabBody(id, 'текст')
    const closing = requestCloseTab(id)
    // Neither call is awaited, so the opening overtakes the save. It takes the held page back with
    // its text instead of loading it. `closedTab` then finds nothing for this id, and the closing
    // neither drops the page nor asks about it.
    const opening = openNoteEditor(id)
    expect(editor()).toMatchObject({ activeTabId: id, tabs: [{ body: 'текст', loading: false }] })
    await Promise.all([closing, opening])
    expect(editor().tabs).toMatchObject([{ body: 'текст', dirty: false }])
    expect(stored(id)?.body).toBe('текст')
  })

  it('gives a page back to its place when the backend does not answer', async () => {
    const pages = [createPage('Первая'), createPage('Вторая'), createPage('Третья')]
    const ids = pages.map(({ id }) => id)
    for (const id of ids) await openNoteEditor(id)
    const [, id = ''] = ids
    editor().setActiveTab(id)
    page = connectPage(() => new Promise(() => {}))
    editor().updateTabBody(id, 'текст')
    void requestCloseTabs(ids.slice(0, 2))
    expect(editor().tabs).toHaveLength(1)
    // Long enough for `overdue` to answer in place of the save that hangs. The first page has
    // nothing to store and goes. The second is put before the third, the next of its old
    // neighbours that still has a tab, and becomes active again because it was so before.
    await pass(10_000)
    expect(editor().tabs.map(each => each.itemId)).toEqual(ids.slice(1))
    expect(editor().activeTabId).toBe(id)
    expect(useWorkspaceChromeStore.getState().pendingCloseTabIds).toEqual([id])
    cancelPendingClose()
  })
})

describe('opening', () => {
  it('opens a page while a long text is being saved', async () => {
    const [long, short] = [createPage('Длинная'), createPage('Короткая')]
    await openNoteEditor(long.id)
    let store = () => {}
    page = connectPage(async (channel, payload) => {
      // The update hangs until the test calls `store`, which is set only when the request arrives.
      // So time for that must be given before the next page is opened.
      if (channel === 'items:update') await new Promise<void>(resolve => (store = resolve))
      return backend.request(channel, payload)
    })
    editor().updateTabBody(long.id, 'текст')
    void flushAndSaveAll()
    await pass(0)
    // If opening waited for the running save, this would never resolve, since the save is released
    // only further down.
    await openNoteEditor(short.id)
    expect(tab(short.id)?.loading).toBe(false)
    store()
    await pass(0)
    expect(stored(long.id)?.body).toBe('текст')
  })

  it('gives the board back when the item is gone', async () => {
    const { id } = createPage('Заметки')
    // The items store knows the page, so its tab can show at once while the backend is asked. The
    // deletion that follows is found out only by the answer.
    useItemsStore.getState().updateLocal(stored(id)!)
    backend.invoke('items:delete', { id })
    const opening = openNoteEditor(id)
    expect(editor()).toMatchObject({ activeTabId: id, editorMinimized: false })
    expect(await opening).toBe('missing')
    expect(editor()).toMatchObject({ tabs: [], editorMinimized: true, editorOpening: false })
  })

  it('keeps the editor in front when only one of two opens fails', async () => {
    const { id } = createPage('Заметки')
    // The order of the outcomes is that of the calls. The failed opening must not put the editor
    // away, because the other one has a page in it.
    const outcomes = await Promise.all([openNoteEditor('n_gone'), openNoteEditor(id)])
    expect(outcomes).toEqual(['missing', 'opened'])
    expect(editor()).toMatchObject({ activeTabId: id, editorMinimized: false })
  })

  it('tells why an item cannot be read, and leaves no empty tab', async () => {
    const { id } = createPage('Заметки')
    useItemsStore.getState().updateLocal(stored(id)!)
    page.failing.add('items:get')
    // A read that fails rejects and shows an error, unlike an item that is gone, which resolves to
    // 'missing'.
    await expect(openNoteEditor(id)).rejects.toThrow()
    expect(editor()).toMatchObject({ tabs: [], editorOpening: false })
    expect(useToastStore.getState().toasts).toMatchObject([{ level: 'error' }])
  })

  it('stores a name given while the page was loading, and nothing else', async () => {
    const { id } = createPage('Заметки')
    backend.invoke('items:update', { id, body: 'текст' })
    useItemsStore.getState().updateLocal(stored(id)!)
    const opening = openNoteEditor(id)
    // The name changes before the body has arrived. A save that sent the still empty body along
    // would wipe the text in the backend.
    editor().updateTabTitle(id, 'Новое имя')
    await opening
    await pass(5000)
    expect(stored(id)).toMatchObject({ title: 'Новое имя', body: 'текст' })
    expect(tab(id)).toMatchObject({ title: 'Новое имя', body: 'текст', dirty: false })
  })

  it('moves the pictures of an old page out of its text, once', async () => {
    const { id } = createPage('Заметки')
    const pixel = 'R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'
    backend.invoke('items:update', { id, body: `<img src="data:image/gif;base64,${pixel}">` })
    await openNoteEditor(id)
    expect(tab(id)).toMatchObject({ dirty: false, body: stored(id)?.body })
    expect(stored(id)?.body).toMatch(/^<img src="zelkora-attachment:/)
    await openNoteEditor(id)
    // The update at the start of the test went past the page and isn't counted. The one that is
    // left moved the picture on the first opening; the second opening found nothing more to move.
    expect(updatesOf(id)).toBe(1)
  })

  it('asks for the password of a locked page instead', async () => {
    const { id } = createPage('Заметки')
    backend.store.run('UPDATE items SET locked = 1 WHERE id = ?', id)
    // With 'skip' the page is passed over without a question, so no item is pending. The plain
    // opening below does ask, and neither of them leaves a tab.
    expect(await openItemInBackgroundTab(id, 'note', { onLocked: 'skip' })).toBe('gated')
    expect(useItemLockStore.getState().pending).toBeNull()
    expect(await openNoteEditor(id)).toBe('gated')
    expect(useItemLockStore.getState().pending?.id).toBe(id)
    expect(editor().tabs).toEqual([])
  })

  it('leaves a page closed that was closed while it loaded', async () => {
    const { id } = createPage('Заметки')
    useItemsStore.getState().updateLocal(stored(id)!)
    const opening = openNoteEditor(id)
    // The tab goes while its page is still being read. The answer must not bring it back, and the
    // item itself stays in the store.
    editor().closeTab(id)
    expect(await opening).toBe('closed')
    expect(editor().tabs).toEqual([])
    expect(itemById(useItemsStore.getState().items, id)).toBeDefined()
    // Closing a page that isn't held any more has to resolve too.
    await requestCloseTab(id)
  })

  it('stays in the page that is in front when the one that a step back brings is closed', async () => {
    const [left, closed, front] = ['Дом', 'Сад', 'Чай'].map(title => createPage(title).id)
    for (const id of [left, closed, front]) await openNoteEditor(id!)
    editor().closeTab(left!)
    // The step back leads to the page that is closed on the next line. It isn't awaited, so the
    // closing comes in between, and the step must then neither open that page again nor take the
    // front one away.
    const step = useNavHistoryStore.getState().back()
    await requestCloseTab(closed!)
    await step
    expect(editor()).toMatchObject({ activeTabId: front, editorMinimized: false })
    expect(editor().tabs).toHaveLength(1)
  })
})
