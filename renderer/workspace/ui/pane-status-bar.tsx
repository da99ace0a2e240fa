/*
 * Gathers what the status bar of one item shows: text statistics from a store handed in, the save
 * state read from the item's tab, and the switches for spellcheck and width. The statistics pass
 * through a throttle on their way, so the bar may lag behind the text, while the save state is
 * read straight from the stores.
 */
import { useEffect, useState } from 'react'
import type { StoreApi } from 'zustand'
import type { ItemLayoutWidth } from '../../../shared/records'
import { localTimeString } from '../../../shared/schedule/days'
import { useAtRefresh } from '../../projects'
import { useT } from '../../ui'
import { useEditorStore } from '../editor-store'
import { useWorkspaceChromeStore } from '../save/chrome-store'
import { retryTabSave } from '../save/tab-save'
import { tabOf } from '../state'
import type { ViewMode } from '../tab-record'
import { type EditorStats, EMPTY_EDITOR_STATS } from './editor-stats'
import { EditorStatusBar, type SaveStatusProps } from './editor-status-bar'
import { itemEditorOf } from './item-editors'
import { saveItemFields } from './page-actions'
import type { useNoteSpellcheck } from './use-note-spellcheck'

export interface PaneStatusBarProps {
  itemId: string
  viewMode: ViewMode
  stats: StoreApi<EditorStats>
  // Of a locked page nothing is told.
  isMasked: boolean
  spellcheck: ReturnType<typeof useNoteSpellcheck>
  layoutWidth: ItemLayoutWidth
  /**
   * When false, the bar gets no toggle handler at all rather than one that does nothing.
   */
  canChangeWidth: boolean
  onComputeHeavyStats(): void
}

export function PaneStatusBar(props: PaneStatusBarProps) {
  const { itemId, viewMode, isMasked, spellcheck, layoutWidth, canChangeWidth } = props
  const stats = useRestingStats(props.stats)
  const otherWidth = layoutWidth === 'full' ? 'column' : 'full'
  // Not each view mode has a status part of its own; without one the bar gets no child.
  const Status = itemEditorOf(viewMode)?.status
  const toggleWidth = () => void saveItemFields(itemId, { layout_width: otherWidth })
  return (
    <EditorStatusBar
      stats={isMasked ? EMPTY_EDITOR_STATS : stats}
      diagramPage={viewMode === 'diagram'}
      codePage={viewMode === 'code'}
      {...useSaveStatus(itemId)}
      spellcheckEnabled={spellcheck.enabled}
      onToggleSpellcheck={spellcheck.toggle}
      layoutWidth={layoutWidth}
      onToggleLayoutWidth={canChangeWidth ? toggleWidth : undefined}
      onComputeHeavyStats={props.onComputeHeavyStats}
    >
      {Status && <Status itemId={itemId} />}
    </EditorStatusBar>
  )
}

export function useSaveStatus(itemId: string): SaveStatusProps {
  return {
    savedLabel: useSavedLabel(itemId),
    saveFailed: useEditorStore(state => tabOf(state, itemId)?.saveFailed === true),
    saveTrouble: useEditorStore(state => tabOf(state, itemId)?.saveTrouble),
    onRetrySave: () => retryTabSave(itemId),
  }
}

const MINUTE_MS = 60_000

// When anything was last stored. Nothing while this tab holds what isn't.
function useSavedLabel(itemId: string): string | null {
  const t = useT()
  // Selecting the whole minute instead of the timestamp spares a render for each save within the
  // same minute: 90_000 ms becomes 1, which is later turned back into 60_000 ms. A null passes
  // through as null.
  const minute = useWorkspaceChromeStore(
    ({ lastSavedAt }) => lastSavedAt && Math.floor(lastSavedAt / MINUTE_MS),
  )
  const isStored = useEditorStore(state => {
    const tab = tabOf(state, itemId)
    return tab !== undefined && !tab.dirty && !tab.saving
  })
  // In another time zone it is another one.
  const time = useAtRefresh(() => localTimeString(new Date((minute ?? 0) * MINUTE_MS)))
  // The check stands after the hooks because they must run in each render; the time worked out
  // from minute 0 is dropped here.
  if (minute === null || !isStored) return null
  return t('workspacePane.savedAt', { time })
}

const STATS_DELAY_MS = 100
const STATS_PACE_MS = 500

// The letter comes first: the numbers follow a moment later, and for whoever types on once for
// several letters.
function useRestingStats(store: StoreApi<EditorStats>): EditorStats {
  const [stats, setStats] = useState(store.getState)
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    let shownAt = Number.NEGATIVE_INFINITY
    const show = () => {
      timer = undefined
      shownAt = performance.now()
      setStats(store.getState())
    }
    const stop = store.subscribe(() => {
      // Right after a display at 0 ms, a change at 50 ms waits the remaining 450. After a long
      // rest the pause is negative and the shorter delay of 100 ms applies. A timer already
      // running is kept, so steady typing can't push the display back for ever.
      const pause = shownAt + STATS_PACE_MS - performance.now()
      timer ??= setTimeout(show, Math.max(STATS_DELAY_MS, pause))
    })
    // Catches a change made between the first render and the subscription, and replaces the old
    // numbers when another store is passed in.
    show()
    return () => {
      stop()
      clearTimeout(timer)
    }
  }, [store])
  return stats
}
