import { useAppStore } from '../../shell'
import { spaceBoundary, useEditorStore } from '../editor-store'
import { awaitPage } from '../keyboard/awaited-page'
import { closeTabs, tabOf } from '../state'
import { useWorkspaceChromeStore } from './chrome-store'
import { discardFreshDraft, isDiscardableFreshDraft } from './fresh-drafts'
import { saveTab } from './tab-save'
import { leaveTabTitle } from './tab-titles'

// A tab closes when all of it is stored. What can't be stored stays open, and the user is
// asked (`useWorkspaceChromeStore`).

export function requestCloseTab(itemId: string): Promise<void> {
  return requestCloseTabs([itemId])
}

let lastClosing: Promise<void> = Promise.resolve()

// Whoever wants the last tab back may ask for it while it is still being saved.
export function tabsAreClosed(): Promise<void> {
  return lastClosing.catch(() => {})
}

export function requestCloseTabs(itemIds: readonly string[], pivotId?: string): Promise<void> {
  lastClosing = closeWhenSaved(itemIds, pivotId)
  return lastClosing
}

async function closeWhenSaved(itemIds: readonly string[], pivotId?: string): Promise<void> {
  leaveTabTitle()
  // What is typed from now on belongs to the page that will be in front then.
  const state = useEditorStore.getState()
  const nextId = closeTabs(state, itemIds, spaceBoundary(), pivotId).activeTabId
  const next = nextId && nextId !== state.activeTabId ? awaitPage() : null
  try {
    const failed = await saveForClosing(itemIds)
    const closing = itemIds.flatMap(id => (failed.has(id) ? [] : (openTab(id) ?? [])))
    const drafts = closing.filter(isDiscardableFreshDraft)
    finishCloseTabs(
      closing.map(tab => tab.itemId),
      pivotId,
    )
    for (const { itemId } of drafts) void discardFreshDraft(itemId)
    const { activeTabId } = useEditorStore.getState()
    if (activeTabId) next?.comes(activeTabId)
    if (failed.size > 0) useWorkspaceChromeStore.getState().askCloseTabs([...failed])
  } finally {
    next?.end()
  }
}

// The user gives up what couldn't be saved.
export function confirmPendingClose(): void {
  const { clearConfirm, pendingCloseTabIds } = useWorkspaceChromeStore.getState()
  finishCloseTabs(pendingCloseTabIds, pendingCloseTabIds[0])
  clearConfirm()
}

export function cancelPendingClose(): void {
  useWorkspaceChromeStore.getState().clearConfirm()
}

function finishCloseTabs(itemIds: readonly string[], pivotId?: string): void {
  const [first, ...others] = itemIds
  if (!first) return
  const editor = useEditorStore.getState()
  if (others.length === 0) editor.closeTab(first)
  else editor.closeTabs(itemIds, pivotId)
  const { closeItem, selectedItemId } = useAppStore.getState()
  if (selectedItemId && itemIds.includes(selectedItemId)) closeItem()
}

// Answers the tabs that couldn't be saved. One that the user types into while the others
// are being saved is saved again.
async function saveForClosing(itemIds: readonly string[]): Promise<ReadonlySet<string>> {
  const failed = new Set<string>()
  let left = itemIds
  while (left.length > 0) {
    for (const id of left) {
      const isStored = await saveTab(id).catch(() => false)
      if (!isStored || openTab(id)?.saveFailed) failed.add(id)
    }
    left = itemIds.filter(id => !failed.has(id) && openTab(id)?.dirty)
  }
  return failed
}

function openTab(itemId: string) {
  return tabOf(useEditorStore.getState(), itemId)
}
