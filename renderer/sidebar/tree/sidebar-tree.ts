import { useMemo } from 'react'
import type { TodayData } from '../../../shared/items/lists'
import { filterFoldersBySpace, filterProjectsBySpace } from '../../../shared/projects/spaces'
import type { Project, ProjectFolder, ProjectItemFolder } from '../../../shared/records'
import {
  activeProjects,
  projectEntries,
  type SidebarEntry,
  useActiveSpace,
  useProjectsStore,
  useTreeStore,
} from '../../projects'
import { groupProjectsByFolder } from './tree-model'
import {
  buildWorkspaceFolderTree,
  mergeWorkspaceFolders,
  type WorkspaceFolderNode,
} from './workspace-folders'

// The lists that the sidebar draws, made from what was read.
export interface SidebarTree {
  // Folders of projects, of every space.
  folders: readonly ProjectFolder[]
  // Of every space.
  activeProjects: readonly Project[]
  archivedProjects: readonly Project[]
  // Of the active space, by the folder that lists them. Null: those in none.
  grouped: ReadonlyMap<string | null, readonly Project[]>
  folderTree: readonly WorkspaceFolderNode[]
  itemFoldersByProject: Readonly<Record<string, readonly ProjectItemFolder[]>>
  boardCountsByProject: Readonly<Record<string, number>>
  // On the boards of the active space together.
  boardTotal: number
  // Pages and diagrams in their order. The same list as long as nothing in it changed.
  projectAllEntries(projectId: string): readonly SidebarEntry[]
}

export function useSidebarTree(): SidebarTree {
  const tree = useTreeStore(state => state.tree)
  const space = useActiveSpace()
  const projects = useProjectsStore(state => state.projects)
  return useMemo(() => buildSidebarTree(tree, projects, space.id), [tree, projects, space.id])
}

export function buildSidebarTree(
  tree: TodayData | null,
  projects: readonly Project[],
  spaceId: string,
): SidebarTree {
  const loadedFolders = tree?.folders ?? []
  const active = activeProjectsOf(projects, tree)
  // By the loaded folders: a project whose folder is missing belongs to the default space.
  const spaceProjects = filterProjectsBySpace(active, loadedFolders, spaceId)
  const spaceFolders = filterFoldersBySpace(loadedFolders, spaceId)
  const boardCountsByProject = tree?.boardCountsByProject ?? {}
  return {
    folders: mergeWorkspaceFolders(loadedFolders, projects),
    activeProjects: active,
    archivedProjects: tree?.archived ?? [],
    grouped: groupProjectsByFolder(spaceProjects, spaceFolders),
    folderTree: buildWorkspaceFolderTree(spaceFolders),
    itemFoldersByProject: tree?.itemFoldersByProject ?? {},
    boardCountsByProject,
    boardTotal: spaceProjects.reduce((sum, { id }) => sum + (boardCountsByProject[id] ?? 0), 0),
    projectAllEntries: projectId => projectEntries(tree, projectId),
  }
}

export function activeProjectsOf(
  projects: readonly Project[],
  tree: TodayData | null,
): readonly Project[] {
  const active = activeProjects(projects)
  return active.length > 0 ? active : (tree?.projects ?? [])
}
