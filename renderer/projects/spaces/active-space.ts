import {
  filterFoldersBySpace,
  filterProjectsBySpace,
  listWorkspaceSpaces,
  normalizeActiveSpaceId,
  type WorkspaceSpace,
} from '../../../shared/projects/spaces'
import type { Project, ProjectFolder } from '../../../shared/records'
import { useAppStore, workspacePorts } from '../../shell'
import { invoke, useT } from '../../ui'
import { activeProjects, useProjectsStore } from '../projects-store'
import { NO_FOLDERS, useTreeStore, workspaceFolders } from '../tree/tree-store'
import { localizedDefaultSpaceName } from './default-space'
import { applySpaceSelection } from './space-selection'

// The window shows one space at a time.
export interface ActiveSpace {
  id: string
  spaces: readonly WorkspaceSpace[]
  // The projects of the space, archived ones as well.
  projects: readonly Project[]
  activeProjects: readonly Project[]
  // The folders in the space, without its own one.
  folders: readonly ProjectFolder[]
  // The folders of all spaces.
  workspaceFolders: readonly ProjectFolder[]
}

// The same object for everyone, as long as nothing in it changed.
export function useActiveSpace(): ActiveSpace {
  const t = useT()
  const folders = useTreeStore(state => state.tree?.folders ?? NO_FOLDERS)
  const projects = useProjectsStore(state => state.projects)
  const savedId = useAppStore(state => state.activeSpaceId)
  const savedName = useAppStore(state => state.defaultSpaceName)
  const defaultName = localizedDefaultSpaceName(savedName, t)
  const isSame =
    last?.folders === folders &&
    last.projects === projects &&
    last.savedId === savedId &&
    last.defaultName === defaultName
  if (!isSame) {
    const input = { folders, projects, savedId, defaultName }
    last = { ...input, space: activeSpaceOf(input) }
  }
  return last!.space
}

interface SpaceInput {
  folders: readonly ProjectFolder[]
  projects: readonly Project[]
  savedId: string | null
  defaultName: string
}

let last: (SpaceInput & { space: ActiveSpace }) | null = null

function activeSpaceOf({ folders, projects, savedId, defaultName }: SpaceInput): ActiveSpace {
  const spaces = listWorkspaceSpaces(folders, projects, defaultName)
  const id = normalizeActiveSpaceId(savedId, spaces)
  const spaceProjects = filterProjectsBySpace(projects, folders, id)
  return {
    id,
    spaces,
    projects: spaceProjects,
    activeProjects: activeProjects(spaceProjects),
    folders: filterFoldersBySpace(folders, id),
    workspaceFolders: folders,
  }
}

// One that was left may have been deleted since.
export function isSpace(id: string): boolean {
  const spaces = listWorkspaceSpaces(workspaceFolders(), useProjectsStore.getState().projects)
  return spaces.some(space => space.id === id)
}

// The folders on the page may not know a space that has just been made: then they are given.
// False: the window stays in the space that it shows.
export function selectSpace(spaceId: string, folders = workspaceFolders()): Promise<boolean> {
  const { projects } = useProjectsStore.getState()
  return applySpaceSelection(spaceId, { invoke, projects, folders })
}

// Whoever has chosen or named a space in a menu types on there, also before it is shown.
export async function typeOnInSpace(change: Promise<unknown>): Promise<void> {
  const writeHeldKeys = workspacePorts.holdKeysOfMenu()
  try {
    await change
  } finally {
    await writeHeldKeys()
  }
}
