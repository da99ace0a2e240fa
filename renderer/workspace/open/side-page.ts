import { itemById, useItemsStore } from '../../items'
import { useAppStore } from '../../shell'
import { giveFocusBack, translateCached as t, useToastStore } from '../../ui'
import { useEditorStore } from '../editor-store'
import { gateLockedOpen } from '../item-lock-store'
import { awaitPage } from '../keyboard/awaited-page'
import { leaveKeyboard } from '../keyboard/place'
import { amendLocation, captureLocation, runWithoutCapture } from '../nav-history'
import { adoptOpenTabRows } from '../open-tabs-sync'
import { useWorkspaceChromeStore } from '../save/chrome-store'
import { flushPanesOrRefuse, saveTab } from '../save/tab-save'
import type { WorkspaceTab } from '../tab-record'
import { loadItem } from './load-item'
import { type EditorOpenOutcome, tellOfFailure, tellThatGone } from './open-item'

// The page at the side of board and calendar (`selectedItemId`) is held, written and saved like
// that of a tab. Only the strip doesn't show it.

const app = useAppStore.getState
const editor = useEditorStore.getState

// Answers how to stop.
export function followSidePage(): () => void {
  const stops = [
    useAppStore.subscribe(({ selectedItemId }, before) => {
      if (selectedItemId === before.selectedItemId) return
      if (before.selectedItemId) void leave(before.selectedItemId)
    }),
    useEditorStore.subscribe((state, before) => {
      const { closeItem, selectedItemId } = app()
      if (!selectedItemId) return
      const isOfPage = ({ itemId }: WorkspaceTab) => itemId === selectedItemId
      // Whoever opens it in the editor has it there.
      const isInEditor = state.tabs.some(isOfPage)
      const isClosed = before.sideTabs.some(isOfPage) && !state.sideTabs.some(isOfPage)
      if (isInEditor || isClosed) runWithoutCapture(closeItem)
    }),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}

// Rejects as the editors do.
export async function openAtSide(itemId: string, isFull: boolean): Promise<EditorOpenOutcome> {
  // The page takes the place of another one, whose text must have been read.
  flushPanesOrRefuse()
  const isThere = app().selectedItemId === itemId
  useAppStore.setState({ selectedItemId: itemId, itemPanelFullscreen: isFull })
  captureLocation()
  return isThere ? 'opened' : show(itemId)
}

// True: all of it is stored, or there is none.
export async function saveSidePage(): Promise<boolean> {
  const { selectedItemId } = app()
  return selectedItemId === null || saveTab(selectedItemId)
}

// What can't be stored stays where it is, unless the user gives it up.
export async function requestCloseSidePage(): Promise<void> {
  const { selectedItemId } = app()
  if (!(await leaveSidePage()) && selectedItemId) {
    useWorkspaceChromeStore.getState().askCloseTabs([selectedItemId])
  }
}

// For whoever only turns to something else. False: it isn't stored, and stays.
export async function leaveSidePage(): Promise<boolean> {
  const { selectedItemId } = app()
  const isStored = await saveSidePage()
  if (isStored && app().selectedItemId === selectedItemId) app().closeItem()
  return isStored
}

// What had the keyboard before the panel.
let opener: Element | null = null

// For the panel that closes.
export function returnKeyboard(): void {
  if (opener instanceof HTMLElement && opener.isConnected) giveFocusBack(opener)
}

async function show(itemId: string): Promise<EditorOpenOutcome> {
  const { activeElement } = document
  if (!activeElement?.closest('[data-item-panel]')) opener = activeElement
  leaveKeyboard()
  const page = awaitPage(itemId)
  const isLeft = () => app().selectedItemId !== itemId
  try {
    const item = await loadItem(itemId)
    if (isLeft()) return 'opened'
    const isGated = item && gateLockedOpen(item)
    if (!item || isGated) {
      app().closeItem()
      if (!item) tellThatGone()
      return isGated ? 'gated' : 'missing'
    }
    adoptOpenTabRows([item])
    if (isHeld(itemId)) editor().syncItemFromRemote(item)
    else editor().addSideTab(item)
    // The page is known by its title now.
    amendLocation()
    return 'opened'
  } catch (error) {
    tellOfFailure(error)
    if (!isLeft()) app().closeItem()
    throw error
  } finally {
    page.end()
  }
}

async function leave(itemId: string): Promise<void> {
  const isStored = await saveTab(itemId)
  // The user has come back to it, or opened it in the editor.
  if (app().selectedItemId === itemId || !isHeld(itemId)) return
  if (isStored) {
    editor().dropSideTab(itemId)
    forgetRow(itemId)
    return
  }
  editor().giveTab(itemId)
  useToastStore.getState().push(t('editorOpen.unsavedFlushWarn'), 'warn')
}

// The list holds the items of the current project. With the row of another one the next click
// would lead elsewhere than this one did.
function forgetRow(itemId: string): void {
  const { items, removeLocal } = useItemsStore.getState()
  const { currentProjectId } = app()
  const row = itemById(items, itemId)
  if (currentProjectId && row?.project_id !== currentProjectId) removeLocal(itemId)
}

function isHeld(itemId: string): boolean {
  return editor().sideTabs.some(tab => tab.itemId === itemId)
}
