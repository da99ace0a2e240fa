import { useAppStore } from '../../shell'
import { purgeClosedTabs } from '../closed-tabs'
import { useEditorStore } from '../editor-store'
import { type EditorState, hasTab } from '../state'
import type { WorkspaceTab } from '../tab-record'
import { useWorkspaceChromeStore } from './chrome-store'
import { discardFreshDraft, isDiscardableFreshDraft } from './fresh-drafts'
import { flushFailureClaim, flushPanes } from './pane-registry'
import { OVERDUE_MS, saveTab } from './tab-save'
import { leaveName } from './tab-titles'

// A tab closes at once, and what it holds is stored behind that. What can't be stored comes back,
// and the user is asked (`useWorkspaceChromeStore`).

const editor = useEditorStore.getState

export function requestCloseTab(itemId: string): Promise<void> {
  return requestCloseTabs([itemId])
}

// Resolves when all of it is stored, or the user is asked.
export async function requestCloseTabs(
  itemIds: readonly string[],
  pivotId?: string,
): Promise<void> {
  leaveName()
  const failures = flushPanes()
  const before = editor()
  // An editor that can't be read holds what nobody else has: it stays.
  const closing = itemIds.filter(id => !flushFailureClaim(id, failures))
  before.putTabsAside(closing, pivotId)
  closeSidePage(closing)

  const failed: string[] = []
  for (const id of itemIds) {
    let isStored: boolean
    // A picture that was on its way may come into the page meanwhile.
    do isStored = await Promise.race([saveTab(id).catch(() => false), overdue()])
    while (isStored && closedTab(id)?.dirty)
    const tab = closedTab(id)
    if (tab && !tab.dirty && !tab.saveFailed) letGo(tab)
    // A page that was opened again tells by itself what becomes of it.
    else if (tab || !(isStored || closing.includes(id))) failed.push(id)
  }
  if (failed.length === 0) return
  purgeClosedTabs(new Set(failed))
  for (const id of failed) bringBack(id, before)
  useWorkspaceChromeStore.getState().askCloseTabs(failed)
}

// The user gives up what couldn't be saved.
export function confirmPendingClose(): void {
  const { clearConfirm, pendingCloseTabIds } = useWorkspaceChromeStore.getState()
  const [first, ...others] = pendingCloseTabIds
  if (first && others.length === 0) editor().closeTab(first)
  else editor().closeTabs(pendingCloseTabIds, first)
  closeSidePage(pendingCloseTabIds)
  clearConfirm()
}

export function cancelPendingClose(): void {
  useWorkspaceChromeStore.getState().clearConfirm()
}

// A backend that doesn't answer stores nothing either.
function overdue(): Promise<false> {
  return new Promise(resolve => setTimeout(resolve, OVERDUE_MS, false))
}

function closeSidePage(itemIds: readonly string[]): void {
  const { closeItem, selectedItemId } = useAppStore.getState()
  if (selectedItemId && itemIds.includes(selectedItemId)) closeItem()
}

// Undefined: the page isn't held any more, or the user has come back to it.
function closedTab(itemId: string): WorkspaceTab | undefined {
  if (itemId === useAppStore.getState().selectedItemId) return undefined
  return editor().sideTabs.find(tab => tab.itemId === itemId)
}

function letGo(tab: WorkspaceTab): void {
  editor().dropSideTab(tab.itemId)
  if (isDiscardableFreshDraft(tab)) void discardFreshDraft(tab.itemId)
}

// The tab comes back to where it was.
function bringBack(itemId: string, { activeTabId, tabs }: EditorState): void {
  editor().giveTab(itemId)
  const place = tabs.findIndex(tab => tab.itemId === itemId)
  const next = tabs.slice(place + 1).find(tab => hasTab(editor(), tab.itemId))
  if (next) editor().reorderTab(itemId, next.itemId, 'before')
  const isWanted = itemId === activeTabId || editor().activeTabId === null
  if (isWanted && flushPanes().size === 0) editor().setActiveTab(itemId)
}
