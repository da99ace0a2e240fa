import { collectFolderDescendantIds, type FolderRecord } from '../../projects'
import type { SidebarUiState } from '../../shell'
import { itemFolderUiKey } from '../sidebar-ids'

// What is unfolded in the tree. All changes pass `applySidebarUiWrite`: it decides how long
// the view before "fold everything" can be brought back.

const EXPANSION_LISTS = [
  'collapsedFolders',
  'expandedProjects',
  'expandedProjectItemFolders',
] as const

export type CollapseSnapshot = Pick<SidebarUiState, (typeof EXPANSION_LISTS)[number]>

export interface SidebarUiWriteOptions {
  // By "fold everything" and its way back; everything else is the user's.
  system?: boolean
}

// One for the window: it outlives a closed sidebar, not a reload.
let collapseSnapshot: CollapseSnapshot | null = null

export function takeCollapseSnapshot(state: SidebarUiState): void {
  collapseSnapshot = {
    collapsedFolders: [...state.collapsedFolders],
    expandedProjects: [...state.expandedProjects],
    expandedProjectItemFolders: [...state.expandedProjectItemFolders],
  }
}

export function peekCollapseSnapshot(): CollapseSnapshot | null {
  return collapseSnapshot
}

export function clearCollapseSnapshot(): void {
  collapseSnapshot = null
}

export function collapseAllSidebar(folders: readonly { id: string }[]): CollapseSnapshot {
  return {
    collapsedFolders: folders.map(({ id }) => id),
    expandedProjects: [],
    expandedProjectItemFolders: [],
  }
}

// Without what has been deleted meanwhile.
export function restoreCollapseSnapshot(
  snapshot: CollapseSnapshot,
  live: {
    folderIds: ReadonlySet<string>
    projectIds: ReadonlySet<string>
    itemFolderKeys: ReadonlySet<string>
  },
): CollapseSnapshot {
  return {
    collapsedFolders: snapshot.collapsedFolders.filter(id => live.folderIds.has(id)),
    expandedProjects: snapshot.expandedProjects.filter(id => live.projectIds.has(id)),
    expandedProjectItemFolders: snapshot.expandedProjectItemFolders.filter(key =>
      live.itemFolderKeys.has(key),
    ),
  }
}

function sameIds(a: readonly string[], b: readonly string[]): boolean {
  return a.length === b.length && a.every((id, place) => id === b[place])
}

function expansionChanged(prev: SidebarUiState, next: SidebarUiState): boolean {
  return EXPANSION_LISTS.some(list => !sameIds(prev[list], next[list]))
}

export function applySidebarUiWrite(
  prev: SidebarUiState,
  delta: Partial<SidebarUiState>,
  { system = false }: SidebarUiWriteOptions = {},
): SidebarUiState {
  const next = { ...prev, ...delta }
  if (!system && expansionChanged(prev, next)) clearCollapseSnapshot()
  return next
}

// Projects that stay open as long as a folder is dragged, then what the write asks for.
export function mergeExpandedProjectsPin(
  pinned: Iterable<string>,
  expandedProjects: readonly string[],
): string[] {
  return [...new Set([...pinned, ...expandedProjects])]
}

export function nextCollapsedFoldersRevealing(
  collapsed: Iterable<string>,
  revealedIds: readonly string[],
): string[] {
  return [...collapsed].filter(id => !revealedIds.includes(id))
}

export function withToggled(list: readonly string[], id: string): string[] {
  return list.includes(id) ? list.filter(other => other !== id) : [...list, id]
}

export function withAdded(list: readonly string[], ids: readonly string[]): string[] {
  return [...new Set([...list, ...ids])]
}

// Deep: every folder of the branch takes the new state of its top.
export function toggleItemFolderBranch(
  expandedKeys: readonly string[],
  projectId: string,
  folderId: string,
  folders: readonly FolderRecord[],
  deep = false,
): string[] {
  const isExpanding = !expandedKeys.includes(itemFolderUiKey(projectId, folderId))
  const branch = deep ? collectFolderDescendantIds(folders, folderId) : []
  const keys = new Set(expandedKeys)
  for (const id of [folderId, ...branch]) {
    const key = itemFolderUiKey(projectId, id)
    if (isExpanding) keys.add(key)
    else keys.delete(key)
  }
  return [...keys]
}
