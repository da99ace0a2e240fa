import {
  DEFAULT_SPACE_ID,
  listWorkspaceSpaces,
  spaceIdOfProject,
} from '../../../shared/projects/spaces'
import type { Project, ProjectFolder, ProjectItemFolder } from '../../../shared/records'
import { compareFolders } from '../../projects'

// Every place that a page or a project can move to, as a path that can be searched.

export interface MoveTargetOption {
  key: string
  // "Space / Project / Folder".
  label: string
  // Of a place for an item.
  projectId?: string
  // Null: the project's root, or the default space.
  folderId: string | null
  // The item is there now.
  disabled: boolean
}

export interface ItemMoveTargetParams {
  projects: readonly Project[]
  folders: readonly ProjectFolder[]
  itemFoldersByProject: Readonly<Record<string, readonly ProjectItemFolder[]>>
  currentProjectId: string
  currentFolderId?: string | null
  // As it is shown, in the user's language.
  defaultSpaceName: string
}

const bySortOrder = compareFolders

export function buildItemMoveTargetOptions(params: ItemMoveTargetParams): MoveTargetOption[] {
  const { folders, itemFoldersByProject, currentProjectId, defaultSpaceName } = params
  const currentFolderId = params.currentFolderId ?? null
  const projects = params.projects.filter(({ status }) => status === 'active')
  const spaces = listWorkspaceSpaces(folders, projects, defaultSpaceName)
  const spaceNames = new Map(spaces.length > 1 ? spaces.map(({ id, name }) => [id, name]) : [])
  const isCurrent = ({ id }: Project) => id === currentProjectId

  const ordered = [...projects.filter(isCurrent), ...projects.filter(each => !isCurrent(each))]
  return ordered.flatMap(project => {
    const itemFolders = itemFoldersByProject[project.id] ?? []
    const folderNames = pathNamesIn(itemFolders)
    const spaceName = spaceNames.get(spaceIdOfProject(project, folders))
    const optionFor = (folderId: string | null): MoveTargetOption => ({
      key: itemTargetKey(project.id, folderId),
      label: [
        ...(spaceName === undefined ? [] : [spaceName]),
        project.name,
        ...folderNames(folderId),
      ].join(SEPARATOR),
      projectId: project.id,
      folderId,
      disabled: isCurrent(project) && folderId === currentFolderId,
    })
    return [optionFor(null), ...itemFolders.map(({ id }) => optionFor(id))]
  })
}

// Of a folder that goes to another project. It stays in its space, which needs no name then.
export function buildItemFolderMoveTargetOptions(
  params: Omit<ItemMoveTargetParams, 'currentFolderId'>,
): MoveTargetOption[] {
  const { folders, currentProjectId } = params
  const own = params.projects.find(({ id }) => id === currentProjectId)
  const spaceId = own && spaceIdOfProject(own, folders)
  const projects = params.projects.filter(
    project => project !== own && spaceIdOfProject(project, folders) === spaceId,
  )
  return buildItemMoveTargetOptions({ ...params, projects, folders: [] })
}

export function itemTargetKey(projectId: string, folderId: string | null): string {
  return `${projectId}:${folderId ?? ''}`
}

export function buildProjectMoveTargetOptions(params: {
  folders: readonly ProjectFolder[]
  currentFolderId?: string | null
  defaultSpaceName: string
}): MoveTargetOption[] {
  const { folders, defaultSpaceName } = params
  const currentFolderId = params.currentFolderId ?? null
  const optionsFrom = (folder: { id: string }, label: string): MoveTargetOption[] => [
    { key: folder.id, label, folderId: folder.id, disabled: folder.id === currentFolderId },
    ...folders
      .filter(({ parent_id }) => parent_id === folder.id)
      .sort(bySortOrder)
      .flatMap(child => optionsFrom(child, label + SEPARATOR + child.name)),
  ]
  // As if a project lay in the default space: it is always offered.
  return listWorkspaceSpaces(folders, [{ folder_id: null }], defaultSpaceName).flatMap(space =>
    space.id === DEFAULT_SPACE_ID
      ? { key: space.id, label: space.name, folderId: null, disabled: currentFolderId === null }
      : optionsFrom(space, space.name),
  )
}

// From the board, an item can go back to the very folder that it has in the tree.
export function buildCalendarTreeMoveTargets(
  params: ItemMoveTargetParams & { onBoard: boolean },
): MoveTargetOption[] {
  const options = buildItemMoveTargetOptions(params)
  return params.onBoard ? options.map(option => ({ ...option, disabled: false })) : options
}

export function buildMoveTargetLabelMap(
  params: Omit<ItemMoveTargetParams, 'currentProjectId' | 'currentFolderId'>,
): Map<string, string> {
  const options = buildItemMoveTargetOptions({ ...params, currentProjectId: '' })
  return new Map(options.map(({ key, label }) => [key, label]))
}

export function hasEnabledMoveTargets(options: readonly MoveTargetOption[]): boolean {
  return options.some(({ disabled }) => !disabled)
}

export function resolveItemMovePayload(
  itemId: string,
  currentProjectId: string,
  { projectId = currentProjectId, folderId }: Pick<MoveTargetOption, 'projectId' | 'folderId'>,
): { itemId: string; folderId: string | null; projectId?: string } {
  return { itemId, folderId, ...(projectId !== currentProjectId && { projectId }) }
}

const SEPARATOR = ' / '

// From the project's root down to the folder. For many questions about the same folders.
function pathNamesIn(folders: readonly ProjectItemFolder[]): (id: string | null) => string[] {
  const byId = new Map(folders.map(folder => [folder.id, folder]))
  return id => {
    // Synced data may hold a circle of parents: no folder is passed twice.
    const passed = new Set<ProjectItemFolder>()
    let folder = byId.get(id ?? '')
    while (folder && !passed.has(folder)) {
      passed.add(folder)
      folder = byId.get(folder.parent_id ?? '')
    }
    return [...passed].reverse().map(({ name }) => name)
  }
}
