import { useEffect, useRef, useState } from 'react'
import type { SessionTabsSnapshot } from '../../../shared/app/session-tabs'
import type { AnswerOf } from '../../../shared/channels/channel'
import type { sessionChannels } from '../../../shared/channels/session'
import { editorKindFromId } from '../../../shared/records'
import {
  claimSessionRestore,
  claimStartupLanding,
  isAfterExchange,
  isStartupLandingClaimed,
  releaseSessionRestore,
} from '../../shell'
import {
  formatHotkey,
  invoke,
  pageBridge,
  translateCached,
  uiPlatform,
  useToastStore,
} from '../../ui'
import { pushClosedTab } from '../closed-tabs'
import { useEditorStore } from '../editor-store'
import { offerKeyboardInFront } from '../keyboard/awaited-page'
import { openItemInBackgroundTab } from '../open/open-item'
import { isSplit, paneOf } from '../panes'
import { resumeFreshDraft } from '../save/fresh-drafts'
import { tabOf } from '../state'
import { writeNow } from './session-writer'

// Names this load of the page: only the newest one may save the tabs.
const LOAD_ID = crypto.randomUUID()
const DRAWN_MS = 5000
const SIGN_AGAIN_MS = 1000

type TakenTabs = Extract<
  AnswerOf<(typeof sessionChannels)['session:tabs-take']>,
  { snapshot: object }
>

// How the window started, and with how many tabs.
export type RecordBoot = (event: { kind: 'renderer-boot'; mode: string; tabs: number }) => void

// Brings the tabs of the last session back, once the workspace is `ready`: the store is
// open, its projects are read, and those of the active space are known. Until then nobody
// may store a layout or land on a start page.
export function useSessionRestore({ ready, record }: { ready: boolean; record: RecordBoot }): void {
  useState(claimSessionRestore)
  const isAsked = useRef(false)
  const [taken, setTaken] = useState<TakenTabs | null>(null)

  useEffect(() => {
    if (isAsked.current) return
    isAsked.current = true
    const startCold = (mode: string) => {
      releaseSessionRestore()
      // Replaces whatever the backend still holds.
      void writeNow()
      record({ kind: 'renderer-boot', mode, tabs: 0 })
    }
    invoke('session:tabs-take', { loadId: LOAD_ID }).then(
      answer => {
        const hasTabs = answer.mode !== 'cold' && answer.snapshot.tabIds.length > 0
        // They were opened in another store.
        if (isAfterExchange) startCold('cold')
        else if (hasTabs) setTaken(answer)
        else startCold(answer.mode)
      },
      () => startCold('cold'),
    )
  }, [record])

  const isApplied = useRef(false)
  useEffect(() => {
    if (!ready || !taken || isApplied.current) return
    isApplied.current = true
    const { mode, snapshot } = taken
    const isUnanswered = mode === 'unanswered'
    if (!isUnanswered) tellComing(false)
    // Nobody asks a browser's tab that closes whether it answers.
    window.addEventListener('pagehide', () => tellComing(true))
    const restored = isUnanswered ? leaveClosed(snapshot) : restoreTabs(snapshot)
    restored
      .then(
        tabs => record({ kind: 'renderer-boot', mode, tabs }),
        error => console.error('The tabs of the last session could not be restored:', error),
      )
      .finally(() => {
        releaseSessionRestore()
        if (isUnanswered) void writeNow()
        else setTimeout(() => tellComing(true), DRAWN_MS)
        // Board and calendar have single keys, and no place for a text.
        if (useEditorStore.getState().editorMinimized) pageBridge()?.takeFirstLetters()
      })
  }, [ready, taken, record])
}

// A page that stops the window does so when it is drawn, or soon after. If the sign that all is well got
// lost with a connection, the tabs would stay closed after a power cut.
function tellComing(isDone: boolean): void {
  invoke('session:tabs-coming', { isDone }).catch(() => {
    if (isDone) setTimeout(tellComing, SIGN_AGAIN_MS, isDone)
  })
}

// One of them has stopped the window, and nobody knows which.
async function leaveClosed({ activeTabId, tabIds }: SessionTabsSnapshot): Promise<number> {
  // Nor may the page last worked on come by itself.
  claimStartupLanding()
  // The one that showed comes back last.
  const others = tabIds.filter(id => id !== activeTabId).reverse()
  for (const id of [activeTabId, ...others]) if (id) pushClosedTab(id)
  const hotkey = formatHotkey('Mod+Shift+T', uiPlatform())
  const message = translateCached('workspacePane.tabsLeftClosed', { hotkey })
  useToastStore.getState().push(message, 'warn', { durationMs: 60_000 })
  return 0
}

// Answers how many tabs came back. Items that are gone or locked are left out.
export async function restoreTabs(snapshot: SessionTabsSnapshot): Promise<number> {
  const { tabIds, splitTabIds, activeTabId, otherPaneActiveTabId, focusedPane, pinnedIds } =
    snapshot
  const restored = new Set<string>()
  const editor = useEditorStore.getState
  // The space shown last had no tabs, only others had.
  const isAtHome = activeTabId === null
  // The panes stand as they were left. What the user moves from then on stays there, and each of the
  // other tabs only takes its own place.
  let isArranged = false

  async function bringBack(id: string) {
    const outcome = await openItemInBackgroundTab(id, editorKindFromId(id), {
      onLocked: 'skip',
    }).catch(() => 'missing')
    if (outcome !== 'opened' && outcome !== 'already-open') return
    const next = tabIds.slice(tabIds.indexOf(id)).find(other => restored.has(other))
    if (next) editor().reorderTab(id, next, 'before')
    if (pinnedIds.includes(id) && !tabOf(editor(), id)?.pinned) editor().toggleTabPin(id)
    if (isArranged && outcome === 'opened') joinOwnPane(id)
    restored.add(id)
    resumeFreshDraft(id)
    // The first tab comes to the front by itself.
    if (isAtHome && editor().activeTabId === id) useEditorStore.setState({ activeTabId: null })
  }

  function joinOwnPane(id: string) {
    const { tabs, splitTabIds: split } = editor()
    if (split.length === 0) return
    const ids = splitTabIds.includes(id) ? [...split, id] : split.filter(each => each !== id)
    const order = tabs.map(tab => tab.itemId)
    useEditorStore.setState({ splitTabIds: order.filter(each => ids.includes(each)) })
  }

  function arrange() {
    // What the user has opened meanwhile stays in its pane.
    const own = editor().splitTabIds.filter(id => !restored.has(id))
    const split = [...splitTabIds.filter(id => restored.has(id)), ...own]
    const orderOf = (isFocused: boolean) =>
      tabIds.filter(id => (paneOf({ splitTabIds: split }, id) === focusedPane) === isFocused)
    editor().applyRestoredLayout({
      splitTabIds: split,
      activeTabId: pickRestoreActive(orderOf(true), restored, activeTabId),
      otherPaneActiveTabId: pickRestoreActive(orderOf(false), restored, otherPaneActiveTabId),
      focusedPane,
      pinnedIds: editor().tabs.flatMap(tab => (tab.pinned ? tab.itemId : [])),
    })
  }

  // What shows comes first: the user can go on while the others load. A split that came later
  // would draw the page anew under his hands.
  const shown = tabIds.filter(id => id === activeTabId || id === otherPaneActiveTabId)
  await Promise.all(shown.map(bringBack))
  if (activeTabId && restored.has(activeTabId)) {
    const { activeTabId: openedId } = editor()
    arrange()
    isArranged = splitTabIds.length === 0 || isSplit(editor())
    // Unless the user has opened another page meanwhile, by a link perhaps, or has turned to the board or
    // the calendar.
    if (openedId && !restored.has(openedId)) {
      editor().setActiveTab(openedId)
    } else if (!isStartupLandingClaimed() || !editor().editorMinimized) {
      editor().activateNoteTab(activeTabId)
      offerKeyboardInFront()
    }
  }
  for (const id of tabIds) {
    if (shown.includes(id)) continue
    await bringBack(id)
    // On a slow computer they take longer together than a window may be silent.
    tellComing(false)
  }
  if (isArranged) return restored.size

  // Where the user has gone meanwhile, and may be typing by now.
  const { activeTabId: shownId } = editor()
  const hasMoved = activeTabId !== null && restored.has(activeTabId) && shownId !== activeTabId
  arrange()
  if (isAtHome) useEditorStore.setState({ activeTabId: shownId })
  else if (hasMoved && shownId) editor().setActiveTab(shownId)
  return restored.size
}

// The wanted tab, else the nearest one on its left that came back, else the first one.
export function pickRestoreActive(
  order: readonly string[],
  restored: ReadonlySet<string>,
  desired: string | null,
): string | null {
  if (desired && restored.has(desired)) return desired
  const place = desired ? order.indexOf(desired) : -1
  const left = order.slice(0, Math.max(0, place)).findLast(id => restored.has(id))
  return left ?? order.find(id => restored.has(id)) ?? null
}
