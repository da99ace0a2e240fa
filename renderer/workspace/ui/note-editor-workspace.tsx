/*
 * Decides what fills the workspace: an empty sheet, the home screen, one pane or two with a
 * divider. The choice hangs on how many tabs the active space shows and on whether the editor is
 * split. Layout and tabs live in the editor store, the drag of a tab and the question before
 * closing in the chrome store, so the parts here mostly read state and pass actions on. Only the
 * pane where a drag began is kept locally.
 */
import { useRef, useState, useSyncExternalStore } from 'react'
import { useItemsStore } from '../../items'
import { isSessionRestorePending, subscribeSessionRestore, useAppStore } from '../../shell'
import { ConfirmDialog, useT } from '../../ui'
import { useEditorStore } from '../editor-store'
import { isSplit, type PaneId } from '../panes'
import { useWorkspaceChromeStore } from '../save/chrome-store'
import { cancelPendingClose, confirmPendingClose } from '../save/close-tabs'
import { flushAllPanes } from '../save/pane-registry'
import { visibleSpaceTabs } from '../space-tabs'
import { WorkspaceEdgeSplitZones } from './edge-split-zones'
import { EditorHome, Sheet } from './editor-home'
import { useWorkspaceDoubleClickNewEditorTab } from './tabs/double-click-create'
import { useWorkspaceStart } from './use-workspace-start'
import { type PaneSplit, WorkspacePane } from './workspace-pane'
import { WorkspaceSplitter } from './workspace-splitter'

// The editor's part of the window: one pane, two of them, or the home screen.
export function NoteEditorWorkspace() {
  useWorkspaceStart()
  return (
    // Other parts of the window find the workspace by this attribute.
    <div data-note-workspace className="absolute inset-0 flex flex-col bg-surface">
      <Panes />
      <ConfirmUnsavedClose />
    </div>
  )
}

function Panes() {
  const boundary = useAppStore(app => app.activeSpaceProjectIds)
  // Only the number leaves the selector: typing in a tab doesn't redraw the panes as long as the
  // count stays the same.
  const visibleCount = useEditorStore(
    ({ tabs, activeTabId, otherPaneActiveTabId }) =>
      visibleSpaceTabs(tabs, boundary, activeTabId, otherPaneActiveTabId).length,
  )
  const isSplitView = useEditorStore(isSplit)
  const isOpening = useEditorStore(state => state.editorOpening)
  const isRestoring = useSyncExternalStore(subscribeSessionRestore, isSessionRestorePending)
  // A greeting that was opened again doesn't count, so the home screen may then show even with an
  // empty store.
  const isGreeting = useAppStore(app => app.onboardingStage !== null && !app.onboardingReentry)
  const isStoreEmpty = useItemsStore(store => store.items.length === 0)
  if (visibleCount === 0) {
    // With a page on its way the home screen would only flash. The first one follows the
    // greeting.
    const isAwaited = isOpening || isRestoring || (isGreeting && isStoreEmpty)
    return isAwaited ? <Sheet /> : <EditorHome />
  }
  // Comes after the check for no tabs, so a split without visible tabs shows the home screen too.
  // With one visible tab a split stays, but its tabs can't be split further.
  if (isSplitView) return <SplitPanes canSplitTabs={visibleCount >= 2} />
  return (
    <div className="relative min-h-0 flex-1">
      <WorkspacePane paneId="primary" />
      {visibleCount >= 2 && <EdgeZones />}
    </div>
  )
}

function EdgeZones() {
  // The zones lie over the page only during a drag; at other times nothing is mounted there.
  const isDragged = useWorkspaceChromeStore(state => state.tabDragActive)
  if (!isDragged) return null
  return (
    <WorkspaceEdgeSplitZones
      onEdgeSplit={(itemId, orientation) => {
        useEditorStore.getState().splitTabToOrientation(itemId, orientation)
        // Takes the zones away at once, without waiting for the drag to report its end.
        useWorkspaceChromeStore.getState().setTabDragActive(false)
      }}
    />
  )
}

function SplitPanes({ canSplitTabs }: { canSplitTabs: boolean }) {
  const splitOrientation = useEditorStore(state => state.splitOrientation)
  const splitRatio = useEditorStore(state => state.splitRatio)
  // Read without subscribing: these are actions to call, not values to show.
  const { focusPane, setSplitLayout, setSplitRatio, toggleSplitOrientation } =
    useEditorStore.getState()
  const row = useRef<HTMLDivElement>(null)
  // Both panes get this through `split`. A tab bar sets its own pane's id when a drag starts and
  // null when it ends.
  const [dragFrom, setDragFrom] = useState<PaneId | null>(null)
  const createTab = useWorkspaceDoubleClickNewEditorTab(flushAllPanes)
  const split: PaneSplit = {
    canSplitTabs,
    dragFrom,
    onDragChange: setDragFrom,
    // The focus moves first, so that the pane that was clicked is the focused one when the new tab
    // is made.
    onEmptyZoneDoubleClick(pane) {
      focusPane(pane)
      void createTab()
    },
  }
  const isStacked = splitOrientation === 'horizontal'
  return (
    <div ref={row} className={isStacked ? 'flex min-h-0 flex-1 flex-col' : 'flex min-h-0 flex-1'}>
      <div className="min-h-0 min-w-0 flex-none" style={{ flexBasis: sizeOf(splitRatio) }}>
        <WorkspacePane paneId="primary" split={split} />
      </div>
      <WorkspaceSplitter
        containerRef={row}
        orientation={splitOrientation}
        orientationHotkey
        onRatio={setSplitRatio}
        onReset={() => setSplitRatio(0.5)}
        onResetLayout={() => setSplitLayout(0.5, 'vertical')}
        onToggleOrientation={toggleSplitOrientation}
      />
      <div className="min-h-0 min-w-0 flex-1">
        <WorkspacePane paneId="secondary" split={split} />
      </div>
    </div>
  )
}

// The divider takes half of its pixel from each pane.
function sizeOf(ratio: number): string {
  // At a ratio of 0.5 in a row of 1001 px this gives 500.5 - 0.5 = 500 px. The divider takes 1 px,
  // and the second pane grows into the other 500.
  return `calc(${ratio * 100}% - 0.5px)`
}

function ConfirmUnsavedClose() {
  const t = useT()
  // Other values of `confirmClose` leave this dialog shut.
  const isAsked = useWorkspaceChromeStore(state => state.confirmClose === 'tab')
  const count = useWorkspaceChromeStore(state => state.pendingCloseTabIds.length)
  // With three ids waiting the text names the number; with one it uses the wording for a single
  // tab.
  const isSeveral = count > 1
  return (
    <ConfirmDialog
      open={isAsked}
      destructive
      title={t(isSeveral ? 'workspace.closeTabsTitle' : 'workspace.closeTabTitle')}
      message={
        isSeveral ? t('workspace.closeUnsavedMulti', { count }) : t('workspace.closeUnsavedSingle')
      }
      confirmLabel={t('workspace.closeConfirm')}
      onConfirm={confirmPendingClose}
      onCancel={cancelPendingClose}
    />
  )
}
