import type { Item } from '../../../shared/records'
import { useActiveSpace, useTodayStore } from '../../projects'
import { useT } from '../../ui'
import { useEditorStore } from '../editor-store'
import { FormatMenu } from '../format/format-menu'
import { requestCloseTab, requestCloseTabs } from '../save/close-tabs'
import { copyTabLink } from '../save/copy-tab-link'
import { switchToTab } from '../save/switch-tabs'
import { changeTabTitle } from '../save/tab-titles'
import type { WorkspaceTab } from '../tab-record'
import { DocumentMenu, QuickActions } from './page-actions'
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
import type { WorkspacePaneProps } from './workspace-pane'

// Below it the tabs need the room of the quick actions.
const COMPACT_BELOW_PX = 340

// What acts on the page of a pane as a whole. A split pane has it in its header, a single
// one in the toolbar of its editor.
export function PaneActions({ item, onClose }: { item: Item | undefined; onClose?: () => void }) {
  const t = useT()
  return (
    <WorkspaceChromeActions
      modeSwitch={
        item &&
        item.type !== 'diagram' &&
        !item.locked && (
          // Beside tabs there is no room for words.
          <FormatMenu item={item} isLabelled={!onClose} />
        )
      }
      quickActions={item && <QuickActions item={item} />}
      documentMenu={item && <DocumentMenu item={item} />}
      {...(onClose && {
        onClose,
        closeTitle: t('chrome.closePanel'),
        onUnsplit: useEditorStore.getState().unsplit,
      })}
    />
  )
}

export interface PaneHeaderProps extends WorkspacePaneProps {
  tab: WorkspaceTab | undefined
  // The page of the tab, unless a lock hides it.
  item: Item | undefined
}

// The own tab bar of a split pane.
export function PaneHeader(props: PaneHeaderProps) {
  const { paneId, tabs, activeTabId, tab, item, split } = props
  const t = useT()
  const space = useActiveSpace()
  const itemFoldersByProject = useTodayStore(state => state.today?.itemFoldersByProject)
  const editor = useEditorStore.getState()
  const newTabKind = resolveWorkspaceNewTabKind(getActiveTabViewMode(tabs, activeTabId))
  const { ref, compact } = useCompactMode(COMPACT_BELOW_PX)
  return (
    <div
      ref={ref}
      data-compact={compact || undefined}
      className="flex h-8 shrink-0 items-stretch border-surface-border border-b bg-chrome"
    >
      <WorkspaceTabBar
        tabs={tabs}
        activeTabId={activeTabId}
        emptyZoneTitle={t(workspaceNewTabLabels(newTabKind).doubleClickTitle)}
        activeTabPlaceholder={t(tabPlaceholderKey(tab?.viewMode))}
        onActivate={switchToTab}
        onCloseTab={id => void requestCloseTab(id)}
        onCloseTabs={(ids, pivotId) => void requestCloseTabs(ids, pivotId)}
        onCopyTabLink={id => void copyTabLink(id)}
        onTitleChange={changeTabTitle}
        onTogglePin={editor.toggleTabPin}
        onSplitTabToSide={split?.canSplitTabs ? editor.splitTabToOrientation : undefined}
        onEmptyZoneDoubleClick={() => split?.onEmptyZoneDoubleClick(paneId)}
        draggableTabs
        onTabDragStart={() => split?.onDragChange(paneId)}
        onTabDragEnd={() => split?.onDragChange(null)}
        reorderableTabs
        onReorderTab={editor.reorderTab}
        folders={space.workspaceFolders}
        itemFoldersByProject={itemFoldersByProject}
        afterTabs={
          <TitlebarCreateMenu projects={space.activeProjects} folders={space.workspaceFolders} />
        }
      />
      <div className="flex shrink-0 items-center px-1.5">
        <PaneActions
          item={item}
          onClose={() => void requestCloseTabs(tabs.map(({ itemId }) => itemId))}
        />
      </div>
    </div>
  )
}
