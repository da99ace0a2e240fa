// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { startTestBackend, type TestBackend } from '../../../backend/testing'
import { claimSessionRestore, releaseSessionRestore } from '../../shell'
import { connectPage } from '../../shell/testing'
import { useEditorStore } from '../editor-store'
import { parkEditor } from '../keyboard/awaited-page'
import { pickRestoreActive, restoreTabs } from './session-restore'
import {
  buildSessionSnapshot,
  flushPendingSessionSnapshot,
  installSessionTabsWriter,
} from './session-writer'

/**
 * Reads the store anew at each call. A state object kept from before a change would go on showing
 * the old tabs.
 */
const editor = useEditorStore.getState
let backend: TestBackend
let page: ReturnType<typeof connectPage>
let stop: () => void

// The order counts. Fake timers come first, so that the writer's 250 ms delay runs on them. The
// tabs are closed before the writer starts, so it takes the empty layout as its baseline and
// doesn't see the closing as a change.
beforeEach(() => {
  vi.useFakeTimers()
  backend = startTestBackend()
  page = connectPage((channel, payload) => backend.request(channel, payload))
  editor().closeAllTabs()
  stop = installSessionTabsWriter()
})
// The writer stops first, or closing the tabs would arm one more write.
afterEach(async () => {
  stop()
  editor().closeAllTabs()
  await backend.close()
  vi.useRealTimers()
})

const saves = () => page.sent.filter(({ channel }) => channel === 'session:tabs-save').length
/**
 * Gives the items themselves and not promises, in the order of the titles, so that callers can
 * take the ids at once.
 */
const createPages = (titles: string[]) =>
  titles.map(title =>
    backend.invoke('items:create', { type: 'note', title, project_id: backend.projectId }),
  )

it('brings the tabs back as they stood, without those that are gone', async () => {
  const pages = createPages(['a', 'b', 'c', 'd'])
  const [a, b, c, d] = pages.map(({ id }) => id) as [string, string, string, string]
  for (const item of pages) editor().addNoteTab(item)
  editor().toggleTabPin(a)
  editor().moveTabToPane(c, 'secondary')
  editor().moveTabToPane(d, 'secondary')
  // Four openings, a pin and two moves fall into one delay. Each change of the layout restarts the
  // timer, so a single save goes out.
  await vi.advanceTimersByTimeAsync(250)
  expect(saves()).toBe(1)
  // The text of a tab is no part of the writer's signature, so typing arms no timer and the count
  // stays at 1.
  editor().updateTabBody(a, 'текст')
  await vi.advanceTimersByTimeAsync(250)
  expect(saves()).toBe(1)

  // Without this, the emptied layout would count as a change and be due to overwrite the one just
  // saved.
  stop()
  editor().closeAllTabs()
  backend.invoke('items:delete', { id: d })
  const { snapshot } = await backend.invoke('session:tabs-take', { loadId: 'next' })
  // Four ids were saved, but d has been deleted since, so three tabs come back. As d was the last
  // one moved to the secondary pane, c, its nearest neighbour on the left, is now expected to be
  // active there.
  expect(await restoreTabs(snapshot!)).toBe(3)
  expect(editor()).toMatchObject({
    tabs: [{ itemId: a, pinned: true }, { itemId: b }, { itemId: c }],
    splitTabIds: [c],
    focusedPane: 'secondary',
    activeTabId: c,
    otherPaneActiveTabId: b,
  })
})

it('shows with each tab that the window answers, though all of them take long', async () => {
  const pages = createPages(['a', 'b', 'c', 'd']).map(({ id }) => id)
  const source = {
    tabs: pages.map(itemId => ({ itemId })),
    activeTabId: pages[0]!,
    splitTabIds: [],
  }
  // Without `as const`, 'primary' would widen to string and no longer fit the type of
  // `focusedPane`.
  const layout = { otherPaneActiveTabId: null, focusedPane: 'primary' } as const
  await restoreTabs(buildSessionSnapshot({ ...source, ...layout }, 1, ''))
  const signs = page.sent.filter(({ channel }) => channel === 'session:tabs-coming')
  expect(signs).toHaveLength(3)
})

it('stays where the user went while the other tabs were coming back', async () => {
  const [a, b, c] = createPages(['a', 'b', 'c']).map(({ id }) => id) as [string, string, string]
  const source = { tabs: [a, b, c].map(itemId => ({ itemId })), activeTabId: a, splitTabIds: [] }
  const layout = { otherPaneActiveTabId: null, focusedPane: 'primary' } as const
  // Plays the user who clicks on b once two tabs are there. The call changes the store and so runs
  // this listener again, but by then b is active and the condition ends the loop.
  const stopWatching = useEditorStore.subscribe(({ tabs, activeTabId }) => {
    if (tabs.length === 2 && activeTabId === a) editor().setActiveTab(b)
  })
  await restoreTabs(buildSessionSnapshot({ ...source, ...layout }, 1, ''))
  stopWatching()
  expect(editor().tabs).toHaveLength(3)
  expect(editor().activeTabId).toBe(b)
})

it('leaves a page in front that a link has opened while the tabs were coming back', async () => {
  const [a, b, linked] = createPages(['a', 'b', 'linked'])
  const tabs = [a, b].map(item => ({ itemId: item!.id }))
  const source = { tabs, activeTabId: a!.id, splitTabIds: [] }
  const layout = { otherPaneActiveTabId: null, focusedPane: 'primary' } as const
  // Not awaited on purpose: the linked page has to be added while the restore is still under way.
  const restoring = restoreTabs(buildSessionSnapshot({ ...source, ...layout }, 1, ''))
  editor().addNoteTab(linked!)
  await restoring
  expect(editor().tabs).toHaveLength(3)
  expect(editor().activeTabId).toBe(linked!.id)
})

it('shows a split at once: nothing moves under the hands of whoever types on', async () => {
  const [a, b, c] = createPages(['a', 'b', 'c']).map(({ id }) => id) as [string, string, string]
  const source = { tabs: [a, b, c].map(itemId => ({ itemId })), activeTabId: c, splitTabIds: [c] }
  const layout = { otherPaneActiveTabId: a, focusedPane: 'secondary' } as const
  // The editor starts out hidden, so the first state noted below is the first one a user would
  // see.
  editor().minimizeEditor()
  const shown: unknown[] = []
  const stopWatching = useEditorStore.subscribe(state => {
    const { editorMinimized, activeTabId, otherPaneActiveTabId, splitTabIds } = state
    if (!editorMinimized) shown.push([activeTabId, otherPaneActiveTabId, ...splitTabIds])
  })
  await restoreTabs(buildSessionSnapshot({ ...source, ...layout }, 1, ''))
  stopWatching()
  // Reads as active tab c, other pane's active tab a, and c alone in the split. The very first
  // visible state must already have both panes filled as they are at the end.
  expect(shown[0]).toEqual([c, a, c])
  expect(shown.at(-1)).toEqual([c, a, c])
  // Tab b is active in neither pane, yet it ends up between the other two, as in the snapshot.
  expect(editor().tabs.map(({ itemId }) => itemId)).toEqual([a, b, c])
})

it('leaves a page in its pane that was begun while the other tabs were coming back', async () => {
  const pages = createPages(['a', 'b', 'c', 'new'])
  const [a, b, c, own] = pages.map(({ id }) => id) as [string, string, string, string]
  const source = { tabs: [a, b, c].map(itemId => ({ itemId })), activeTabId: c, splitTabIds: [c] }
  const layout = { otherPaneActiveTabId: a, focusedPane: 'secondary' } as const
  const stopWatching = useEditorStore.subscribe(({ splitTabIds }) => {
    if (splitTabIds.length === 0) return
    stopWatching()
    // Waits until the store has finished telling its listeners, so the new page is a change of its
    // own and not one nested in the restore's update.
    queueMicrotask(() => editor().addNoteTab(pages[3]!))
  })
  await restoreTabs(buildSessionSnapshot({ ...source, ...layout }, 1, ''))
  // The new page opened in the focused secondary pane. The rest of the restore must neither take
  // it out of the split nor take the focus from it.
  expect(editor()).toMatchObject({
    splitTabIds: [c, own],
    activeTabId: own,
    otherPaneActiveTabId: a,
  })
  expect(editor().tabs).toHaveLength(4)
})

it('leaves what the user splits and pins while the other tabs are coming back', async () => {
  const pages = createPages(['a', 'b', 'c', 'd']).map(({ id }) => id)
  const [a, b, c, d] = pages as [string, string, string, string]
  const source = {
    tabs: pages.map(itemId => ({ itemId, pinned: itemId === d })),
    activeTabId: a,
    splitTabIds: [],
  }
  const layout = { otherPaneActiveTabId: null, focusedPane: 'primary' } as const
  const stopWatching = useEditorStore.subscribe(({ tabs }) => {
    if (tabs.length < 2) return
    stopWatching()
    queueMicrotask(() => {
      editor().splitFocusedTabToSide()
      editor().toggleTabPin(a)
    })
  })
  await restoreTabs(buildSessionSnapshot({ ...source, ...layout }, 1, ''))
  // The pin of d comes from the snapshot, that of a from the user in the meantime. Both must
  // survive, and so must the split, of which the snapshot knows nothing.
  expect(editor()).toMatchObject({
    tabs: [{ itemId: a, pinned: true }, { itemId: b }, { itemId: c }, { itemId: d, pinned: true }],
    splitTabIds: [a],
    activeTabId: a,
    otherPaneActiveTabId: b,
  })
})

it('leaves the user at the board that he turned to while the tabs were coming back', async () => {
  const [a] = createPages(['a']).map(({ id }) => id) as [string]
  const source = { tabs: [{ itemId: a }], activeTabId: a, splitTabIds: [] }
  const layout = { otherPaneActiveTabId: null, focusedPane: 'primary' } as const
  claimSessionRestore()
  const restoring = restoreTabs(buildSessionSnapshot({ ...source, ...layout }, 1, ''))
  // Runs before the restore is through. Tab a still becomes the active one, but the editor must
  // stay minimized.
  parkEditor()
  await restoring
  releaseSessionRestore()
  expect(editor()).toMatchObject({ editorMinimized: true, activeTabId: a })
})

it('writes once more at the exit what could not be stored', async () => {
  page.failing.add('session:tabs-save')
  const [item] = createPages(['a'])
  editor().addNoteTab(item!)
  // The 250 ms haven't passed, so the timer is still armed. The flush clears it and writes at
  // once, and the failure is remembered.
  expect(await flushPendingSessionSnapshot()).toBe(false)
  page.failing.clear()
  // No timer is armed now and nothing has changed. It is the remembered failure alone that makes
  // this flush write again.
  expect(await flushPendingSessionSnapshot()).toBe(true)
})

describe('a snapshot', () => {
  const source = (count: number, active: number, otherActive?: number) => ({
    tabs: Array.from({ length: count }, (_, place) => ({ itemId: `n_${place}` })),
    activeTabId: `n_${active}`,
    otherPaneActiveTabId: otherActive === undefined ? null : `n_${otherActive}`,
    splitTabIds: otherActive === undefined ? [] : [`n_${otherActive}`],
    focusedPane: 'primary' as const,
  })
  // The limit is 40. Of 45 tabs with n_42 active, the first 39 others stay, n_0 to n_38, and n_42
  // follows. Of 50 with two active ones, 38 others stay, n_0 to n_37, before n_45 and n_49.
  it.each([
    ['all of forty', source(40, 39), [38, 39]],
    ['the active one of 45', source(45, 42), [38, 42]],
    ['the active ones of both panes', source(50, 45, 49), [45, 49]],
  ])('holds %s', (_name, tabs, last) => {
    const { tabIds } = buildSessionSnapshot(tabs, 1, '')
    expect(tabIds).toHaveLength(40)
    expect(tabIds.slice(-2)).toEqual(last.map(place => `n_${place}`))
  })
})

// The strings stand for lists of one-letter ids: the saved order, those that came back, the wanted
// one and the expected one. With c gone from abcd, b is the nearest on its left. With a gone from
// abc nothing is on its left, so the first survivor, b, is taken.
it.each([
  ['the wanted one', 'abc', 'abc', 'b', 'b'],
  ['the nearest on its left', 'abcd', 'abd', 'c', 'b'],
  ['the first one when nothing is left of it', 'abc', 'bc', 'a', 'b'],
  ['none', 'abc', '', 'a', null],
])('after a restart %s is active', (_name, order, restored, desired, expected) => {
  expect(pickRestoreActive([...order], new Set(restored), desired)).toBe(expected)
})
