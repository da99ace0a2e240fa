/*
 * Maps key presses to actions on tabs and panes, and toggles the expanded workspace. The handlers
 * read the stores when they run, so the table itself holds no state. Cycling and jumping count
 * only the tabs that the focused pane shows in the current space, and both call leaveName before
 * the active tab changes.
 */
import { itemById, useItemsStore } from '../items'
import {
  flushPendingEditorSaves,
  type Hotkey,
  matchesCloseTabHotkey,
  matchesCycleTabHotkey,
  matchesReopenTabHotkey,
  matchesSplitOrientationHotkey,
  matchesSplitTabHotkey,
  matchFocusPaneHotkey,
  matchGotoTabHotkey,
  useAppStore,
  workspacePorts,
} from '../shell'
import { popClosedTab } from './closed-tabs'
import { spaceBoundary, useEditorStore } from './editor-store'
import { isHoldingKeys } from './keyboard/key-holder'
import { isSplit, splitView } from './panes'
import { focusActivePage } from './save/pane-registry'
import { leaveName } from './save/tab-titles'
import { visibleSpaceTabs } from './space-tabs'
import { tabOf } from './state'
import type { WorkspaceTab } from './tab-record'

/**
 * The getters are kept, not their results: each call reads the current state, while destructured
 * values stay as they were at that moment.
 */
const app = useAppStore.getState
const editor = useEditorStore.getState

// The keys over tabs and panes, wherever the focus is.
export const tabHotkeys: readonly Hotkey[] = [
  {
    action: 'hotkeys.global.splitOrientation',
    matches: matchesSplitOrientationHotkey,
    run: () => isSplit(editor()) && editor().toggleSplitOrientation(),
  },
  { action: 'hotkeys.global.splitTab', matches: matchesSplitTabHotkey, run: toggleSplit },
  { action: 'hotkeys.global.closeTab', matches: matchesCloseTabHotkey, run: closeActiveTab },
  { action: 'hotkeys.global.reopenTab', matches: matchesReopenTabHotkey, run: reopenTab },
  {
    action: 'hotkeys.global.focusPane',
    matches: press => matchFocusPaneHotkey(press) !== null,
    run: focusPane,
  },
  {
    action: 'hotkeys.global.cycleTab',
    // After a page that is yet to come it waits for its turn, as the others do.
    matches: press => matchesCycleTabHotkey(press) && !isHoldingKeys(),
    // A text that is written on a canvas would be indented by it.
    isFirst: true,
    run: event => cycleWorkspaceTab(event.shiftKey ? -1 : 1),
  },
  {
    action: 'hotkeys.global.gotoTab',
    // Compared with null because 0 is a valid index, the first tab, and would fail a plain truth
    // test.
    matches: press => matchGotoTabHotkey(press) !== null,
    run: event => gotoWorkspaceTab(matchGotoTabHotkey(event) ?? 0),
  },
]

// What the tab bar of the focused pane shows.
function focusedPaneTabs(): WorkspaceTab[] {
  const state = editor()
  const { tabs, activeTabId } = splitView(state)[state.focusedPane]
  return visibleSpaceTabs(tabs, spaceBoundary(), activeTabId)
}

function cycleWorkspaceTab(delta: 1 | -1): void {
  const { activeTabId, editorMinimized, setActiveTab } = editor()
  const tabs = focusedPaneTabs()
  if (editorMinimized || tabs.length < 2) return
  const place = tabs.findIndex(tab => tab.itemId === activeTabId)
  // Adding the length keeps the sum from going below zero, where % would give a negative index. At
  // place 0 of 3 tabs, going back: (0 - 1 + 3) % 3 = 2, the last tab.
  const next = tabs[(place + delta + tabs.length) % tabs.length]
  if (!next) return
  leaveName()
  setActiveTab(next.itemId)
}

/**
 * The index counts from 0 over the visible tabs. Beyond the last one there is no tab, and nothing
 * happens.
 */
function gotoWorkspaceTab(index: number): void {
  const tab = focusedPaneTabs()[index]
  if (!tab || editor().editorMinimized) return
  leaveName()
  editor().setActiveTab(tab.itemId)
}

/**
 * Splitting needs two visible tabs, so that one stays when the other goes to the side.
 */
function toggleSplit(): void {
  if (isSplit(editor())) editor().unsplit()
  else if (focusedPaneTabs().length >= 2) editor().splitFocusedTabToSide()
}

/**
 * Pinned tabs and a minimized editor ignore the key. The close is requested through the port, not
 * done on the store here, and its result isn't awaited.
 */
function closeActiveTab(): void {
  const tab = tabOf(editor(), editor().activeTabId)
  if (tab && !tab.pinned && !editor().editorMinimized) {
    void workspacePorts.requestCloseTab(tab.itemId)
  }
}

function reopenTab(): void {
  const itemId = popClosedTab()
  if (itemId) app().openItem(itemId, { takesKeyboard: true })
}

function focusPane(event: KeyboardEvent): void {
  const pane = matchFocusPaneHotkey(event)
  if (!pane || !isSplit(editor())) return
  // The pane changes first, so that focusActivePage runs with the new pane in focus.
  editor().focusPane(pane)
  focusActivePage()
}

function toggleWorkspaceExpanded(): void {
  const { editorMinimized, restoreEditor, setWorkspaceOpen, tabs, workspaceOpen } = editor()
  if (tabs.length === 0) return
  if (editorMinimized) restoreEditor()
  // Toggles from the value read above, before restoreEditor ran.
  setWorkspaceOpen(!workspaceOpen)
}

// What stands at the side of board or calendar is meant, when something does.
export async function toggleFullscreen(): Promise<void> {
  const { selectedItemId } = app()
  if (!selectedItemId) {
    toggleWorkspaceExpanded()
    return
  }
  // Awaited before the item is looked up, so that the lookup sees the items as they are after the
  // saves. If the item is gone by then, nothing opens.
  await flushPendingEditorSaves()
  const item = itemById(useItemsStore.getState().items, selectedItemId)
  if (!item) return
  const { openDiagramEditor, openNoteEditor } = workspacePorts
  const open = item.type === 'diagram' ? openDiagramEditor : openNoteEditor
  await open(item.id, { fullscreen: true })
}
