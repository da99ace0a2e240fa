/*
 * Builds the address of each open tab as a map from item id to text. It joins the tabs' project
 * ids with the folder ids from the items store, then looks up the names of space, project and
 * folders. The reading from the stores is kept apart from the building, so that the map is made
 * anew only when a place or a name source changes.
 */
import { useMemo } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { listWorkspaceSpaces, spaceIdOfProject } from '../../../../shared/projects/spaces'
import { itemById, useItemsStore } from '../../../items'
import { buildItemFolderPath, localizedDefaultSpaceName, useProjectsStore } from '../../../projects'
import { useAppStore } from '../../../shell'
import { useT } from '../../../ui'
import type { WorkspaceTabBarProps } from './tab-bar-props'

type AddressInput = Pick<WorkspaceTabBarProps, 'tabs' | 'folders' | 'itemFoldersByProject'>

// Where the items of the tabs lie, as "Space / Project / Folder".
export function useTabAddresses({
  tabs,
  folders,
  itemFoldersByProject,
}: AddressInput): ReadonlyMap<string, string> {
  const t = useT()
  const projects = useProjectsStore(state => state.projects)
  const savedName = useAppStore(state => state.defaultSpaceName)
  const defaultName = localizedDefaultSpaceName(savedName, t)
  // Stays the same while the user types, though the tabs change.
  const places = useItemsStore(
    useShallow(({ items }) =>
      tabs.flatMap(({ itemId, projectId }) => [
        itemId,
        projectId,
        itemById(items, itemId)?.sidebar_folder_id,
      ]),
    ),
  )
  return useMemo(() => {
    const addresses = new Map<string, string>()
    // Until both folder sources are given the map stays empty, and a lookup yields undefined.
    if (!folders || !itemFoldersByProject) return addresses
    const spaces = listWorkspaceSpaces(folders, projects, defaultName)
    // The list is flat, three entries to a tab, because useShallow compares entry by entry: nested
    // arrays made anew would differ at each store change.
    for (let at = 0; at < places.length; at += 3) {
      const [itemId, projectId, folderId] = places.slice(at, at + 3)
      const project = projects.find(({ id }) => id === projectId)
      if (!itemId || !project) continue
      const names = [project.name]
      // A project that is not active gets its name alone, without space or folders.
      if (project.status === 'active') {
        const spaceId = spaceIdOfProject(project, folders)
        // With a single space its name tells nothing apart: "Work / Site / Drafts" is then "Site /
        // Drafts".
        const space = spaces.length > 1 && spaces.find(({ id }) => id === spaceId)
        if (space) names.unshift(space.name)
        const path = buildItemFolderPath(folderId, itemFoldersByProject[project.id] ?? [])
        names.push(...path.map(({ name }) => name))
      }
      addresses.set(itemId, names.join(' / '))
    }
    return addresses
  }, [places, folders, itemFoldersByProject, projects, defaultName])
}
