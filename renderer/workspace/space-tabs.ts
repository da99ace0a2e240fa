import type { WorkspaceTab } from './tab-record'

// Tabs of all spaces are open at once; each space shows its own.

// The projects of the active space. Null while they aren't known: every tab shows.
export type SpaceBoundary = ReadonlySet<string> | null

function isTabInSpace(tab: Pick<WorkspaceTab, 'projectId'>, boundary: SpaceBoundary): boolean {
  return !boundary || !tab.projectId || boundary.has(tab.projectId)
}

// An active tab always stays in its own tab bar.
export function visibleSpaceTabs<Tab extends Pick<WorkspaceTab, 'itemId' | 'projectId'>>(
  tabs: readonly Tab[],
  boundary: SpaceBoundary,
  ...activeTabIds: readonly (string | null)[]
): Tab[] {
  return tabs.filter(tab => isTabInSpace(tab, boundary) || activeTabIds.includes(tab.itemId))
}

// The tab that a space shows when the user comes to it.
export function pickSpaceActiveTab(input: {
  tabs: readonly Pick<WorkspaceTab, 'itemId' | 'projectId'>[]
  currentActiveTabId: string | null
  remembered: string | null | undefined
  spaceProjectIds: ReadonlySet<string>
}): string | null {
  const ids = input.tabs
    .filter(tab => tab.projectId && input.spaceProjectIds.has(tab.projectId))
    .map(tab => tab.itemId)
  for (const id of [input.currentActiveTabId, input.remembered]) {
    if (id && ids.includes(id)) return id
  }
  return ids.at(-1) ?? null
}

export type SpaceTabAction =
  | { kind: 'switch-space' }
  // A tab of another space was opened: the workspace follows it there.
  | { kind: 'auto-switch'; targetSpaceId: string }
  // The active tab moved to another space: it stays open, and active only as long as one sees it.
  | { kind: 'deactivate-foreign' }
  | { kind: 'none' }

export function resolveSpaceTabAction(input: {
  prevSpaceId: string | null
  nextSpaceId: string | null
  activeTabSpaceId: string | null
  activeTabJustActivated: boolean
}): SpaceTabAction {
  const { prevSpaceId, nextSpaceId, activeTabSpaceId } = input
  if (prevSpaceId && prevSpaceId !== nextSpaceId) return { kind: 'switch-space' }
  if (!activeTabSpaceId || activeTabSpaceId === nextSpaceId) return { kind: 'none' }
  return input.activeTabJustActivated
    ? { kind: 'auto-switch', targetSpaceId: activeTabSpaceId }
    : { kind: 'deactivate-foreign' }
}
