import type { Item } from '../../../shared/records'
import { commonEnds } from '../../../shared/text/common-ends'
import { BEGINNING_WANTED, textMark } from '../../../shared/text/text-mark'
import { isOutdatedItem, itemById, useItemsStore } from '../../items'
import { useLastUsedStore } from '../../projects'
import { useAppStore } from '../../shell'
import { invoke, localizeIpcError } from '../../ui'
import { useEditorStore } from '../editor-store'
import { isMasked, useItemLockStore } from '../item-lock-store'
import { comesAfterWord, syncOpenTabsSoon } from '../open-tabs-sync'
import { heldTabs, tabOf } from '../state'
import type { TabText, WorkspaceTab } from '../tab-record'
import { useWorkspaceChromeStore } from './chrome-store'
import { isBlankDraftContent } from './fresh-drafts'
import { flushFailureClaim, flushPanes, PaneFlushRefusedError } from './pane-registry'
import { patchSidebarTitle } from './tab-titles'
import { enqueueTabWrite, noteWrite } from './write-queue'

export type TabWriteOutcome =
  // True when the tab is clean or closed.
  | { ok: boolean; flushFailed: false }
  // A live editor couldn't be read at some point of the save.
  | { ok: boolean; flushFailed: true; flushError: unknown }

// Saves the tab until nothing of it is left to save.
export function saveTabWithOutcome(itemId: string): Promise<TabWriteOutcome> {
  // A save that waits for its turn will find the tab as it is then.
  const waiting = waitingSaves.get(itemId)
  if (waiting) return waiting
  const save = enqueueTabWrite(itemId, () => {
    waitingSaves.delete(itemId)
    return saveTabUntilClean(itemId)
  })
  waitingSaves.set(itemId, save)
  return save
}

// Saves what a page that is being written holds now. Whatever is typed meanwhile waits for the
// next time: a long text would be written out and sent again without a pause.
export function saveTabSoFar(itemId: string): void {
  if (waitingSaves.has(itemId)) return
  void enqueueTabWrite(itemId, () => saveTabUntilClean(itemId, { isOnce: true }))
}

export async function saveTab(itemId: string): Promise<boolean> {
  return (await saveTabWithOutcome(itemId)).ok
}

export function retryTabSave(itemId: string): void {
  forgetRetries(itemId)
  void saveTab(itemId)
}

// A page that was deleted elsewhere while it was open here. Gone for good, it is made again of what
// its tab holds.
export function bringBackPage(itemId: string): Promise<boolean> {
  return enqueueTabWrite(itemId, async () => {
    flushPanesOrRefuse()
    if (await invoke('items:trash-restore', { id: itemId })) return true
    const tab = tabOf(editor(), itemId)
    if (!tab || tab.loading || isMasked(itemId)) return false
    const text = { body: tab.body, title: tab.title }
    takeOver(await storeText(tab, text), text)
    return true
  })
}

// For a write of the same item that goes on from what is stored, in its own turn.
export function saveTabInTurn(itemId: string): Promise<TabWriteOutcome> {
  return saveTabUntilClean(itemId)
}

export function writeInTurn(itemId: string, write: () => Promise<void>): Promise<void> {
  return enqueueTabWrite(itemId, async () => {
    await saveTabUntilClean(itemId)
    noteWrite(itemId)
    await write()
  })
}

// To be run through the item's write queue only.
async function saveTabUntilClean(
  itemId: string,
  { isOnce = false } = {},
): Promise<TabWriteOutcome> {
  let flushFailure: { error: unknown } | null = null
  const outcome = (ok: boolean) => tabWriteOutcome(ok, flushFailure)
  let failures = flushPanes()
  let hasSaved = false
  try {
    while (true) {
      for (const error of failures.values()) flushFailure ??= { error }
      const claim = flushFailureClaim(itemId, failures)
      if (claim) {
        handleTabSaveFailure(itemId, claim.error)
        return outcome(false)
      }
      const tab = tabOf(editor(), itemId)
      if (!tab) return outcome(true)
      const text = unsavedText(tab)
      if (text.body === undefined && text.title === undefined) {
        if (tab.body !== tab.savedBody && !tab.loading) {
          heldBack.add(itemId)
          return outcome(false)
        }
        editor().clearTabPendingEdit(itemId)
        if (!flushFailure) clearTabSaveFailure(itemId)
        return outcome(true)
      }
      if (isOnce && hasSaved) return outcome(false)

      editor().setTabSaving(itemId, true)
      noteWrite(itemId)
      let stored: Item
      // A backend that hangs saves nothing either. Its answer takes the mark away again.
      const overdue = setTimeout(() => editor().setTabSaveFailed(itemId, true), OVERDUE_MS)
      try {
        stored = await storeText(tab, text)
      } catch (error) {
        handleTabSaveFailure(itemId, error)
        return outcome(false)
      } finally {
        clearTimeout(overdue)
      }
      // First what was typed while the request was on its way: marked saved without it,
      // the tab would look clean.
      failures = flushPanes()
      if (!flushFailureClaim(itemId, failures)) takeOver(stored, text)
      hasSaved = true
    }
  } finally {
    editor().setTabSaving(itemId, false)
  }
}

function tabWriteOutcome(ok: boolean, flushFailure?: { error: unknown } | null): TabWriteOutcome {
  return flushFailure
    ? { ok, flushFailed: true, flushError: flushFailure.error }
    : { ok, flushFailed: false }
}

// For gestures that take an editor away: throws before anything has changed.
export function flushPanesOrRefuse(): void {
  const failures = flushPanes()
  if (failures.size === 0) return
  const { activeTabId, otherPaneActiveTabId } = editor()
  const { selectedItemId } = useAppStore.getState()
  for (const id of new Set([activeTabId, otherPaneActiveTabId, selectedItemId])) {
    const claim = id && flushFailureClaim(id, failures)
    if (claim) handleTabSaveFailure(id, claim.error)
  }
  throw new PaneFlushRefusedError([...failures.values()][0])
}

// Marks the tab and tries again for as long as it holds what isn't stored.
function handleTabSaveFailure(itemId: string, error: unknown): void {
  console.error('A tab could not be saved:', error)
  if (!tabOf(editor(), itemId)) return
  editor().setTabSaveFailed(itemId, true, localizeIpcError(error, '') || undefined)
  const retry = retries.get(itemId) ?? { used: 0, timer: null }
  const delay = RETRY_DELAYS_MS[retry.used] ?? LATER_RETRY_MS
  if (retry.timer !== null) return
  retries.set(itemId, {
    used: retry.used + 1,
    timer: setTimeout(() => {
      retries.set(itemId, { used: retry.used + 1, timer: null })
      void saveTab(itemId)
    }, delay),
  })
}

function clearTabSaveFailure(itemId: string): void {
  editor().setTabSaveFailed(itemId, false)
  forgetRetries(itemId)
}

// The store can be reached again, or has just stored something else: what failed gets
// another chance. `now`: without waiting for the running retries.
export function resumeFailedSaves(now: boolean): void {
  for (const { itemId, saveFailed, saving } of heldTabs(editor())) {
    if (saveFailed && !saving && (now || !retries.get(itemId)?.timer)) retryTabSave(itemId)
  }
}

// Texts of pages that were locked while they had unsaved text: the backend takes none of
// them before the page is unlocked.
export function saveUnlockedTexts(): void {
  for (const id of heldBack) {
    if (isMasked(id)) continue
    heldBack.delete(id)
    void saveTab(id)
  }
}

// For a tab that was closed.
export function forgetTabSave(itemId: string): void {
  forgetRetries(itemId)
  heldBack.delete(itemId)
}

// What others have written, which the backend put into the text that was sent. A later save brings
// it, too.
function takeJoined(stored: Item, { body }: Partial<TabText>): void {
  const { id, body: joined } = stored
  if (joined === null || comesAfterWord(() => takeJoined(stored, { body }))) return
  const isRead = flushPanes().size === 0
  const isLast = tabOf(editor(), id)?.savedBody === body
  if (isRead && isLast) editor().markTabTextSaved(id, { body: joined }, { body })
  syncOpenTabsSoon()
}

// A save that takes longer counts as failed, until it is answered.
export const OVERDUE_MS = 10_000

const RETRY_DELAYS_MS = [2000, 5000, 15_000]
const LATER_RETRY_MS = 20_000

const waitingSaves = new Map<string, Promise<TabWriteOutcome>>()
const heldBack = new Set<string>()
const retries = new Map<string, { used: number; timer: ReturnType<typeof setTimeout> | null }>()

const editor = useEditorStore.getState

function forgetRetries(itemId: string): void {
  const timer = retries.get(itemId)?.timer
  if (timer) clearTimeout(timer)
  retries.delete(itemId)
}

// Only what the user changed: a field that is sent along would undo what was stored
// elsewhere. A tab that waits for its text, or that a lock hides, has no body to store.
function unsavedText(tab: WorkspaceTab): Partial<TabText> {
  const hasBody = tab.body !== tab.savedBody && !tab.loading && !isMasked(tab.itemId)
  return {
    ...(hasBody && { body: tab.body }),
    ...(tab.title !== tab.savedTitle && { title: tab.title }),
  }
}

async function storeText(tab: WorkspaceTab, text: Partial<TabText>): Promise<Item> {
  const { body, itemId: id, projectId: project_id, savedBody, title } = tab
  // Another window can have written meanwhile, or another device.
  const began_from = textMark(savedBody)
  const body_format = tab.viewMode === 'code' ? ('text' as const) : ('html' as const)
  const format = tab.viewMode === 'diagram' ? {} : { body_format }
  const change = { id, ...text, began_from }
  const sent = text.body === undefined ? change : { ...change, ...format }
  try {
    return (
      (tab.viewMode === 'diagram' && (await storeStrokes(tab, change))) ||
      (await invoke('items:update', sent))
    )
  } catch (error) {
    if (error instanceof Error && error.message === BEGINNING_WANTED) {
      return invoke('items:update', { ...sent, began_text: savedBody })
    }
    const isHere = tab.loading || isMasked(id) || (await invoke('items:get', { id })) !== null
    if (isHere) throw error
    // Another device has deleted the page for good: it is made again, of all that is known here.
    const known = itemById(useItemsStore.getState().items, id)
    const whole = { ...known, ...change, title, body, project_id, ...format }
    const made = await invoke('items:update', whole)
    if (!known?.locked) return made
    await invoke('items:lock', { id })
    return { ...made, locked: true, body: null }
  }
}

// A drawing ends with its pictures, which can be megabytes long and stand in the store already.
async function storeStrokes(
  { savedBody }: WorkspaceTab,
  change: Partial<TabText> & { id: string; began_from: string },
): Promise<Item | null> {
  const { body = '' } = change
  const { end } = commonEnds(savedBody, body)
  if (end === 0) return null
  const strokes = { ...change, body: body.slice(0, body.length - end), body_end: end }
  try {
    return { ...(await invoke('items:update', strokes)), body }
  } catch (error) {
    if (error instanceof Error && error.message === BEGINNING_WANTED) return null
    throw error
  }
}

function takeOver(stored: Item, sent: Partial<TabText>): void {
  const { id, title } = stored
  // A lock that was put back meanwhile hides the answer: it says nothing of the text.
  const isHidden = stored.locked && stored.body === null
  if (isHidden) useItemLockStore.getState().forget(id)
  const isJoined = !isHidden && sent.body !== undefined && stored.body !== sent.body
  const isLater = isJoined && comesAfterWord(() => takeJoined(stored, sent))
  const taken = isLater ? sent.body : (stored.body ?? sent.body)
  const body = isHidden || sent.body === undefined ? undefined : taken

  // What is known of the page may be newer, such as that its lock is gone.
  if (!isOutdatedItem(stored)) useItemsStore.getState().updateLocal(stored)
  editor().markTabTextSaved(
    id,
    { ...(body !== undefined && { body }), ...(sent.title !== undefined && { title }) },
    sent,
  )
  patchSidebarTitle(id, title)
  const tab = tabOf(editor(), id)
  // What another window has drawn comes when the canvas rests.
  const isOther = body !== undefined && body !== tab?.savedBody
  if (tab?.viewMode === 'diagram' && isOther) syncOpenTabsSoon()
  if (tab?.freshDraft && !isBlankDraftContent(tab.viewMode, tab.savedTitle, tab.savedBody)) {
    editor().clearTabFreshDraft(id)
    useLastUsedStore.getState().rememberItem(stored.project_id, id)
  }
  clearTabSaveFailure(id)
  useWorkspaceChromeStore.getState().setLastSavedAt(Date.now())
}
