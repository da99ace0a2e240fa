import { type MouseEvent, useCallback, useRef, useState } from 'react'
import { createStore } from 'zustand'
import { PropertiesRail } from '../../item-panel'
import { itemById, useItemsStore } from '../../items'
import { allAreas, useAppStore } from '../../shell'
import { cn } from '../../ui'
import { useEditorStore } from '../editor-store'
import { useItemLockStore } from '../item-lock-store'
import type { PaneId } from '../panes'
import type { WorkspaceTab } from '../tab-record'
import { useCodePageReveal } from './code-page-state'
import { DeletedPageBanner } from './deleted-page-banner'
import { PaneDropOverlay } from './edge-split-zones'
import { type EditorStats, EMPTY_EDITOR_STATS } from './editor-stats'
import type { ItemEditorHandle } from './item-editors'
import type { LiveEditor } from './live-editor'
import { LockedPageNotice } from './locked-page-notice'
import { PaneHeader } from './pane-chrome'
import { useFlushBeforeMasking, usePaneApi } from './pane-effects'
import { PaneStatusBar } from './pane-status-bar'
import { TabEditor } from './tab-editor'
import { useCompactMode } from './use-compact-mode'
import { useNoteSpellcheck } from './use-note-spellcheck'

export interface WorkspacePaneProps {
  paneId: PaneId
  tabs: readonly WorkspaceTab[]
  activeTabId: string | null
  focused: boolean
  // Absent: the only pane, whose tabs stand above the work area.
  split?: PaneSplit
}

export interface PaneSplit {
  canSplitTabs: boolean
  // The pane whose tab is being dragged.
  dragFrom: PaneId | null
  onDragChange(from: PaneId | null): void
  onEmptyZoneDoubleClick(pane: PaneId): void
}

// A narrower pane has no room beside the page: both widths would look the same.
const DOC_LAYOUT_TOGGLE_BELOW_PX = 720

// Shows the active tab of its pane in the editor of its kind, with what belongs around it.
export function WorkspacePane(props: WorkspacePaneProps) {
  const { paneId, tabs, activeTabId, focused, split } = props
  const tab = tabs.find(({ itemId }) => itemId === activeTabId)
  const item = useItemsStore(state => itemById(state.items, activeTabId))
  const isMasked = useItemLockStore(
    state => item?.locked === true && !state.unlockedIds.has(item.id),
  )
  const shownItem = isMasked ? undefined : item
  const defaultWidth = useAppStore(state => state.layoutWidthDefault)
  const layoutWidth = item?.layout_width ?? defaultWidth
  const spellcheck = useNoteSpellcheck()
  // They change with every letter: only the status bar is to be drawn anew for that.
  const [stats] = useState(() => createStore<EditorStats>(() => EMPTY_EDITOR_STATS))
  const setStats = useCallback((next: EditorStats) => stats.setState(next, true), [stats])
  const { ref: columnRef, compact: isNarrow } = useCompactMode(DOC_LAYOUT_TOGGLE_BELOW_PX)

  const live = useRef<LiveEditor | null>(null)
  const canEdit = tab !== undefined && !tab.loading && !isMasked
  usePaneApi(paneId, live)
  useFlushBeforeMasking(activeTabId, live)
  useCodePageReveal(canEdit ? tab : undefined, live)

  return (
    <section
      data-workspace-pane={paneId}
      data-pane-focused={focused || undefined}
      className={cn(
        'relative flex h-full min-w-0 flex-col',
        // The header is lower than the row of tabs that it stands for: the page stays in place.
        split && 'border-chrome border-t-4',
      )}
      onPointerDownCapture={() => {
        if (!focused) useEditorStore.getState().focusPane(paneId)
      }}
    >
      {split && focused && (
        <span aria-hidden="true" className="absolute inset-x-0 -top-1 z-10 h-0.5 bg-accent" />
      )}
      {split && <PaneHeader {...props} split={split} tab={tab} item={shownItem} />}
      {tab && (
        <>
          {tab.isDeleted && <DeletedPageBanner itemId={tab.itemId} />}
          {shownItem &&
            allAreas().map(
              ({ id, pageBanner: Banner }) => Banner && <Banner key={id} itemId={shownItem.id} />,
            )}
          {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys go to the editor itself */}
          <div
            ref={columnRef}
            className="flex min-h-0 flex-1 bg-surface"
            onMouseDown={event => focusFromMargin(event, live.current?.handle)}
          >
            <div className="min-h-0 min-w-0 flex-1">
              {isMasked && (
                <LockedPageNotice itemId={tab.itemId} title={tab.title} unsaved={tab.dirty} />
              )}
              {canEdit && (
                <TabEditor
                  // Another scene needs another canvas.
                  key={`${tab.itemId}:${tab.viewMode}:${tab.diagramBodyEpoch}`}
                  tab={tab}
                  item={item}
                  live={live}
                  hasPageActions={!split}
                  layoutWidth={layoutWidth}
                  spellcheck={spellcheck.enabled}
                  onStatsChange={setStats}
                />
              )}
            </div>
            {canEdit && shownItem && <PropertiesRail item={shownItem} />}
          </div>
          <PaneStatusBar
            tab={tab}
            stats={stats}
            isMasked={isMasked}
            spellcheck={spellcheck}
            layoutWidth={layoutWidth}
            canChangeWidth={canEdit && tab.viewMode === 'rich' && item !== undefined && !isNarrow}
            onComputeHeavyStats={() => live.current?.handle.computeHeavyStats?.()}
          />
        </>
      )}
      {split?.dragFrom && split.dragFrom !== paneId && (
        <PaneDropOverlay
          onDropTab={itemId => useEditorStore.getState().moveTabToPane(itemId, paneId)}
        />
      )}
    </section>
  )
}

// Whoever presses beside the text wants to write. What has a use of its own keeps the press.
const OWN_PRESS =
  'button, input, select, textarea, a, label, .cm-editor, [data-note-editor-surface], [role="toolbar"]'

function focusFromMargin(event: MouseEvent, editor: ItemEditorHandle | undefined): void {
  const { button, clientX, clientY, target } = event
  if (!editor || button !== 0 || !(target instanceof Element) || target.closest(OWN_PRESS)) return
  event.preventDefault()
  if (editor.focusAtPoint) editor.focusAtPoint(clientX, clientY)
  else editor.focus()
}
