import type { MessageKey } from '../../../../shared/messages'
import type { ViewMode } from '../../tab-record'

export type NewTabKind = 'note' | 'code' | 'diagram'

// A new tab is of the kind of the one beside it.
export function resolveWorkspaceNewTabKind(viewMode?: ViewMode): NewTabKind {
  return viewMode === 'diagram' || viewMode === 'code' ? viewMode : 'note'
}

export function getActiveTabViewMode(
  tabs: readonly { itemId: string; viewMode: ViewMode }[],
  activeTabId: string | null,
): ViewMode | undefined {
  return tabs.find(tab => tab.itemId === activeTabId)?.viewMode
}

// The tip of the empty part of a pane's tab bar.
export function workspaceNewTabLabels(kind: NewTabKind): { doubleClickTitle: MessageKey } {
  return {
    doubleClickTitle:
      kind === 'diagram'
        ? 'workspaceNewTab.diagramDoubleClickTitle'
        : 'workspacePane.dblClickNewPage',
  }
}
