import type { Project, ProjectFolder } from '../../../shared/records'
import { collator } from '../../../shared/text/collator'
import { buildFolderTree, compareFolders, type FolderNode, folderChain } from '../../projects'

// Folders of projects. Today each is a space of its own and none nests; only older stores
// still hold some below others, and those the tree draws.

export type WorkspaceFolderNode = FolderNode<ProjectFolder>

const russianNames = collator('ru')

// With a stand-in for every folder that a project names but the list lacks.
export function mergeWorkspaceFolders(
  folders: readonly ProjectFolder[],
  projects: readonly Pick<Project, 'folder_id'>[],
): ProjectFolder[] {
  const byId = new Map(folders.map(folder => [folder.id, folder]))
  let sort_order = folders.length
  for (const { folder_id: id } of projects) {
    if (id && !byId.has(id)) byId.set(id, { id, name: id, sort_order: sort_order++ })
  }
  return [...byId.values()].sort(
    (a, b) => a.sort_order - b.sort_order || russianNames.compare(a.name, b.name),
  )
}

// For the folders below a space's own one, which isn't among them: its children come first.
export function buildWorkspaceFolderTree(folders: readonly ProjectFolder[]): WorkspaceFolderNode[] {
  return buildFolderTree(folders, compareFolders)
}

// The own folder of a space is never drawn: folding everything must not hide what it holds.
export function isWorkspaceFolderVisible(
  folderId: string,
  folders: readonly ProjectFolder[],
  collapsedFolders: ReadonlySet<string>,
): boolean {
  const byId = new Map(folders.map(folder => [folder.id, folder]))
  const isSpace = (id: string) => !byId.has(byId.get(id)?.parent_id ?? '')
  return folderChain(folderId, folders)
    .slice(1)
    .every(id => !collapsedFolders.has(id) || isSpace(id))
}

export function sumWorkspaceFolderSubtree(
  node: WorkspaceFolderNode,
  ownValue: (folderId: string) => number,
): number {
  return node.children.reduce(
    (sum, child) => sum + sumWorkspaceFolderSubtree(child, ownValue),
    ownValue(node.id),
  )
}

// The folder, then all above it: what must be unfolded for it to show.
export function workspaceFolderRevealChain(
  folderId: string,
  folders: readonly ProjectFolder[],
): string[] {
  return folderChain(folderId, folders)
}

export function shouldShowWorkspaceFolderProjectsEmptyLabel(
  projectCount: number,
  childFolderCount: number,
): boolean {
  return projectCount === 0 && childFolderCount === 0
}
