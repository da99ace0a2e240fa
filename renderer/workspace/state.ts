/*
 * Each function takes an EditorState and returns the next one, without touching a store or the
 * state it was given. A page lives either in tabs or in sideTabs: openers call giveTab first, so
 * that a page held at the side moves over with its text instead of being built anew, and then
 * focus or append it. Edits and saves go through changeTab, which replaces a single tab in
 * whichever list holds it. Closing goes through withoutTabs, which picks the next active tab of
 * both panes before it removes anything.
 */
import type { Item } from '../../shared/records'
import type { EditorPlaceholder } from '../shell'
import {
  clampSplitRatio,
  closeTab as closeTabInView,
  closeTabs as closeTabsInView,
  collapseVisiblyEmptySplit,
  focusActive,
  joinFocusedPane,
  moveTabToPane,
  type PaneFields,
  paneOf,
  placeNewTabActive,
  recombine,
  SINGLE_PANE,
  type SplitOrientation,
  splitView,
  type TabsView,
  visibleView,
} from './panes'
import { pickSpaceActiveTab, type SpaceBoundary, visibleSpaceTabs } from './space-tabs'
import {
  isUnsaved,
  loadedTab,
  placeholderTab,
  rebuiltTab,
  type TabText,
  tabFromItem,
  type WorkspaceTab,
  withBody,
  withFields,
  withRemoteItem,
  withSave,
  withTitle,
} from './tab-record'

// The editor workspace as rules from state to state. Where nothing changes, the same
// state comes back, and nobody is told.

export interface EditorState extends PaneFields {
  // Pages that no tab shows: the one at the side of board and calendar, and until they are stored
  // those that were there before, or were closed.
  sideTabs: readonly WorkspaceTab[]
  // Expanded over the window: sidebar and chat are hidden.
  workspaceOpen: boolean
  // Something is being opened: an empty workspace doesn't show its home yet.
  editorOpening: boolean
  // Behind the board or the calendar.
  editorMinimized: boolean
  // The last active tab of each space. May name a tab that was closed since.
  spaceActiveTabs: Readonly<Record<string, string>>
  // The primary pane's share.
  splitRatio: number
  splitOrientation: SplitOrientation
}

export const initialEditorState: EditorState = {
  workspaceOpen: false,
  editorOpening: false,
  editorMinimized: true,
  tabs: [],
  sideTabs: [],
  activeTabId: null,
  spaceActiveTabs: {},
  ...SINGLE_PANE,
  splitRatio: 0.5,
  splitOrientation: 'vertical',
}

type HeldTabs = Pick<EditorState, 'tabs' | 'sideTabs'>

// All that can hold what isn't stored.
export function heldTabs({ tabs, sideTabs }: HeldTabs): readonly WorkspaceTab[] {
  // Without side tabs the very array of the state is returned, so a caller comparing references
  // sees no change. With side tabs each call builds a new array.
  return sideTabs.length > 0 ? [...tabs, ...sideTabs] : tabs
}

export function tabOf(
  { tabs, sideTabs }: HeldTabs,
  itemId: string | null | undefined,
): WorkspaceTab | undefined {
  // A null or undefined id matches no tab, so callers may pass activeTabId as it is.
  const isOfItem = (tab: WorkspaceTab) => tab.itemId === itemId
  return tabs.find(isOfItem) ?? sideTabs.find(isOfItem)
}

// A page that was closed may still be held, without a tab.
export function hasTab({ tabs }: Pick<EditorState, 'tabs'>, itemId: string | null): boolean {
  return tabs.some(tab => tab.itemId === itemId)
}

/**
 * The rule for `change`: return the tab itself when nothing is different. Any new object, even one
 * with equal fields, makes a new state.
 */
export function changeTab(
  state: EditorState,
  itemId: string,
  change: (tab: WorkspaceTab) => WorkspaceTab,
): EditorState {
  const tab = tabOf(state, itemId)
  const changed = tab && change(tab)
  if (!changed || changed === tab) return state
  // Both lookups go by reference, which works because tabOf returned the very object in the list.
  // `with` copies the list and keeps the tab's position, so an edit never reorders tabs.
  const list = state.tabs.includes(tab) ? 'tabs' : 'sideTabs'
  return { ...state, [list]: state[list].with(state[list].indexOf(tab), changed) }
}

// Opening

export function openPlaceholderTab(before: EditorState, item: EditorPlaceholder): EditorState {
  // After giveTab a page that was held at the side is among the tabs, so the check below finds it
  // and focuses it. Without this step its unsaved text would stay behind in sideTabs.
  const state = giveTab(before, item.id)
  const next = tabOf(state, item.id)
    ? focusActive(state, item.id)
    : appendActive(state, placeholderTab(item))
  return { ...next, editorOpening: true, editorMinimized: false }
}

export function openTabFromItem(
  before: EditorState,
  item: Item,
  bodyOverride?: string,
): EditorState {
  const state = giveTab(before, item.id)
  const tab = tabOf(state, item.id)
  if (!tab) return bringToFront(appendActive(state, tabFromItem(item, bodyOverride)))
  // A loaded tab opened without an override only needs a refresh. A loading tab, or one that is to
  // show another text, goes through loadedTab, where typed text still wins: a loaded tab that is
  // dirty keeps its body and the override is dropped.
  const isReady = !tab.loading && bodyOverride === undefined
  const next = isReady
    ? refreshOpened(state, tab, item)
    : changeTab(state, item.id, () => loadedTab(tab, item, bodyOverride))
  return bringToFront(focusActive(next, item.id))
}

/**
 * Reaches further than setActiveTab: a page held at the side becomes a tab again, and the editor
 * comes out from behind the board. setActiveTab ignores held pages and leaves editorMinimized
 * alone.
 */
export function activateNoteTab(before: EditorState, itemId: string): EditorState {
  const state = giveTab(before, itemId)
  return tabOf(state, itemId) ? bringToFront(focusActive(state, itemId)) : state
}

export function setActiveTab(state: EditorState, itemId: string): EditorState {
  return hasTab(state, itemId) ? focusActive(state, itemId) : state
}

/**
 * A tab that exists is focused as it stands; unlike in openTabFromItem, nothing of `item` is
 * copied into it.
 */
export function addTab(before: EditorState, item: Item): EditorState {
  const state = giveTab(before, item.id)
  const next = tabOf(state, item.id)
    ? focusActive(state, item.id)
    : appendActive(state, tabFromItem(item))
  return bringToFront(next)
}

export function addTabInBackground(before: EditorState, item: Item): EditorState {
  const state = giveTab(before, item.id)
  // Returns `state`, not `before`: a page that giveTab has just taken from the side is a tab now,
  // though it isn't made active.
  if (tabOf(state, item.id)) return state
  const next = joinFocusedPane({ ...state, tabs: [...state.tabs, tabFromItem(item)] }, item.id)
  // The active tab stays as it was, unless there was none: then the new one takes the place, so
  // that the pane has something to show.
  return next.activeTabId === null ? { ...next, activeTabId: item.id } : next
}

// Beside board and calendar

export function addSideTab(state: EditorState, item: Item): EditorState {
  return tabOf(state, item.id)
    ? state
    : { ...state, sideTabs: [...state.sideTabs, tabFromItem(item)] }
}

// With all that it holds.
export function giveTab(state: EditorState, itemId: string): EditorState {
  // Looks at the side only. For a page that already has a tab, or that is unknown, the state comes
  // back as it was, so openers can call this without asking first.
  const tab = state.sideTabs.find(each => each.itemId === itemId)
  if (!tab) return state
  return joinFocusedPane({ ...dropSideTab(state, itemId), tabs: [...state.tabs, tab] }, itemId)
}

export function dropSideTab(state: EditorState, itemId: string): EditorState {
  return { ...state, sideTabs: state.sideTabs.filter(tab => tab.itemId !== itemId) }
}

// Editing and saving

export function updateTabBody(state: EditorState, itemId: string, body: string): EditorState {
  return changeTab(state, itemId, tab => withBody(tab, body))
}

export function updateTabTitle(state: EditorState, itemId: string, title: string): EditorState {
  return changeTab(state, itemId, tab => withTitle(tab, title))
}

/**
 * A tab can be dirty while its texts equal the stored ones, when its editor announced an edit it
 * hasn't handed over. Only that mark is cleared: with body "ab" over savedBody "a" the tab stays
 * dirty.
 */
export function clearTabPendingEdit(state: EditorState, itemId: string): EditorState {
  return changeTab(state, itemId, tab => (isUnsaved(tab) ? tab : withFields(tab, { dirty: false })))
}

/**
 * With `sent`, a field takes the stored value only if it hasn't changed since the save left. Sent
 * title "A", now "AB", stored "A": the tab keeps "AB" and stays dirty. Without `sent`, stored
 * fields replace those of the tab.
 */
export function markTabSaved(
  state: EditorState,
  itemId: string,
  stored: Partial<TabText>,
  sent?: Partial<TabText>,
): EditorState {
  return changeTab(state, itemId, tab => withSave(tab, stored, sent))
}

export function syncItemFromRemote(state: EditorState, item: Item): EditorState {
  return changeTab(state, item.id, tab => withRemoteItem(tab, item))
}

/**
 * Unlike syncItemFromRemote this replaces text that isn't stored yet, so it suits only callers
 * that mean to drop it. Pinning and the draft mark survive.
 */
export function reloadTabFromItem(state: EditorState, item: Item): EditorState {
  return changeTab(state, item.id, tab => rebuiltTab(tab, item))
}

// Closing. The next active tab is always one that shows: a close never leads into
// another space.

export function closeTab(state: EditorState, itemId: string, boundary: SpaceBoundary): EditorState {
  return withoutTabs(state, [itemId], boundary, view => closeTabInView(view, itemId))
}

export function closeTabs(
  state: EditorState,
  ids: readonly string[],
  boundary: SpaceBoundary,
  pivotId?: string,
): EditorState {
  return withoutTabs(state, ids, boundary, view => closeTabsInView(view, ids, pivotId))
}

// The tabs are closed for the user, and their pages held until they are stored.
export function putTabsAside(
  state: EditorState,
  ids: readonly string[],
  boundary: SpaceBoundary,
  pivotId?: string,
): EditorState {
  const [first, ...others] = ids
  if (!first) return state
  const next =
    others.length === 0
      ? closeTab(state, first, boundary)
      : closeTabs(state, ids, boundary, pivotId)
  // Taken from the state before the close, since `next` no longer has these tabs. One that was at
  // the side already was removed from there by the close too, so it comes back once, not twice.
  const aside = heldTabs(state).filter(tab => ids.includes(tab.itemId))
  return { ...next, sideTabs: [...next.sideTabs, ...aside] }
}

/**
 * Pages held at the side go as well. Whatever they hold that isn't stored is gone from the state
 * after this.
 */
export function closeAllTabs(state: EditorState): EditorState {
  return {
    ...state,
    ...SINGLE_PANE,
    tabs: [],
    sideTabs: [],
    activeTabId: null,
    spaceActiveTabs: {},
    workspaceOpen: false,
    editorOpening: false,
  }
}

// Order

export function reorderTab(
  state: EditorState,
  draggedId: string,
  targetId: string,
  place: 'before' | 'after',
): EditorState {
  const dragged = tabOf(state, draggedId)
  if (!dragged || draggedId === targetId || !tabOf(state, targetId)) return state
  const move = <Entry>(list: readonly Entry[], idOf: (entry: Entry) => string): Entry[] => {
    const entry = list.find(each => idOf(each) === draggedId)!
    const rest = list.filter(each => idOf(each) !== draggedId)
    // The target is looked up after the dragged entry is taken out, because that shifts the places
    // behind it. Tabs a, b, c with a dragged after c: the rest is b, c, the target stands at 1,
    // the insertion is at 2, and the result is b, c, a.
    const at = rest.findIndex(each => idOf(each) === targetId) + (place === 'after' ? 1 : 0)
    return rest.toSpliced(at, 0, entry)
  }
  const { splitTabIds } = state
  // `move` needs both ids in its list, so splitTabIds is reordered only when it has both. A drag
  // across panes changes the order of tabs and leaves each tab in its pane.
  const isWithinSecondary = splitTabIds.includes(draggedId) && splitTabIds.includes(targetId)
  return {
    ...state,
    tabs: move(state.tabs, tab => tab.itemId),
    splitTabIds: isWithinSecondary ? move(splitTabIds, id => id) : splitTabIds,
  }
}

// Panes

export function splitTabToOrientation(
  state: EditorState,
  itemId: string,
  splitOrientation: SplitOrientation,
  boundary: SpaceBoundary,
): EditorState {
  const next = moveTabToPane(state, itemId, 'secondary', boundary)
  // The move may not have happened. The orientation changes only when the tab really ended up in
  // the secondary pane.
  return paneOf(next, itemId) === 'secondary' ? { ...next, splitOrientation } : next
}

export function setSplitLayout(
  state: EditorState,
  ratio: number,
  splitOrientation: SplitOrientation,
): EditorState {
  // Clamped before the comparison, so that dragging on beyond the limit yields the same state
  // again instead of a new one for each step.
  const splitRatio = clampSplitRatio(ratio)
  const isSame = state.splitRatio === splitRatio && state.splitOrientation === splitOrientation
  return isSame ? state : { ...state, splitRatio, splitOrientation }
}

// Spaces

export function recordSpaceActiveTab(
  state: EditorState,
  spaceId: string,
  itemId: string,
): EditorState {
  if (state.spaceActiveTabs[spaceId] === itemId) return state
  return { ...state, spaceActiveTabs: { ...state.spaceActiveTabs, [spaceId]: itemId } }
}

// A split is a passing layout: it ends here, while all tabs stay open.
export function switchTabSpace(
  state: EditorState,
  spaceId: string,
  spaceProjectIds: ReadonlySet<string>,
): EditorState {
  const activeTabId = pickSpaceActiveTab({
    tabs: state.tabs,
    currentActiveTabId: state.activeTabId,
    remembered: state.spaceActiveTabs[spaceId],
    spaceProjectIds,
  })
  const next = { ...state, ...SINGLE_PANE, activeTabId }
  // With nothing to show in this space the expanded workspace is closed too; otherwise sidebar and
  // chat would stay hidden.
  return activeTabId ? next : { ...next, workspaceOpen: false, editorOpening: false }
}

/**
 * Laid over tabs that are already in the state; it opens none itself. activeTabId belongs to the
 * focused pane, otherPaneActiveTabId to the other one.
 */
export interface RestoredLayout {
  splitTabIds: readonly string[]
  activeTabId: string | null
  otherPaneActiveTabId: string | null
  focusedPane: 'primary' | 'secondary'
  pinnedIds: readonly string[]
}

// Tabs that didn't come back don't count.
export function applyRestoredLayout(state: EditorState, layout: RestoredLayout): EditorState {
  const tabs = state.tabs.map(tab => {
    const pinned = layout.pinnedIds.includes(tab.itemId)
    // An absent `pinned` counts as false, so a tab that was never pinned keeps its identity.
    return pinned === Boolean(tab.pinned) ? tab : { ...tab, pinned }
  })
  const open = (id: string | null) => (tabOf(state, id) ? id : null)
  const splitTabIds = layout.splitTabIds.filter(id => open(id))
  const active = open(layout.activeTabId)
  const otherActive = open(layout.otherPaneActiveTabId)
  // A split needs a tab on either side. None or all of them in the secondary pane means a single
  // pane, and firstOf below relies on finding a tab in each.
  if (splitTabIds.length === 0 || splitTabIds.length === tabs.length) {
    const activeTabId = active ?? otherActive ?? tabs[0]?.itemId ?? null
    return { ...state, ...SINGLE_PANE, tabs, activeTabId }
  }
  const { focusedPane } = layout
  // With focusedPane "secondary", splitTabIds of c alone and tabs a, b, c, firstOf(true) gives c
  // and firstOf(false) gives a.
  const firstOf = (isFocused: boolean) =>
    tabs.find(tab => (paneOf({ splitTabIds }, tab.itemId) === focusedPane) === isFocused)!.itemId
  return {
    ...state,
    tabs,
    splitTabIds,
    focusedPane,
    activeTabId: active ?? firstOf(true),
    otherPaneActiveTabId: otherActive ?? firstOf(false),
  }
}

export function hasVisibleTabs(state: EditorState, boundary: SpaceBoundary): boolean {
  const { tabs, activeTabId, otherPaneActiveTabId } = state
  return visibleSpaceTabs(tabs, boundary, activeTabId, otherPaneActiveTabId).length > 0
}

function appendActive(state: EditorState, tab: WorkspaceTab): EditorState {
  return placeNewTabActive({ ...state, tabs: [...state.tabs, tab] }, tab.itemId)
}

function bringToFront(state: EditorState): EditorState {
  return state.editorMinimized ? { ...state, editorMinimized: false } : state
}

function refreshOpened(state: EditorState, tab: WorkspaceTab, item: Item): EditorState {
  const next = tab.dirty ? state : syncItemFromRemote(state, item)
  // The sync leaves viewMode as it was for a diagram, so it is set here. The change works on
  // `each` because `tab` may have been replaced by the sync.
  return item.type === 'diagram'
    ? changeTab(next, item.id, each => withFields(each, { viewMode: 'diagram' }))
    : next
}

/**
 * `close` sees only the visible tabs of a pane and serves to name the next active one. The lists
 * themselves are filtered from the full state, so tabs of other spaces survive. The split is
 * checked afterwards, as the close may have left a pane with nothing visible.
 */
function withoutTabs(
  state: EditorState,
  ids: readonly string[],
  boundary: SpaceBoundary,
  close: (view: TabsView) => TabsView,
): EditorState {
  const panes = splitView(state)
  const active = {
    primary: close(visibleView(panes.primary, boundary)).activeTabId,
    secondary: close(visibleView(panes.secondary, boundary)).activeTabId,
  }
  const isLeft = (tab: WorkspaceTab) => !ids.includes(tab.itemId)
  const tabs = state.tabs.filter(isLeft)
  const sideTabs = state.sideTabs.filter(isLeft)
  const next = collapseVisiblyEmptySplit(
    { ...state, sideTabs, ...recombine(tabs, state.splitTabIds, active, state.focusedPane) },
    boundary,
  )
  return hasVisibleTabs(next, boundary)
    ? next
    : { ...next, workspaceOpen: false, editorOpening: false }
}
