import { flushSync } from 'react-dom'
import { type Item, isTextPage } from '../../../shared/records'
import { usePendingRevealStore } from '../../items'
import { useLastUsedStore } from '../../projects'
import {
  type EditorPlaceholder,
  flushPendingEditorSaves,
  isStartupLandingClaimed,
  type OpenEditorOptions,
  type OpenPageOptions,
  useAppStore,
} from '../../shell'
import { localizeIpcError, translateCached as t, useToastStore } from '../../ui'
import { useEditorStore } from '../editor-store'
import {
  gateLockedOpen,
  isLockGated,
  useItemLockStore,
  withoutMaskedBody,
} from '../item-lock-store'
import { awaitPage, notePlace, offerKeyboardInFront } from '../keyboard/awaited-page'
import { leaveKeyboard } from '../keyboard/place'
import { captureLocation, useNavHistoryStore } from '../nav-history'
import { adoptOpenTabRows } from '../open-tabs-sync'
import { requestCloseTab } from '../save/close-tabs'
import { flushPanes, focusActivePage } from '../save/pane-registry'
import { hasTab, tabOf } from '../state'
import type { WorkspaceTab } from '../tab-record'
import { type EditorKind, loadItem, peekCachedItem } from './load-item'
import { joinOpenSeries, noteSurfaceBeforeRaise } from './open-series'

export type EditorOpenOutcome =
  | 'opened'
  // Locked: its password is asked for.
  | 'gated'
  // The page is gone, of another kind, or given up for something newer.
  | 'missing'
  // By the user, while it was loading.
  | 'closed'
  // In the background only.
  | 'already-open'

export function openNoteEditor(id: string, options?: OpenPageOptions): Promise<EditorOpenOutcome> {
  return openItemEditor(id, 'note', options)
}

export function openDiagramEditor(
  id: string,
  options?: OpenEditorOptions,
): Promise<EditorOpenOutcome> {
  return openItemEditor(id, 'diagram', options)
}

// Rejects when the item can't be read. The user has been told then.
async function openItemEditor(
  itemId: string,
  kind: EditorKind,
  options: OpenPageOptions = {},
): Promise<EditorOpenOutcome> {
  const settle = joinOpenSeries(itemId)
  let outcome: EditorOpenOutcome = 'missing'
  try {
    outcome = await openInSteps(itemId, kind, options)
    return outcome
  } catch (error) {
    dropEmptyPlaceholder(itemId)
    tellOfFailure(error)
    throw error
  } finally {
    if (!openTab(itemId)?.loading) editor().setEditorOpening(false)
    if (outcome !== 'opened') usePendingRevealStore.getState().clearQueryFor(itemId)
    settle(outcome === 'opened')
  }
}

async function openInSteps(
  itemId: string,
  kind: EditorKind,
  options: OpenPageOptions,
): Promise<EditorOpenOutcome> {
  const { bodyOverride, fullscreen, skipPrepare, takesKeyboard } = options
  if (!skipPrepare) prepareEditorOpen(bodyOverride === undefined ? placeholder(itemId, kind) : null)
  const shownBefore = shownIds
  if (fullscreen) editor().restoreEditor()
  const before = openTab(itemId)
  const shownId = editor().activeTabId
  if (before && !before.loading && bodyOverride === undefined) {
    // The page's editor is there.
    if (shownId === itemId) {
      if (takesKeyboard) focusActivePage()
      else offerKeyboardInFront()
    }
    return loadAndShow(
      itemId,
      kind,
      options,
      { before, isReady: true, shownBefore },
      () => editor().activeTabId !== shownId || editor().editorMinimized,
    )
  }
  if (takesKeyboard) leaveKeyboard()
  const page = awaitPage(itemId)
  try {
    return await loadAndShow(
      itemId,
      kind,
      options,
      { before, isReady: false, shownBefore },
      page.isLeft,
    )
  } finally {
    page.end()
  }
}

interface OpenStart {
  before: WorkspaceTab | undefined
  isReady: boolean
  shownBefore: typeof shownIds
}

async function loadAndShow(
  itemId: string,
  kind: EditorKind,
  options: OpenPageOptions,
  { before, isReady, shownBefore }: OpenStart,
  // The user has gone on to another page meanwhile.
  isLeft: () => boolean,
): Promise<EditorOpenOutcome> {
  const { beside, bodyOverride, fullscreen, yieldToExternalNav } = options
  editor().setEditorOpening(true)
  const hadTab = hasTab(editor(), itemId)
  const { reveal, request } = usePendingRevealStore.getState()
  // The change that a save makes would drop a place to show.
  const isNew = (!before || before.loading) && reveal?.itemId !== itemId
  const load = isNew && flushPanes().size === 0 ? loadBeforeSaving : loadAfterSaving
  const item = await load(itemId, kind)
  if (hadTab && !hasTab(editor(), itemId)) return 'closed'
  if (item && gateLockedOpen(item)) return 'gated'
  const isGone = !item && !isReady
  if ((yieldToExternalNav && isStartupLandingClaimed()) || isGone) {
    dropEmptyPlaceholder(itemId)
    // The page that a start shows by itself was asked for by nobody.
    if (isGone && !yieldToExternalNav) tellThatGone()
    return 'missing'
  }
  if (item) adoptOpenTabRows([item])
  if (isLeft()) {
    // The user may be typing in the page in front.
    if (item) editor().addTabInBackground(item)
    if (item) editor().syncItemFromRemote(withoutMaskedBody(item, unlockedIds()))
    return 'opened'
  }
  if (item && !isReady) {
    editor().openTabFromItem(item, bodyOverride)
    useLastUsedStore.getState().rememberItem(item.project_id, item.id)
    // A place to show is dropped when something changes. The save just made doesn't count.
    const now = usePendingRevealStore.getState()
    const isDropped = !now.reveal && now.givenUp !== reveal
    if (isDropped && reveal?.itemId === itemId) request(itemId, reveal.target)
  } else {
    if (item && !before?.dirty) {
      editor().syncItemFromRemote(withoutMaskedBody(item, unlockedIds()))
    }
    editor().activateNoteTab(itemId)
  }
  comeForward(fullscreen)
  if (beside) editor().moveTabBeside(itemId, shownBefore)
  return 'opened'
}

// For a page of which nothing is held here: it needn't wait until a long text is stored.
function loadBeforeSaving(itemId: string, kind: EditorKind): Promise<Item | null> {
  const item = loadItem(itemId, kind)
  flushPendingEditorSaves().then(isStored => isStored || warnUnsavedFlush(), tellOfFailure)
  return item
}

async function loadAfterSaving(itemId: string, kind: EditorKind): Promise<Item | null> {
  if (!(await flushPendingEditorSaves())) warnUnsavedFlush()
  return loadItem(itemId, kind)
}

// Neither activates the tab nor raises the editor.
export async function openItemInBackgroundTab(
  itemId: string,
  kind: EditorKind,
  { onLocked }: { onLocked?: 'skip' } = {},
): Promise<EditorOpenOutcome> {
  const item = await loadAfterSaving(itemId, kind)
  if (!item) return 'missing'
  if (onLocked === 'skip' ? isLockGated(itemId, item.locked) : gateLockedOpen(item)) return 'gated'
  adoptOpenTabRows([item])
  const isAtSide = itemId === useAppStore.getState().selectedItemId
  if (hasTab(editor(), itemId) || (isAtSide && openTab(itemId))) return 'already-open'
  editor().addTabInBackground(item)
  return 'opened'
}

// For an item that the caller has loaded, and whose lock it has checked.
export function openLoadedItemEditor(item: Item): void {
  adoptOpenTabRows([item])
  editor().openTabFromItem(item)
  useLastUsedStore.getState().rememberItem(item.project_id, item.id)
  comeForward()
}

// In the panes, when the last open began. It starts in the same breath.
let shownIds: readonly (string | null)[] = []

// Drawn before this returns, in the frame of the user's gesture. Not to be called while
// React renders or runs effects.
export function prepareEditorOpen(item?: EditorPlaceholder | null, projectId?: string): void {
  noteSurfaceBeforeRaise()
  notePlace()
  shownIds = [editor().activeTabId, editor().otherPaneActiveTabId]
  flushSync(() => {
    if (item) editor().openPlaceholderTab(item)
    else {
      editor().setEditorOpening(true)
      editor().restoreEditor()
    }
    if (projectId) useAppStore.getState().setCurrentProjectId(projectId)
  })
}

function warnUnsavedFlush(): void {
  useToastStore.getState().push(t('editorOpen.unsavedFlushWarn'), 'warn')
}

const editor = useEditorStore.getState
const unlockedIds = () => useItemLockStore.getState().unlockedIds

function openTab(itemId: string) {
  return tabOf(editor(), itemId)
}

function placeholder(itemId: string, kind: EditorKind): EditorPlaceholder | null {
  const row = peekCachedItem(itemId, kind)
  return (
    row && {
      id: itemId,
      title: row.title,
      type: kind,
      ...(isTextPage(row) && { bodyFormat: 'text' }),
    }
  )
}

function comeForward(fullscreen = false): void {
  editor().setWorkspaceOpen(fullscreen)
  const { closeItem, selectedItemId } = useAppStore.getState()
  if (selectedItemId !== null) closeItem()
  captureLocation()
}

// Renamed while it loaded: the new name is saved first.
function dropEmptyPlaceholder(itemId: string): void {
  const tab = openTab(itemId)
  if (tab?.loading && tab.dirty) void requestCloseTab(itemId)
  else if (tab?.loading) editor().closeTab(itemId)
}

// Whoever goes back through what he has seen is led past it.
export function tellThatGone(): void {
  if (useNavHistoryStore.getState().isNavigating) return
  useToastStore.getState().push(t('workspace.pageIsDeleted'), 'warn')
}

export function tellOfFailure(error: unknown): void {
  useToastStore.getState().push(localizeIpcError(error, t('search.loadFailed')), 'error')
}
