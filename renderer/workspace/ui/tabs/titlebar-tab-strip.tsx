/*
 * Joins the bar of tabs to the stores in the window's title row. The open tabs are narrowed to the
 * active space and handed to the bar, whose callbacks lead to the editor store and to the
 * functions that close, copy or switch. A parked editor needs extra steps: it is restored before
 * the switch, and only then are the place recorded and the keyboard offered.
 */
import type { ReactNode } from 'react'
import { createOperations } from '../../../items'
import { useActiveSpace, useTreeStore } from '../../../projects'
import { useAppStore } from '../../../shell'
import { useT } from '../../../ui'
import { useEditorStore } from '../../editor-store'
import { offerKeyboardInFront } from '../../keyboard/awaited-page'
import { captureLocation } from '../../nav-history'
import { isSplit } from '../../panes'
import { useWorkspaceChromeStore } from '../../save/chrome-store'
import { requestCloseTab, requestCloseTabs } from '../../save/close-tabs'
import { copyTabLink } from '../../save/copy-tab-link'
import { switchToTab } from '../../save/switch-tabs'
import { visibleSpaceTabs } from '../../space-tabs'
import { useBarTabs } from './bar-tabs'
import { TitlebarCreateMenu } from './create-menu'
import { getActiveTabViewMode } from './new-tab-kind'
import { WorkspaceTabBar } from './tab-bar'
import { tabPlaceholderKey } from './tab-signs'

// The row above the work area. While the panes are split they have the tabs: only the
// create menu is left here.
export function TitlebarTabStrip() {
  const space = useActiveSpace()
  const isSplitView = useEditorStore(isSplit)
  // Made once here, so that both layouts show the same menu with the same projects and folders.
  const createMenu = (
    <TitlebarCreateMenu projects={space.activeProjects} folders={space.workspaceFolders} />
  )
  if (!isSplitView) return <TabsOfSpace createMenu={createMenu} />
  return <div className="flex flex-1 items-center px-3">{createMenu}</div>
}

function TabsOfSpace({ createMenu }: { createMenu: ReactNode }) {
  const t = useT()
  const space = useActiveSpace()
  const itemFoldersByProject = useTreeStore(state => state.tree?.itemFoldersByProject)
  const boundary = useAppStore(state => state.activeSpaceProjectIds)
  const activeTabId = useEditorStore(state => state.activeTabId)
  // While the editor is parked the bar gets no active tab. A click on the last active one then
  // counts as an activation and reaches showTab too.
  const isParked = useEditorStore(state => state.editorMinimized)
  const tabs = useBarTabs(state => visibleSpaceTabs(state.tabs, boundary, state.activeTabId))
  // These are actions, so they are read once without subscribing to the store.
  const { reorderTab, splitTabToOrientation, toggleTabPin } = useEditorStore.getState()

  return (
    <WorkspaceTabBar
      variant="content"
      tabs={tabs}
      activeTabId={isParked ? null : activeTabId}
      activeTabPlaceholder={t(tabPlaceholderKey(getActiveTabViewMode(tabs, activeTabId)))}
      emptyZoneTitle={t('workspacePane.dblClickNewPage')}
      onActivate={showTab}
      onCloseTab={id => void requestCloseTab(id)}
      onCloseTabs={(ids, pivotId) => void requestCloseTabs(ids, pivotId)}
      onCopyTabLink={id => void copyTabLink(id)}
      onSplitTabToSide={
        tabs.length > 1
          ? (id, orientation) => {
              // A parked editor is brought back before it is split. With a single tab the bar gets
              // no split action at all.
              if (isParked) showTab(id)
              splitTabToOrientation(id, orientation)
            }
          : undefined
      }
      onEmptyZoneDoubleClick={() => void createOperations.requestCreate('note')}
      onDragActiveChange={useWorkspaceChromeStore.getState().setTabDragActive}
      reorderableTabs
      onReorderTab={reorderTab}
      onTogglePin={toggleTabPin}
      afterTabs={createMenu}
      folders={space.workspaceFolders}
      itemFoldersByProject={itemFoldersByProject}
    />
  )
}

// A parked editor comes to the front.
function showTab(itemId: string): void {
  // A snapshot from before the restore: editorMinimized keeps its old value, so the check after
  // the switch still tells whether the editor was parked.
  const { editorMinimized, restoreEditor } = useEditorStore.getState()
  if (editorMinimized) restoreEditor()
  switchToTab(itemId)
  if (!editorMinimized) return
  captureLocation()
  // The editor of the page that was in front before doesn't come anew to take it.
  offerKeyboardInFront()
}
