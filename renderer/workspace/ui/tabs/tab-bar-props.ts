import type { ReactNode } from 'react'
import type { ProjectFolder, ProjectItemFolder } from '../../../../shared/records'
import type { SplitOrientation } from '../../panes'
import type { BarTab } from './bar-tabs'
import type { DropPlace } from './tab-drag'

export interface WorkspaceTabBarProps {
  // In the order on screen.
  tabs: readonly BarTab[]
  activeTabId: string | null
  emptyZoneTitle: string
  onActivate(itemId: string): void
  onCloseTab(itemId: string): void
  // The pivot is the tab that the others are closed around.
  onCloseTabs?: ((itemIds: string[], pivotId: string) => void) | undefined
  onCopyTabLink?: ((itemId: string) => void) | undefined
  onSplitTabToSide?: ((itemId: string, orientation: SplitOrientation) => void) | undefined
  onEmptyZoneDoubleClick(): void
  // The name of tabs without a title.
  activeTabPlaceholder?: string | undefined
  // Tabs may be dragged to the other pane.
  draggableTabs?: boolean
  onTabDragStart?: ((itemId: string) => void) | undefined
  onTabDragEnd?: (() => void) | undefined
  // Any drag of a tab of this bar.
  onDragActiveChange?: ((active: boolean) => void) | undefined
  reorderableTabs?: boolean
  onReorderTab?: ((draggedId: string, targetId: string, place: DropPlace) => void) | undefined
  onTogglePin?: ((itemId: string) => void) | undefined
  // In a pane's header, or above the work area.
  variant?: 'pane' | 'content'
  // Stands behind the last tab.
  afterTabs?: ReactNode
  // For the address in a tab's tip. Without them it has none.
  folders?: readonly ProjectFolder[] | undefined
  itemFoldersByProject?: Readonly<Record<string, readonly ProjectItemFolder[]>> | undefined
}
