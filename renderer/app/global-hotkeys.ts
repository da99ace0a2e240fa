/*
 * Turns key presses and the side buttons of the mouse into actions on the app, editor and history
 * stores. A key press is tried against one ordered table, and the first entry that matches takes
 * it. The entries read the stores when the key is pressed, so the listeners are added once and
 * hold no state of their own. Tab commands work on the tabs visible in the focused pane, and
 * several of them do nothing while the editor is minimized.
 */
import { useEffect } from 'react'
import { matchesCheatSheetHotkey } from '../chrome'
import { itemById, useItemsStore } from '../items'
import {
  flushPendingEditorSaves,
  isPrintHotkey,
  isWorkspaceHotkey,
  type KeyPress,
  matchesChatHotkey,
  matchesCloseTabHotkey,
  matchesCycleTabHotkey,
  matchesOutlineHotkey,
  matchesReopenTabHotkey,
  matchesSearchPaletteHotkey,
  matchesSidebarHotkey,
  matchesSplitOrientationHotkey,
  matchesSplitTabHotkey,
  matchesWorkspaceFullscreenHotkey,
  matchFocusPaneHotkey,
  matchGotoTabHotkey,
  useAppStore,
  workspacePorts,
} from '../shell'
import { isAnyModalOpen } from '../ui'
import {
  isSplit,
  popClosedTab,
  spaceBoundary,
  splitView,
  tabOf,
  useEditorStore,
  useNavHistoryStore,
  visibleSpaceTabs,
  type WorkspaceTab,
} from '../workspace'
import { areas } from './areas'

// The keys of the whole window. They act inside texts too, unless the focused part keeps
// the key to itself.
export function useGlobalHotkeys(): void {
  useEffect(() => {
    window.addEventListener('keydown', onKeyDown)
    window.addEventListener('auxclick', onSideButton)
    return () => {
      window.removeEventListener('keydown', onKeyDown)
      window.removeEventListener('auxclick', onSideButton)
    }
  }, [])
}

interface Hotkey {
  matches(press: KeyPress): boolean
  run(event: KeyboardEvent): void
}

/**
 * The getState functions are kept, not their results: app() reads the state at each call. A stored
 * result would stay as it was when the module loaded.
 */
const app = useAppStore.getState
const editor = useEditorStore.getState
const history = useNavHistoryStore.getState

// The first that matches acts.
const hotkeys: readonly Hotkey[] = [
  { matches: matchesCheatSheetHotkey, run: () => app().setCheatSheetOpen(true) },
  { matches: matchesSidebarHotkey, run: () => areas.Sidebar && app().toggleSidebar() },
  { matches: matchesChatHotkey, run: () => areas.Chat && app().toggleChat() },
  // A key held down prints once.
  { matches: press => isPrintHotkey(press), run: event => event.repeat || areas.printPage?.() },
  {
    matches: matchesSearchPaletteHotkey,
    run: () => areas.QuickSearch && app().toggleSearchOpen(),
  },
  {
    matches: matchesSplitOrientationHotkey,
    run: () => isSplit(editor()) && editor().toggleSplitOrientation(),
  },
  { matches: matchesSplitTabHotkey, run: toggleSplit },
  { matches: matchesCloseTabHotkey, run: closeActiveTab },
  { matches: matchesReopenTabHotkey, run: reopenTab },
  {
    matches: matchesOutlineHotkey,
    // A minimized editor ends the expression at its left side, so the outline isn't toggled out of
    // sight.
    run: () => editor().editorMinimized || areas.toggleOutline?.(),
  },
  { matches: press => matchFocusPaneHotkey(press) !== null, run: focusPane },
  { matches: press => press.altKey && press.key === 'ArrowLeft', run: () => history().back() },
  { matches: press => press.altKey && press.key === 'ArrowRight', run: () => history().forward() },
  { matches: matchesCycleTabHotkey, run: event => cycleWorkspaceTab(event.shiftKey ? -1 : 1) },
  {
    // Compared with null, because the first tab has index 0, which is falsy. The ?? 0 below only
    // satisfies the type: run gets the same event that has just matched.
    matches: press => matchGotoTabHotkey(press) !== null,
    run: event => gotoWorkspaceTab(matchGotoTabHotkey(event) ?? 0),
  },
  {
    matches: matchesWorkspaceFullscreenHotkey,
    run: () => void handleWorkspaceFullscreenHotkey(),
  },
]

export function onKeyDown(event: KeyboardEvent): void {
  if (isAnyModalOpen()) {
    // Behind a dialog no hotkey runs, but the browser's own action for these keys is still held
    // back.
    if (isWorkspaceHotkey(event)) event.preventDefault()
    return
  }
  const hotkey = hotkeys.find(each => each.matches(event))
  if (!hotkey) return
  // Comes before run and doesn't depend on its outcome: a hotkey whose area is absent, or whose
  // pane isn't split, is still kept from the browser.
  event.preventDefault()
  hotkey.run(event)
}

function onSideButton(event: MouseEvent): void {
  // 3 and 4 are the back and forward buttons. The middle button also raises auxclick and has to
  // pass untouched.
  if (event.button !== 3 && event.button !== 4) return
  event.preventDefault()
  if (event.button === 3) history().back()
  else history().forward()
}

// What the tab bar of the focused pane shows.
function focusedPaneTabs(): WorkspaceTab[] {
  const state = editor()
  const { tabs, activeTabId } = splitView(state)[state.focusedPane]
  return visibleSpaceTabs(tabs, spaceBoundary(), activeTabId)
}

export function cycleWorkspaceTab(delta: 1 | -1): void {
  const { activeTabId, editorMinimized, setActiveTab } = editor()
  const tabs = focusedPaneTabs()
  if (editorMinimized || tabs.length < 2) return
  const place = tabs.findIndex(tab => tab.itemId === activeTabId)
  // Adding the length keeps the remainder from going negative: with 3 tabs, one step back from
  // place 0 gives (0 - 1 + 3) % 3 = 2, the last tab. If the active tab isn't among the visible
  // ones, place is -1 and a step forward lands on 0.
  const next = tabs[(place + delta + tabs.length) % tabs.length]
  if (next) setActiveTab(next.itemId)
}

export function gotoWorkspaceTab(index: number): void {
  // An index past the last tab gives undefined, and the key does nothing.
  const tab = focusedPaneTabs()[index]
  if (tab && !editor().editorMinimized) editor().setActiveTab(tab.itemId)
}

function toggleSplit(): void {
  if (isSplit(editor())) editor().unsplit()
  else if (focusedPaneTabs().length >= 2) editor().splitFocusedTabToSide()
}

function closeActiveTab(): void {
  const tab = tabOf(editor(), editor().activeTabId)
  // A pinned tab isn't closed by the key.
  if (tab && !tab.pinned && !editor().editorMinimized) {
    void workspacePorts.requestCloseTab(tab.itemId)
  }
}

function reopenTab(): void {
  const itemId = popClosedTab()
  if (itemId) app().openItem(itemId)
}

function focusPane(event: KeyboardEvent): void {
  const pane = matchFocusPaneHotkey(event)
  if (pane && isSplit(editor())) editor().focusPane(pane)
}

export function toggleWorkspaceExpanded(): void {
  // workspaceOpen is read before restoreEditor runs, so the last line flips the value that held
  // when the key was pressed.
  const { editorMinimized, restoreEditor, setWorkspaceOpen, tabs, workspaceOpen } = editor()
  if (tabs.length === 0) return
  if (editorMinimized) restoreEditor()
  setWorkspaceOpen(!workspaceOpen)
}

// Without a tab the item of the side panel is shown large.
export async function handleWorkspaceFullscreenHotkey(): Promise<void> {
  if (editor().tabs.length > 0) {
    toggleWorkspaceExpanded()
    return
  }
  const { selectedItemId } = app()
  if (!selectedItemId) return
  // The item is opened again in another place, so pending edits are written first. It is looked up
  // only after this wait, since it may have left the store meanwhile.
  await flushPendingEditorSaves()
  const item = itemById(useItemsStore.getState().items, selectedItemId)
  if (!item) return
  const { openDiagramEditor, openNoteEditor } = workspacePorts
  const open = item.type === 'diagram' ? openDiagramEditor : openNoteEditor
  await open(item.id, { fullscreen: true })
}
