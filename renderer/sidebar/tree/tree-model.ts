import type { Project } from '../../../shared/records'
import {
  compareFolders,
  type FolderRecord,
  folderChain,
  type ItemFolderNode,
  type SidebarEntry,
} from '../../projects'
import { itemFolderUiKey } from '../sidebar-ids'

// Makes the tree from the flat records: order, nesting, counts, and what may go where.
// An index of a reorder is the place that the row takes once it has left its old one.

// Entries

// The root also lists what lies in a folder that is gone.
export function filterEntriesByItemFolder<E extends Pick<SidebarEntry, 'sidebar_folder_id'>>(
  entries: readonly E[],
  folderId: string | null,
  validFolderIds: ReadonlySet<string>,
): E[] {
  return entries.filter(({ sidebar_folder_id: own }) =>
    folderId === null ? !own || !validFolderIds.has(own) : own === folderId,
  )
}

export function isDiagramSidebarEntry(entry: Pick<SidebarEntry, 'entryType'>): boolean {
  return entry.entryType === 'diagram'
}

// Projects by the folder that lists them. The key null always stands first and holds those
// that lie in none of the folders.
export function groupProjectsByFolder<P extends Pick<Project, 'name' | 'folder_id' | 'sort_order'>>(
  projects: readonly P[],
  folders: readonly Pick<FolderRecord, 'id'>[],
): Map<string | null, P[]> {
  const grouped = new Map<string | null, P[]>([[null, []]])
  for (const { id } of folders) grouped.set(id, [])
  for (const project of projects) {
    const list = grouped.get(project.folder_id || null) ?? grouped.get(null)
    list?.push(project)
  }
  for (const list of grouped.values()) list.sort(compareFolders)
  return grouped
}

// The keys that unfold the way to a folder: its own first, then those above it.
export function itemFolderRevealKeys(
  projectId: string,
  folderId: string,
  folders: readonly FolderRecord[],
): string[] {
  return folderChain(folderId, folders).map(id => itemFolderUiKey(projectId, id))
}

// How many pages and diagrams lie in each folder and below it.
export function buildItemFolderDocumentCounts(
  tree: readonly ItemFolderNode[],
  entries: readonly Pick<SidebarEntry, 'sidebar_folder_id'>[],
): Record<string, number> {
  const own = new Map<string, number>()
  for (const { sidebar_folder_id: id } of entries) {
    if (id) own.set(id, (own.get(id) ?? 0) + 1)
  }
  const counts: Record<string, number> = {}
  const total = ({ id, children }: ItemFolderNode): number => {
    const count = children.reduce((sum, child) => sum + total(child), own.get(id) ?? 0)
    counts[id] = count
    return count
  }
  tree.forEach(total)
  return counts
}

// What an unfolded project shows

export interface SidebarProjectCounts {
  itemFolderCount: number
  // At the project's root.
  uncategorizedEntryCount: number
  totalEntryCount: number
}

function isSidebarProjectEmpty({ totalEntryCount }: SidebarProjectCounts): boolean {
  return totalEntryCount === 0
}

export function shouldShowUncategorizedDropLists(counts: SidebarProjectCounts): boolean {
  return (
    counts.uncategorizedEntryCount > 0 ||
    counts.itemFolderCount === 0 ||
    isSidebarProjectEmpty(counts)
  )
}

export function shouldShowCreateFirstPageCta(counts: SidebarProjectCounts): boolean {
  return isSidebarProjectEmpty(counts) && counts.itemFolderCount === 0
}

// A level without folders is only drawn for what can be put into it.
export function shouldMountItemFolderLevel(
  folderNodeCount: number,
  showCreateRow: boolean,
  draggingItemFolder: boolean,
): boolean {
  return folderNodeCount > 0 || showCreateRow || draggingItemFolder
}

export function shouldShowInlineItemFolderCreate(
  parentId: string | null,
  creating: boolean,
  creatingParentId: string | null | undefined,
): boolean {
  return creating && parentId === (creatingParentId ?? null)
}
