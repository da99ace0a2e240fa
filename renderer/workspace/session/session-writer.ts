import {
  MAX_SESSION_TABS,
  SESSION_TABS_VERSION,
  type SessionTabsSnapshot,
} from '../../../shared/app/session-tabs'
import { isSessionRestorePending } from '../../shell'
import { invoke, pageBridge } from '../../ui'
import { type EditorStore, useEditorStore } from '../editor-store'

// Keeps a record of which tabs are open and how they are laid out, for the next start. It
// holds ids only.

const WRITE_DEBOUNCE_MS = 250

export type SnapshotSource = Pick<
  EditorStore,
  'activeTabId' | 'splitTabIds' | 'otherPaneActiveTabId' | 'focusedPane'
> & { tabs: readonly { itemId: string; pinned?: boolean }[] }

// Tells the backend which of two overlapping writes is the newer one.
let seq = 0
let timer: ReturnType<typeof setTimeout> | null = null
let lastSignature = ''
let inflight: Promise<boolean> | null = null
let hasFailed = false

// To be called once, before the first render. Answers how to stop.
export function installSessionTabsWriter(): () => void {
  lastSignature = signatureOf(useEditorStore.getState())
  const stop = useEditorStore.subscribe(state => {
    const signature = signatureOf(state)
    if (signature === lastSignature) return
    lastSignature = signature
    stopTimer()
    timer = setTimeout(() => {
      timer = null
      inflight = writeNow()
    }, WRITE_DEBOUNCE_MS)
  })
  return () => {
    stop()
    stopTimer()
  }
}

// False: not stored. The next change of the layout writes again, and so does the exit.
export async function writeNow(): Promise<boolean> {
  // What a restore still brings back must not be overwritten by the tabs of the moment.
  if (!pageBridge() || isSessionRestorePending()) return true
  const source = useEditorStore.getState()
  lastSignature = signatureOf(source)
  seq += 1
  const ownSeq = seq
  const snapshot = buildSessionSnapshot(source, ownSeq, new Date().toISOString())
  const isStored = await invoke('session:tabs-save', snapshot).then(
    ({ outcome }) => outcome !== 'failed',
    () => false,
  )
  // Writes overlap: what became of an older one doesn't matter any more.
  if (ownSeq === seq) hasFailed = !isStored
  return isStored
}

export async function flushPendingSessionSnapshot(): Promise<boolean> {
  if (timer !== null || hasFailed) {
    stopTimer()
    inflight = writeNow()
  }
  return (await inflight) ?? true
}

export function buildSessionSnapshot(
  source: SnapshotSource,
  writeSeq: number,
  savedAt: string,
): SessionTabsSnapshot {
  const { activeTabId, otherPaneActiveTabId, splitTabIds, focusedPane } = source
  const tabs = source.tabs.filter(tab => !isFileTabId(tab.itemId))
  const ids = [...new Set(tabs.map(tab => tab.itemId))]
  const tabIds = capKeepingActive(ids, activeTabId, otherPaneActiveTabId)
  const known = (id: string | null) => (id !== null && tabIds.includes(id) ? id : null)
  return {
    v: SESSION_TABS_VERSION,
    savedAt,
    seq: writeSeq,
    tabIds,
    activeTabId: known(activeTabId),
    splitTabIds: splitTabIds.filter(known),
    otherPaneActiveTabId: known(otherPaneActiveTabId),
    focusedPane,
    pinnedIds: tabs.filter(tab => tab.pinned && known(tab.itemId)).map(tab => tab.itemId),
  }
}

// The first ones, and the active tabs wherever they stand.
function capKeepingActive(
  ids: readonly string[],
  ...activeIds: readonly (string | null)[]
): string[] {
  if (ids.length <= MAX_SESSION_TABS) return [...ids]
  const active = ids.filter(id => activeIds.includes(id))
  const others = ids.filter(id => !activeIds.includes(id))
  const kept = new Set([...active, ...others.slice(0, MAX_SESSION_TABS - active.length)])
  return ids.filter(id => kept.has(id))
}

// Shows a file, not an item of the store.
function isFileTabId(id: string): boolean {
  return id.startsWith('file:')
}

function signatureOf(source: SnapshotSource): string {
  const { tabs, activeTabId, splitTabIds, otherPaneActiveTabId, focusedPane } = source
  const layout = tabs.map(tab => [tab.itemId, tab.pinned ? 1 : 0])
  return JSON.stringify([layout, activeTabId, splitTabIds, otherPaneActiveTabId, focusedPane])
}

function stopTimer(): void {
  if (timer !== null) clearTimeout(timer)
  timer = null
}
