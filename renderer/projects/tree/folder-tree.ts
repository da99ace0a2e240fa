import { groupedBy } from '../../../shared/lists/grouped-by'
import type { ProjectItemFolder } from '../../../shared/records'
import { collator } from '../../../shared/text/collator'

// Trees of folders, made from flat records: their order, nesting and paths, and what may go
// where.

// Both kinds of folders: those of projects, and those inside a project.
export interface FolderRecord {
  id: string
  name: string
  sort_order?: number
  parent_id?: string | null
}

export type FolderNode<F extends FolderRecord> = F & { children: FolderNode<F>[] }
export type ItemFolderNode = FolderNode<ProjectItemFolder>

const names = collator(undefined, { sensitivity: 'base' })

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

export function buildItemFolderTree(folders: readonly ProjectItemFolder[]): ItemFolderNode[] {
  return buildFolderTree(folders, compareFolders)
}

// In the order of the names alone, as lists of targets show it.
function buildFolderRowTree<F extends FolderRecord>(folders: readonly F[]): FolderNode<F>[] {
  return buildFolderTree(folders, (a, b) => compareNames(a.name, b.name))
}

// A folder whose parent is missing stands at the top. One in a circle of parents is never
// reached from there.
export function buildFolderTree<F extends FolderRecord>(
  folders: readonly F[],
  compare: (a: F, b: F) => number,
): FolderNode<F>[] {
  const ids = new Set(folders.map(folder => folder.id))
  const byParent = groupedBy(folders, ({ parent_id }) =>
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
  const byParent = groupedBy(folders, folder => folder.parent_id ?? null)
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
function buildFolderMoveTargetOptions(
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

export interface FolderMoveOption {
  // Null: the root.
  id: string | null
  label: string
}

export interface Crumb {
  id: string
  name: string
}

// From the project's root down to the folder.
export function buildItemFolderPath(
  folderId: string | null | undefined,
  folders: readonly ProjectItemFolder[],
): Crumb[] {
  const byId = new Map(folders.map(folder => [folder.id, folder]))
  const path: Crumb[] = []
  for (let id = folderId; id; ) {
    const folder = byId.get(id)
    if (!folder) break
    path.unshift({ id, name: folder.name })
    // Synced data may hold a circle of parents: no folder is passed twice.
    byId.delete(id)
    id = folder.parent_id
  }
  return path
}
