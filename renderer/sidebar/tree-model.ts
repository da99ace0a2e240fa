import type { Project, ProjectItemFolder } from '../../shared/records'
import { compareUnits } from '../../shared/text/compare-units'
import { itemFolderUiKey } from './sidebar-ids'
import type { FolderMoveOption, SidebarEntry } from './sidebar-types'

// Makes the tree from the flat records: order, nesting, counts, and what may go where.
// An index of a reorder is the place that the row takes once it has left its old one.

// Both kinds of folders: those of projects, and those inside a project.
export interface FolderRecord {
  id: string
  name: string
  sort_order?: number
  parent_id?: string | null
}

export type FolderNode<F extends FolderRecord> = F & { children: FolderNode<F>[] }
export type ItemFolderNode = FolderNode<ProjectItemFolder>

const names = new Intl.Collator(undefined, { sensitivity: 'base' })

export function compareNames(a: string, b: string): number {
  return names.compare(a, b)
}

// Projects have the same order.
export function compareFolders(
  a: Pick<FolderRecord, 'name' | 'sort_order'>,
  b: Pick<FolderRecord, 'name' | 'sort_order'>,
): number {
  return (a.sort_order ?? 0) - (b.sort_order ?? 0) || compareNames(a.name, b.name)
}

// Entries

type EntryOrder = Pick<SidebarEntry, 'id' | 'title' | 'sidebar_rank' | 'sidebar_sort_order'>

export function compareSidebarOrder(a: EntryOrder, b: EntryOrder): number {
  const [rankA, rankB] = [a.sidebar_rank, b.sidebar_rank]
  const isRanked = typeof rankA === 'string' && typeof rankB === 'string'
  const order = isRanked ? compareUnits(rankA, rankB) : sortOrder(a) - sortOrder(b)
  return order || compareNames(a.title, b.title) || compareUnits(a.id, b.id)
}

export function sortSidebarEntries<E extends EntryOrder>(entries: readonly E[]): E[] {
  return [...entries].sort(compareSidebarOrder)
}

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

// Folder trees

export function buildItemFolderTree(folders: readonly ProjectItemFolder[]): ItemFolderNode[] {
  return buildFolderTree(folders, compareFolders)
}

// In the order of the names alone, as lists of targets show it.
export function buildFolderRowTree<F extends FolderRecord>(folders: readonly F[]): FolderNode<F>[] {
  return buildFolderTree(folders, (a, b) => compareNames(a.name, b.name))
}

// A folder whose parent is missing stands at the top. One in a circle of parents is never
// reached from there.
export function buildFolderTree<F extends FolderRecord>(
  folders: readonly F[],
  compare: (a: F, b: F) => number,
): FolderNode<F>[] {
  const ids = new Set(folders.map(folder => folder.id))
  const byParent = groupByParent(folders, ({ parent_id }) =>
    parent_id && ids.has(parent_id) ? parent_id : null,
  )
  const childrenOf = (parentId: string | null): FolderNode<F>[] =>
    (byParent.get(parentId) ?? [])
      .sort(compare)
      .map(folder => ({ ...folder, children: childrenOf(folder.id) }))
  return childrenOf(null)
}

export function folderCurrentParentId(
  folders: readonly FolderRecord[],
  folderId: string,
): string | null {
  return folders.find(({ id }) => id === folderId)?.parent_id ?? null
}

export function workspaceFolderSiblingIds(
  folders: readonly FolderRecord[],
  parentId: string | null | undefined,
): string[] {
  return folders
    .filter(folder => (folder.parent_id ?? null) === (parentId ?? null))
    .sort(compareFolders)
    .map(({ id }) => id)
}

export function itemFolderSiblingIds(folders: readonly FolderRecord[], folderId: string): string[] {
  const folder = folders.find(({ id }) => id === folderId)
  return folder ? workspaceFolderSiblingIds(folders, folder.parent_id) : []
}

export function collectFolderDescendantIds(
  folders: readonly FolderRecord[],
  folderId: string,
): Set<string> {
  const byParent = groupByParent(folders, folder => folder.parent_id ?? null)
  const found = new Set<string>()
  const visit = (parentId: string) => {
    for (const { id } of byParent.get(parentId) ?? []) {
      if (found.has(id)) continue
      found.add(id)
      visit(id)
    }
  }
  visit(folderId)
  return found
}

// The keys that unfold the way to a folder: its own first, then those above it.
export function itemFolderRevealKeys(
  projectId: string,
  folderId: string,
  folders: readonly FolderRecord[],
): string[] {
  return folderChain(folderId, folders).map(id => itemFolderUiKey(projectId, id))
}

// The folder, then all above it. A parent that is missing still counts, a circle ends.
export function folderChain(folderId: string, folders: readonly FolderRecord[]): string[] {
  const byId = new Map(folders.map(folder => [folder.id, folder]))
  const chain = new Set<string>()
  for (let id: string | null = folderId; id && !chain.has(id); ) {
    chain.add(id)
    id = byId.get(id)?.parent_id ?? null
  }
  return [...chain]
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

// Moving a folder

export function isInvalidFolderMoveParent(
  folders: readonly FolderRecord[],
  movingFolderId: string,
  newParentId: string | null | undefined,
): boolean {
  if (!newParentId) return false
  return (
    newParentId === movingFolderId ||
    collectFolderDescendantIds(folders, movingFolderId).has(newParentId)
  )
}

// The root, then every folder that isn't inside the moved one, named by its path.
export function buildFolderMoveTargetOptions(
  folders: readonly FolderRecord[],
  movingFolderId: string,
  rootLabel = 'Корень',
): FolderMoveOption[] {
  const excluded = collectFolderDescendantIds(folders, movingFolderId).add(movingFolderId)
  const options: FolderMoveOption[] = [{ id: null, label: rootLabel }]
  const visit = (nodes: readonly FolderNode<FolderRecord>[], path: string) => {
    for (const { id, name, children } of nodes) {
      const label = path + name
      if (!excluded.has(id)) options.push({ id, label })
      visit(children, `${label} / `)
    }
  }
  visit(buildFolderRowTree(folders), '')
  return options
}

// Where it already lies is no target.
export function folderMoveMenuTargets(
  folders: readonly FolderRecord[],
  movingFolderId: string,
  currentParentId: string | null | undefined,
  rootLabel?: string,
): FolderMoveOption[] {
  return buildFolderMoveTargetOptions(folders, movingFolderId, rootLabel).filter(
    option => option.id !== (currentParentId ?? null),
  )
}

// What an unfolded project shows

export interface SidebarProjectCounts {
  itemFolderCount: number
  // At the project's root.
  uncategorizedEntryCount: number
  totalEntryCount: number
}

export function isSidebarProjectEmpty({ totalEntryCount }: SidebarProjectCounts): boolean {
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

function groupByParent<F extends FolderRecord>(
  folders: readonly F[],
  parentOf: (folder: F) => string | null,
): Map<string | null, F[]> {
  const groups = new Map<string | null, F[]>()
  for (const folder of folders) {
    const parentId = parentOf(folder)
    const group = groups.get(parentId)
    if (group) group.push(folder)
    else groups.set(parentId, [folder])
  }
  return groups
}

function sortOrder(entry: EntryOrder): number {
  return entry.sidebar_sort_order ?? Number.MAX_SAFE_INTEGER
}
