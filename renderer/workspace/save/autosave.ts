import { useItemsStore } from '../../items'
import { useAppStore } from '../../shell'
import { on } from '../../ui'
import { type EditorStore, useEditorStore } from '../editor-store'
import { useItemLockStore } from '../item-lock-store'
import { heldTabs } from '../state'
import type { WorkspaceTab } from '../tab-record'
import { forgetTabSave, resumeFailedSaves, saveTabSoFar, saveUnlockedTexts } from './tab-save'

// Saves every tab soon after its last change, and at the latest some seconds after the
// first one that isn't stored: whoever types without a pause loses no more than three,
// the way to the disk included.
const QUIET_MS = 1200
const DIAGRAM_QUIET_MS = 400
const LATEST_MS = 2500

// Answers how to stop.
export function startAutosave(): () => void {
  const stops = [
    useEditorStore.subscribe(followTabs),
    useItemLockStore.subscribe(saveUnlockedTexts),
    useItemsStore.subscribe(saveUnlockedTexts),
    // After a lost connection the bridge sends this event without a project.
    on('items:changed', ({ projectId }) => resumeFailedSaves(projectId === undefined)),
    useAppStore.subscribe((state, before) => {
      if (before.storageLocked && !state.storageLocked) resumeFailedSaves(true)
    }),
  ]
  return () => {
    for (const stop of stops) stop()
    for (const { timer } of waiting.values()) clearTimeout(timer)
    waiting.clear()
  }
}

const waiting = new Map<string, { since: number; timer: ReturnType<typeof setTimeout> }>()

function followTabs(state: EditorStore, stateBefore: EditorStore): void {
  if (state.tabs === stateBefore.tabs && state.sideTabs === stateBefore.sideTabs) return
  const tabs = heldTabs(state)
  const before = heldTabs(stateBefore)
  tabs.forEach((tab, place) => {
    // Most changes are those of one tab that stays in its place.
    if (tab === before[place]) return
    const last = before.find(each => each.itemId === tab.itemId)
    if (tab !== last) followTab(tab, last)
  })
  for (const { itemId } of before) {
    if (tabs.some(tab => tab.itemId === itemId)) continue
    stopWaiting(itemId)
    forgetTabSave(itemId)
  }
}

function followTab(tab: WorkspaceTab, last: WorkspaceTab | undefined): void {
  if (!tab.dirty) {
    stopWaiting(tab.itemId)
    return
  }
  const isEdited = !last?.dirty || tab.body !== last.body || tab.title !== last.title
  if (!isEdited) return
  const now = Date.now()
  const since = waiting.get(tab.itemId)?.since ?? now
  // A stroke is handed over when it is done. While one is being drawn it is read in between.
  const isStrokeDone = tab.viewMode === 'diagram' && tab.body !== last?.body
  const quietMs = isStrokeDone ? DIAGRAM_QUIET_MS : QUIET_MS
  stopWaiting(tab.itemId)
  const timer = setTimeout(
    () => {
      waiting.delete(tab.itemId)
      saveTabSoFar(tab.itemId)
    },
    Math.min(quietMs, Math.max(0, since + LATEST_MS - now)),
  )
  waiting.set(tab.itemId, { since, timer })
}

function stopWaiting(itemId: string): void {
  clearTimeout(waiting.get(itemId)?.timer)
  waiting.delete(itemId)
}
