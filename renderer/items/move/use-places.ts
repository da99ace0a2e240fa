/*
 * Gathers projects, folders and the default space's name from three stores into one value, as a
 * hook for components and as a plain read for other code.
 */
import { useMemo } from 'react'
import type { Project, ProjectFolder, ProjectItemFolder } from '../../../shared/records'
import {
  localizedDefaultSpaceName,
  NO_FOLDERS,
  useProjectsStore,
  useTreeStore,
  workspaceFolders,
} from '../../projects'
import { useAppStore } from '../../shell'
import { translateCached, useT } from '../../ui'

// All that something can be moved into, in every space.
export interface Places {
  projects: readonly Project[]
  folders: readonly ProjectFolder[]
  itemFoldersByProject: Readonly<Record<string, readonly ProjectItemFolder[]>>
  defaultSpaceName: string
}

export function usePlaces(): Places {
  const t = useT()
  const projects = useProjectsStore(state => state.projects)
  // The shared constant matters: a literal `[]` would be a new value at each run of the selector,
  // and the store would take it for a change. The item folders below get their `{}` only inside
  // the memo for the same reason.
  const folders = useTreeStore(state => state.tree?.folders ?? NO_FOLDERS)
  const itemFoldersByProject = useTreeStore(state => state.tree?.itemFoldersByProject)
  const savedName = useAppStore(state => state.defaultSpaceName)
  const defaultSpaceName = localizedDefaultSpaceName(savedName, t)
  return useMemo(
    () => ({
      projects,
      folders,
      itemFoldersByProject: itemFoldersByProject ?? {},
      defaultSpaceName,
    }),
    [projects, folders, itemFoldersByProject, defaultSpaceName],
  )
}

// For what happens outside of the drawing.
export function currentPlaces(): Places {
  // Reads the stores once and subscribes to nothing; each call builds a new object.
  return {
    projects: useProjectsStore.getState().projects,
    folders: workspaceFolders(),
    itemFoldersByProject: useTreeStore.getState().tree?.itemFoldersByProject ?? {},
    defaultSpaceName: localizedDefaultSpaceName(
      useAppStore.getState().defaultSpaceName,
      translateCached,
    ),
  }
}
