import { type KeyboardEvent, type MouseEvent, useCallback, useRef, useState } from 'react'
import { createStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { PropertiesRail } from '../../item-panel'
import { itemById, useItemsStore } from '../../items'
import { ErrorBoundary, useAppStore } from '../../shell'
import { cn, focusedText, isInsideEscOwner } from '../../ui'
import { useEditorStore } from '../editor-store'
import { useIsMasked } from '../item-lock-store'
import { type PaneId, splitView } from '../panes'
import { tabOf } from '../state'
import { canvasNumber, type WorkspaceTab } from '../tab-record'
import { PaneDropOverlay } from './edge-split-zones'
import { type EditorStats, EMPTY_EDITOR_STATS } from './editor-stats'
import type { ItemEditorHandle } from './item-editors'
import type { LiveEditor } from './live-editor'
import { LockedPageNotice } from './locked-page-notice'
import { PageBanners } from './page-banners'
import { PaneHeader } from './pane-chrome'
import { useFlushBeforeMasking, usePaneApi } from './pane-effects'
import { PaneStatusBar } from './pane-status-bar'
import { RailPlaceProvider, usePlaceOfRail } from './rail-place'
import { TabEditor } from './tab-editor'
import { useTextPageReveal } from './text-page-state'
import { useCompactMode } from './use-compact-mode'
import { useNoteSpellcheck } from './use-note-spellcheck'

export interface WorkspacePaneProps {
  paneId: PaneId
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
// The properties would leave a page less than its text needs.
const RAIL_OVER_PAGE_BELOW_PX = 760

// Shows the active tab of its pane in the editor of its kind, with what belongs around it.
export function WorkspacePane({ paneId, split }: WorkspacePaneProps) {
  const activeTabId = useEditorStore(state => splitView(state)[paneId].activeTabId)
  const focused = useEditorStore(state => state.focusedPane === paneId)
  const tab = useEditorStore(useShallow(state => frameOf(tabOf(state, activeTabId))))
  const isKnown = useItemsStore(state => itemById(state.items, activeTabId) !== undefined)
  const isMasked = useIsMasked(activeTabId)
  const shownId = isKnown && !isMasked ? activeTabId : null
  const ownWidth = useItemsStore(state => itemById(state.items, activeTabId)?.layout_width)
  const defaultWidth = useAppStore(state => state.layoutWidthDefault)
  const layoutWidth = ownWidth ?? defaultWidth
  const spellcheck = useNoteSpellcheck()
  // The counts change with every letter: only the status bar is to be drawn anew for that.
  const [stats] = useState(() => createStore<EditorStats>(() => EMPTY_EDITOR_STATS))
  const setStats = useCallback((next: EditorStats) => stats.setState(next, true), [stats])
  const { ref: columnRef, compact: isNarrow } = useCompactMode(DOC_LAYOUT_TOGGLE_BELOW_PX)
  const { ref: paneRef, compact: isRailOver } = useCompactMode(RAIL_OVER_PAGE_BELOW_PX)
  const rail = usePlaceOfRail(activeTabId, isRailOver)

  const live = useRef<LiveEditor | null>(null)
  const canEdit = tab !== undefined && !tab.loading && !isMasked
  usePaneApi(paneId, live)
  const activate = () => {
    if (!focused) useEditorStore.getState().focusPane(paneId)
  }
  useFlushBeforeMasking(activeTabId, live)
  useTextPageReveal(canEdit ? tab : undefined, live)

  return (
    <RailPlaceProvider value={rail}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: its parts take the keys */}
      <section
        ref={paneRef}
        data-workspace-pane={paneId}
        data-pane-focused={focused || undefined}
        className={cn(
          'relative flex h-full min-w-0 flex-col',
          // The header is lower than the row of tabs that it stands for: the page stays in place.
          split && 'border-chrome border-t-4',
        )}
        // Who goes back by a button at the side of the mouse stays in his pane.
        onPointerDownCapture={({ button }) => button > 2 || activate()}
        // Text that is dropped here brings the keyboard along, and so does Tab.
        onFocusCapture={activate}
        onKeyDown={event => leaveByEscape(event, live.current?.handle)}
      >
        {split && focused && (
          <span aria-hidden="true" className="absolute inset-x-0 -top-1 z-10 h-0.5 bg-accent" />
        )}
        {split && (
          <PaneHeader paneId={paneId} activeTabId={activeTabId} shownId={shownId} split={split} />
        )}
        {tab && (
          <>
            <PageBanners itemId={tab.itemId} />
            {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys go to the editor itself */}
            <div
              ref={columnRef}
              className="relative flex min-h-0 flex-1 bg-surface"
              onMouseDown={event => focusFromMargin(event, live.current?.handle)}
            >
              <div className="min-h-0 min-w-0 flex-1">
                {isMasked && <LockedPageNotice itemId={tab.itemId} />}
                {canEdit && (
                  // A page that fails takes no other one along.
                  <ErrorBoundary
                    key={`${tab.itemId}:${tab.viewMode}:${canvasNumber(tab)}`}
                    label="errorZone.editor"
                  >
                    <TabEditor
                      tab={tab}
                      live={live}
                      hasHeader
                      hasPageActions={!split}
                      layoutWidth={layoutWidth}
                      spellcheck={spellcheck.enabled}
                      onStatsChange={setStats}
                    />
                  </ErrorBoundary>
                )}
              </div>
              {canEdit && shownId && <PropertiesRail itemId={shownId} place={rail} />}
            </div>
            <PaneStatusBar
              itemId={tab.itemId}
              viewMode={tab.viewMode}
              stats={stats}
              isMasked={isMasked}
              spellcheck={spellcheck}
              layoutWidth={layoutWidth}
              canChangeWidth={canEdit && tab.viewMode === 'rich' && isKnown && !isNarrow}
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
    </RailPlaceProvider>
  )
}

// What tells which editor to show, and whether. The text of a tab changes with every key press.
export type TabFrame = Pick<
  WorkspaceTab,
  'itemId' | 'viewMode' | 'loading' | 'diagramBodyEpoch' | 'followedBodies'
>

export function frameOf(tab: WorkspaceTab | undefined): TabFrame | undefined {
  if (!tab) return undefined
  const { itemId, viewMode, loading, diagramBodyEpoch, followedBodies } = tab
  return { itemId, viewMode, loading, diagramBodyEpoch, followedBodies }
}

// From a button or field beside the text it leads back into it.
function leaveByEscape(event: KeyboardEvent, editor: ItemEditorHandle | undefined): void {
  const { currentTarget, defaultPrevented, key, nativeEvent, target } = event
  const isFree = key === 'Escape' && !defaultPrevented && !nativeEvent.isComposing
  // Menus are drawn elsewhere, though their keys pass here.
  const isHere = target instanceof HTMLElement && currentTarget.contains(target)
  if (!isFree || !isHere || target.isContentEditable || isInsideEscOwner(target)) return
  event.preventDefault()
  editor?.focus()
}

// Whoever presses beside the text wants to write. What has a use of its own keeps the press.
const OWN_PRESS =
  'button, input, select, textarea, a, label, .cm-editor, [data-note-editor-surface], [role="toolbar"]'

export function focusFromMargin(event: MouseEvent, editor: ItemEditorHandle | undefined): void {
  const { button, clientX, clientY, currentTarget, target } = event
  if (!editor || button !== 0 || !(target instanceof Element) || target.closest(OWN_PRESS)) return
  event.preventDefault()
  // Who writes there already, in the title as well, goes on where he is.
  if (currentTarget.contains(focusedText())) return
  if (editor.focusAtPoint) editor.focusAtPoint(clientX, clientY)
  else editor.focus()
}
