import type { ReactNode } from 'react'
import { hasProperties } from '../../item-panel'
import { itemById, useItemsStore } from '../../items'
import { useActiveSpace, useTreeStore } from '../../projects'
import { useAppStore } from '../../shell'
import { useT } from '../../ui'
import { spaceBoundary, useEditorStore } from '../editor-store'
import { FormatMenu } from '../format/format-menu'
import { type PaneId, splitView, visibleView } from '../panes'
import { requestCloseTab, requestCloseTabs } from '../save/close-tabs'
import { copyTabLink } from '../save/copy-tab-link'
import { switchToTab } from '../save/switch-tabs'
import { DocumentMenu, QuickActions } from './page-actions'
import { useRailPlace } from './rail-place'
import { useBarTabs } from './tabs/bar-tabs'
import { WorkspaceChromeActions } from './tabs/chrome-actions'
import { TitlebarCreateMenu } from './tabs/create-menu'
import {
  getActiveTabViewMode,
  resolveWorkspaceNewTabKind,
  workspaceNewTabLabels,
} from './tabs/new-tab-kind'
import { WorkspaceTabBar } from './tabs/tab-bar'
import { tabPlaceholderKey } from './tabs/tab-signs'
import { useCompactMode } from './use-compact-mode'
import type { PaneSplit } from './workspace-pane'

// Below it the tabs need the room of the quick actions.
const COMPACT_BELOW_PX = 600

interface PaneActionsProps {
  // Null: it isn't known yet, or hidden by its lock.
  itemId: string | null
  onClose?: () => void
}

// What acts on the page of a pane as a whole. A split pane has it in its header, a single
// one in the toolbar of its editor.
export function PaneActions({ itemId, onClose }: PaneActionsProps) {
  const t = useT()
  const hasFormat = useItemsStore(({ items }) => {
    const item = itemById(items, itemId)
    return item !== undefined && item.type !== 'diagram' && !item.locked
  })
  const isRailNeeded = useItemsStore(state => hasProperties(itemById(state.items, itemId)))
  const rail = useRailPlace()
  return (
    <WorkspaceChromeActions
      modeSwitch={
        itemId &&
        hasFormat && (
          // Beside tabs there is no room for words.
          <FormatMenu itemId={itemId} isLabelled={!onClose} />
        )
      }
      quickActions={itemId && <QuickActions itemId={itemId} />}
      documentMenu={itemId && <DocumentMenu itemId={itemId} />}
      // Not one of the quick actions: in a narrow pane the rail leaves no room for the page.
      onToggleProperties={isRailNeeded ? rail?.toggle : undefined}
      propertiesOpen={rail?.isOpen ?? false}
      {...(onClose && {
        onClose,
        closeTitle: t('chrome.closePanel'),
        onUnsplit: useEditorStore.getState().unsplit,
      })}
    />
  )
}

interface PaneTabsProps {
  paneId: PaneId
  activeTabId: string | null
  split: PaneSplit
}

export interface PaneHeaderProps extends PaneTabsProps {
  // The active tab, unless its item isn't known yet or hidden by its lock.
  shownId: string | null
}

// Stands above a split pane: its tabs, and what acts on its page.
export function PaneHeader({ shownId, ...props }: PaneHeaderProps) {
  const space = useActiveSpace()
  const { ref, compact } = useCompactMode(COMPACT_BELOW_PX)
  const closeTabs = () => {
    const { tabs } = visibleView(
      splitView(useEditorStore.getState())[props.paneId],
      spaceBoundary(),
    )
    void requestCloseTabs(tabs.map(({ itemId }) => itemId))
  }
  return (
    <div
      ref={ref}
      data-compact={compact || undefined}
      // In the narrowest pane its actions stand below its tabs.
      className="@container flex min-h-8 shrink-0 flex-wrap items-stretch border-surface-border border-b bg-chrome"
    >
      <PaneTabs
        {...props}
        createMenu={
          <TitlebarCreateMenu projects={space.activeProjects} folders={space.workspaceFolders} />
        }
      />
      <div className="ml-auto flex flex-wrap items-center justify-end px-1.5 py-px">
        <PaneActions itemId={shownId} onClose={closeTabs} />
      </div>
    </div>
  )
}

function PaneTabs(props: PaneTabsProps & { createMenu: ReactNode }) {
  const { paneId, activeTabId, split, createMenu } = props
  const t = useT()
  const boundary = useAppStore(state => state.activeSpaceProjectIds)
  const tabs = useBarTabs(state => visibleView(splitView(state)[paneId], boundary).tabs)
  const { workspaceFolders } = useActiveSpace()
  const itemFoldersByProject = useTreeStore(state => state.tree?.itemFoldersByProject)
  const editor = useEditorStore.getState()
  const viewMode = getActiveTabViewMode(tabs, activeTabId)
  const newTabKind = resolveWorkspaceNewTabKind(viewMode)
  return (
    <WorkspaceTabBar
      tabs={tabs}
      activeTabId={activeTabId}
      emptyZoneTitle={t(workspaceNewTabLabels(newTabKind).doubleClickTitle)}
      activeTabPlaceholder={t(tabPlaceholderKey(viewMode))}
      onActivate={switchToTab}
      onCloseTab={id => void requestCloseTab(id)}
      onCloseTabs={(ids, pivotId) => void requestCloseTabs(ids, pivotId)}
      onCopyTabLink={id => void copyTabLink(id)}
      onTogglePin={editor.toggleTabPin}
      onSplitTabToSide={split.canSplitTabs ? editor.splitTabToOrientation : undefined}
      onEmptyZoneDoubleClick={() => split.onEmptyZoneDoubleClick(paneId)}
      draggableTabs
      onTabDragStart={() => split.onDragChange(paneId)}
      onTabDragEnd={() => split.onDragChange(null)}
      reorderableTabs
      onReorderTab={editor.reorderTab}
      folders={workspaceFolders}
      itemFoldersByProject={itemFoldersByProject}
      afterTabs={createMenu}
    />
  )
}
