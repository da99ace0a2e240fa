import { itemById, useItemsStore } from '../../items'
import { useAppStore } from '../../shell'
import { giveFocusBack, translateCached as t, useToastStore } from '../../ui'
import { useEditorStore } from '../editor-store'
import { gateLockedOpen } from '../item-lock-store'
import { awaitPage, leaveKeyboard } from '../keyboard/awaited-page'
import { amendLocation, runWithoutCapture } from '../nav-history'
import { adoptOpenTabRows } from '../open-tabs-sync'
import { saveTab } from '../save/tab-save'
import { loadItem } from './load-item'
import { tellOfFailure } from './open-item'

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
      if (selectedItemId) void show(selectedItemId)
    }),
    // Whoever opens it in the editor has it there.
    useEditorStore.subscribe(({ tabs }, before) => {
      const { closeItem, selectedItemId } = app()
      if (!selectedItemId || tabs === before.tabs) return
      if (tabs.some(tab => tab.itemId === selectedItemId)) runWithoutCapture(closeItem)
    }),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}

// True: all of it is stored, or there is none.
export async function saveSidePage(): Promise<boolean> {
  const { selectedItemId } = app()
  return selectedItemId === null || saveTab(selectedItemId)
}

// What can't be stored stays where it is.
export async function requestCloseSidePage(): Promise<void> {
  const { selectedItemId } = app()
  const isStored = await saveSidePage()
  if (isStored && app().selectedItemId === selectedItemId) app().closeItem()
}

// What had the keyboard before the panel.
let opener: Element | null = null

// For the panel that closes.
export function returnKeyboard(): void {
  if (opener instanceof HTMLElement && opener.isConnected) giveFocusBack(opener)
}

async function show(itemId: string): Promise<void> {
  const { activeElement } = document
  if (!activeElement?.closest('[data-item-panel]')) opener = activeElement
  leaveKeyboard()
  const page = awaitPage(itemId)
  const isLeft = () => app().selectedItemId !== itemId
  try {
    const item = await loadItem(itemId)
    if (isLeft()) return
    if (!item || gateLockedOpen(item)) {
      app().closeItem()
      return
    }
    adoptOpenTabRows([item])
    if (isHeld(itemId)) editor().syncItemFromRemote(item)
    else editor().addSideTab(item)
    // It is known by its title now.
    amendLocation()
  } catch (error) {
    tellOfFailure(error)
    if (!isLeft()) app().closeItem()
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
