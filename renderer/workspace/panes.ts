import { type SpaceBoundary, visibleSpaceTabs } from './space-tabs'
import type { WorkspaceTab } from './tab-record'

// The workspace shows its tabs in one pane or two. `splitTabIds` are the tabs of the
// secondary pane, every other tab is in the primary one. No pane is ever empty: a split
// that would leave one returns to a single pane.

export type PaneId = 'primary' | 'secondary'
export type SplitOrientation = 'vertical' | 'horizontal'

export const SPLIT_RATIO_MIN = 0.25
export const SPLIT_RATIO_MAX = 0.75

export interface PaneFields {
  tabs: readonly WorkspaceTab[]
  splitTabIds: readonly string[]
  focusedPane: PaneId
  // Of the focused pane, and of the other one.
  activeTabId: string | null
  otherPaneActiveTabId: string | null
}

// The tabs of one pane, or those of them that show.
export interface TabsView {
  tabs: readonly WorkspaceTab[]
  activeTabId: string | null
}

export const SINGLE_PANE = {
  splitTabIds: [],
  otherPaneActiveTabId: null,
  focusedPane: 'primary',
} as const satisfies Partial<PaneFields>

export function clampSplitRatio(ratio: number): number {
  return Math.min(SPLIT_RATIO_MAX, Math.max(SPLIT_RATIO_MIN, ratio))
}

export function isSplit(state: Pick<PaneFields, 'splitTabIds'>): boolean {
  return state.splitTabIds.length > 0
}

export function paneOf(state: Pick<PaneFields, 'splitTabIds'>, itemId: string): PaneId {
  return state.splitTabIds.includes(itemId) ? 'secondary' : 'primary'
}

export function splitView(state: PaneFields): Record<PaneId, TabsView> {
  const { tabs, splitTabIds, focusedPane, activeTabId, otherPaneActiveTabId } = state
  const activeIn = (pane: PaneId) => (pane === focusedPane ? activeTabId : otherPaneActiveTabId)
  return {
    primary: {
      tabs: isSplit(state) ? tabs.filter(tab => !splitTabIds.includes(tab.itemId)) : tabs,
      activeTabId: activeIn('primary'),
    },
    secondary: {
      tabs: splitTabIds.flatMap(id => tabs.find(tab => tab.itemId === id) ?? []),
      activeTabId: activeIn('secondary'),
    },
  }
}

export function visibleView({ tabs, activeTabId }: TabsView, boundary: SpaceBoundary): TabsView {
  return { tabs: visibleSpaceTabs(tabs, boundary, activeTabId), activeTabId }
}

// The neighbour on the left takes over from an active tab, or the new first one.
export function closeTab(view: TabsView, itemId: string): TabsView {
  const place = view.tabs.findIndex(tab => tab.itemId === itemId)
  const tabs = view.tabs.filter(tab => tab.itemId !== itemId)
  if (view.activeTabId !== itemId) return { tabs, activeTabId: view.activeTabId }
  return { tabs, activeTabId: tabs[Math.max(0, place - 1)]?.itemId ?? null }
}

// The pivot takes over, the tab that the user closed the others around.
export function closeTabs(view: TabsView, ids: readonly string[], pivotId?: string): TabsView {
  const tabs = view.tabs.filter(tab => !ids.includes(tab.itemId))
  const { activeTabId } = view
  if (activeTabId === null || !ids.includes(activeTabId)) return { tabs, activeTabId }
  const next = tabs.find(tab => tab.itemId === pivotId) ?? tabs[0]
  return { tabs, activeTabId: next?.itemId ?? null }
}

// The panes after tabs were closed or moved between them.
export function recombine(
  tabs: readonly WorkspaceTab[],
  splitIds: readonly string[],
  active: Record<PaneId, string | null>,
  focusedPane: PaneId,
): PaneFields {
  const splitTabIds = tabs.map(tab => tab.itemId).filter(id => splitIds.includes(id))
  if (splitTabIds.length === 0) return { tabs, ...SINGLE_PANE, activeTabId: active.primary }
  if (splitTabIds.length === tabs.length) {
    return { tabs, ...SINGLE_PANE, activeTabId: active.secondary }
  }
  return {
    tabs,
    splitTabIds,
    focusedPane,
    activeTabId: active[focusedPane],
    otherPaneActiveTabId: active[otherPane(focusedPane)],
  }
}

export function collapseVisiblyEmptySplit<Fields extends PaneFields>(
  fields: Fields,
  boundary: SpaceBoundary,
): Fields {
  if (!isSplit(fields)) return fields
  const { primary, secondary } = splitView(fields)
  const showsTabs = (view: TabsView) => visibleView(view, boundary).tabs.length > 0
  if (showsTabs(primary) && showsTabs(secondary)) return fields
  const left = showsTabs(primary) ? primary : secondary
  return { ...fields, ...SINGLE_PANE, activeTabId: left.activeTabId }
}

// A new tab opens in the pane that has the focus.
export function placeNewTabActive<Fields extends PaneFields>(
  fields: Fields,
  itemId: string,
): Fields {
  return { ...joinFocusedPane(fields, itemId), activeTabId: itemId }
}

export function joinFocusedPane<Fields extends PaneFields>(fields: Fields, itemId: string): Fields {
  if (fields.focusedPane === 'primary' || fields.splitTabIds.includes(itemId)) return fields
  return { ...fields, splitTabIds: [...fields.splitTabIds, itemId] }
}

// Each pane keeps showing its own active tab.
export function focusActive<Fields extends PaneFields>(fields: Fields, itemId: string): Fields {
  const pane = paneOf(fields, itemId)
  if (pane !== fields.focusedPane) {
    return {
      ...fields,
      focusedPane: pane,
      activeTabId: itemId,
      otherPaneActiveTabId: fields.activeTabId,
    }
  }
  return fields.activeTabId === itemId ? fields : { ...fields, activeTabId: itemId }
}

export function focusPane<Fields extends PaneFields>(fields: Fields, pane: PaneId): Fields {
  if (!isSplit(fields) || fields.focusedPane === pane) return fields
  return {
    ...fields,
    focusedPane: pane,
    activeTabId: fields.otherPaneActiveTabId,
    otherPaneActiveTabId: fields.activeTabId,
  }
}

export function unsplit<Fields extends PaneFields>(fields: Fields): Fields {
  return isSplit(fields) ? { ...fields, ...SINGLE_PANE } : fields
}

// `shownIds`: what the panes showed before the tab was opened. It stays on show.
export function moveTabToPane<Fields extends PaneFields>(
  fields: Fields,
  itemId: string,
  pane: PaneId,
  boundary: SpaceBoundary,
  shownIds: readonly (string | null)[] = [],
): Fields {
  const { tabs, splitTabIds } = fields
  if (!tabs.some(tab => tab.itemId === itemId)) return fields
  if (paneOf(fields, itemId) === pane) return focusActive(fields, itemId)
  // A lone tab is never split.
  if (tabs.length < 2) return fields

  const source = splitView(fields)[otherPane(pane)]
  const rest = closeTab(visibleView(source, boundary), itemId)
  const shown = rest.tabs.find(tab => shownIds.includes(tab.itemId))
  const left = shown?.itemId ?? rest.activeTabId
  const ids =
    pane === 'secondary' ? [...splitTabIds, itemId] : splitTabIds.filter(id => id !== itemId)
  const active =
    pane === 'secondary'
      ? { primary: left, secondary: itemId }
      : { primary: itemId, secondary: left }
  return collapseVisiblyEmptySplit({ ...fields, ...recombine(tabs, ids, active, pane) }, boundary)
}

export function otherPane(pane: PaneId): PaneId {
  return pane === 'primary' ? 'secondary' : 'primary'
}
