// @vitest-environment jsdom
import { beforeEach, describe, expect, it, vi } from 'vitest'
import type { PageBridge } from '../../bridge/page-bridge'
import type { Item } from '../../shared/records'
import { useItemsStore } from '../items'
import { connectWorkspacePorts, useAppStore, useScopeStore } from '../shell'
import { useEditorStore } from './editor-store'
import { useItemLockStore } from './item-lock-store'
import { useNavHistoryStore } from './nav-history'
import { openEntry } from './open/open-entry'
import { openNoteEditor } from './open/open-item'
import { syncOpenTabsFromRefetch } from './open-tabs-sync'
import { connectWorkspace } from './save/install'
import { followSplitLayout } from './split-layout'

/**
 * Getters, not snapshots: each call reads the state as it is by then.
 */
const app = useAppStore.getState
const editor = useEditorStore.getState
const history = useNavHistoryStore.getState
/**
 * The given fields win over the defaults. Tests about stale answers rely on the default time being
 * older than the ones they set.
 */
const item = (fields: Partial<Item> & { id: string }) =>
  ({
    type: 'note',
    title: fields.id,
    body: 'текст',
    project_id: 'p',
    updated_at: '2026-01-01T00:00:00.000Z',
    ...fields,
  }) as Item

// Opens what stands in the item list, as the editor's own part does.
const openEditor = async (id: string) => {
  const found = useItemsStore.getState().items.find(each => each.id === id)
  // Tells the caller that nothing was opened: going back over a removed page depends on this
  // answer.
  if (!found) return 'missing'
  editor().openTabFromItem(found)
  return 'opened'
}

// The stores live as long as the module, so tabs, locks, items and history would otherwise pass
// from one test to the next. An index of -1 goes with an empty history.
beforeEach(() => {
  connectWorkspace()
  connectWorkspacePorts({ openNoteEditor: openEditor, openDiagramEditor: openEditor })
  editor().closeAllTabs()
  useItemLockStore.getState().resetAll()
  useItemsStore.setState({ items: [] })
  useNavHistoryStore.setState({ entries: [], index: -1 })
})

describe('opening an item', () => {
  it.each([
    ['n_1', 'board', 'editor'],
    ['m_1', 'board', 'editor'],
    ['d_1', 'board', 'editor'],
    ['x_1', 'board', 'panel'],
    // The panel would lie behind it.
    ['x_1', 'editor', 'editor'],
  ])('shows %s, which is not loaded, from the %s in the %s', (id, from, place) => {
    useEditorStore.setState({ editorMinimized: from === 'board' })
    const opened = vi.fn(async () => 'opened')
    connectWorkspacePorts({ openNoteEditor: opened, openDiagramEditor: opened })
    // An item selected by the row before would spoil the check for null, as the common preparation
    // leaves the selection alone.
    app().closeItem()
    app().openItem(id)
    // From the board, x_1 gives no call and becomes the selected item. From the editor it gives
    // one call and nothing is selected.
    expect(opened).toHaveBeenCalledTimes(place === 'editor' ? 1 : 0)
    expect(app().selectedItemId).toBe(place === 'panel' ? id : null)
  })

  it('asks for the password of a locked page and keeps its unsaved text', () => {
    const clean = item({ id: 'n_clean', locked: true })
    const dirty = item({ id: 'n_dirty', locked: true })
    for (const each of [clean, dirty]) {
      useItemsStore.getState().updateLocal(each)
      // Opened directly in the store, past the question for the password, so that both locked
      // pages have a tab to begin with.
      editor().openTabFromItem(each)
    }
    editor().updateTabBody('n_dirty', 'не сохранено')
    for (const { id } of [clean, dirty]) {
      app().openItem(id)
      expect(useItemLockStore.getState().pending).toMatchObject({ id, mode: 'open' })
    }
    // An array must match in length too: the tab of n_clean is gone, while n_dirty keeps its tab
    // and its text.
    expect(editor().tabs).toMatchObject([{ itemId: 'n_dirty', body: 'не сохранено' }])
  })
})

it('a page whose lock was taken off opens at once, though the tree still shows it', async () => {
  // Whatever is asked, the answer is the page without a lock, which contradicts the entry below.
  window.api = {
    invoke: async () => item({ id: 'n_1' }),
    on: () => () => {},
  } as never as PageBridge
  useItemsStore.setState({ items: [item({ id: 'n_1' })] })
  const entry = {
    id: 'n_1',
    title: 'Ключи',
    type: 'note',
    entryType: 'note',
    locked: true,
  } as const
  // Nothing is awaited here, so the check after it polls until the tab is active.
  openEntry(entry, 'p')
  await expect.poll(() => editor().activeTabId).toBe('n_1')
  expect(useItemLockStore.getState().pending).toBeNull()
})

it('a page opened beside another leaves that one on show', async () => {
  window.api = {
    // Answers with the very page that was asked for, so that each id can be opened.
    invoke: async (_: string, { id }: { id: string }) => item({ id }),
    on: () => () => {},
  } as unknown as PageBridge
  for (const id of ['n_a', 'n_b', 'n_c']) editor().openTabFromItem(item({ id }))
  editor().activateNoteTab('n_a')
  await openNoteEditor('n_c', { beside: true })
  const besideEachOther = { activeTabId: 'n_c', otherPaneActiveTabId: 'n_a' }
  expect(editor()).toMatchObject(besideEachOther)
  // Where it stands there already, it stays.
  editor().activateNoteTab('n_a')
  // Now n_c already has its place in the other pane: the result must be the same pair, with
  // neither page changing sides.
  await openNoteEditor('n_c', { beside: true })
  expect(editor()).toMatchObject(besideEachOther)
})

it('goes back over pages that are gone, and stays where nothing opens', async () => {
  for (const id of ['n_a', 'n_b', 'n_c']) {
    useItemsStore.getState().updateLocal(item({ id }))
    await openEditor(id)
    // Leaves three entries, n_a, n_b and n_c at 0, 1 and 2, with the last one current.
    history().push({
      scope: useScopeStore.getState().scope,
      view: 'board',
      container: { kind: 'editor', itemId: id },
      fullscreen: false,
    })
  }
  useItemsStore.getState().removeLocal('n_b')
  // From 2 the step to 1 finds n_b missing and goes on to 0.
  await history().back()
  expect(editor().activeTabId).toBe('n_a')
  expect(history()).toMatchObject({ index: 0, isNavigating: false })
  // The entry of the removed page stays in the list, which is why the jump below can still aim at
  // it.
  expect(history().entries).toHaveLength(3)

  // Unlike a step back, a jump to a missing page looks for no neighbour: page and index stay as
  // they were.
  await history().jumpTo(1)
  expect(editor().activeTabId).toBe('n_a')
  expect(history().index).toBe(0)
})

describe('after the item list changed', () => {
  const answerWith = (answer: Item, meanwhile = () => {}) => {
    const invoke = async () => {
      // Runs while the request is under way, before its answer arrives: this is how a save gets in
      // between.
      meanwhile()
      return answer
    }
    window.api = { invoke, on: () => () => {} } as unknown as PageBridge
  }

  it('takes over what was stored elsewhere, but no answer older than the last save', async () => {
    editor().openTabFromItem(item({ id: 'n_a' }))
    const saved = item({ id: 'n_a', body: 'новое', updated_at: '2026-01-02T00:00:00.000Z' })
    // Stamped a day later than the open tab, so its text is taken over.
    answerWith(saved)
    await syncOpenTabsFromRefetch()
    expect(editor().tabs[0]?.body).toBe('новое')

    const later = { ...saved, updated_at: '2026-01-03T00:00:00.000Z' }
    // The answer carries the default time of 1 January, while the list receives a copy of 3
    // January during the request. The answer is thus the older one and must change neither the tab
    // nor the list.
    answerWith(item({ id: 'n_a', body: 'старое' }), () =>
      useItemsStore.getState().updateLocal(later),
    )
    await syncOpenTabsFromRefetch()
    expect(editor().tabs[0]?.body).toBe('новое')
    expect(useItemsStore.getState().items).toMatchObject([{ updated_at: later.updated_at }])
  })
})

it('stores the split when the divider rests, and a turn at once', async () => {
  // Must come before the split is followed and changed, so that the waiting runs on the fake
  // clock.
  vi.useFakeTimers()
  const _stop = followSplitLayout()
  const saved: unknown[] = []
  window.api = {
    invoke: async (channel: string, payload: unknown) => saved.push([channel, payload]),
    on: () => () => {},
  } as unknown as PageBridge
  // Three moves in a row make one save, of the last value. That 0.1 is stored as 0.25, because the
  // ratio is held within bounds.
  for (const ratio of [0.4, 0.3, 0.1]) editor().setSplitRatio(ratio)
  // One millisecond short of the 400 that the divider has to rest.
  await vi.advanceTimersByTimeAsync(399)
  expect(saved).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect(saved).toEqual([['settings:save', { splitRatio: 0.25, splitOrientation: 'vertical' }]])

  // The new ratio is still waiting when the turn comes. The save carries both, and the second that
  // passes afterwards must not bring another one for the ratio alone.
  editor().setSplitRatio(0.6)
  editor().toggleSplitOrientation()
  await vi.advanceTimersByTimeAsync(1000)
  expect(saved.slice(1)).toEqual([
    ['settings:save', { splitRatio: 0.6, splitOrientation: 'horizontal' }],
  ])
  stop()
  vi.useRealTimers()
})
