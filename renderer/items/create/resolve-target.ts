/*
 * Decides which project and folder a new item goes to, in two stages. The ids on screen are first
 * turned into hints, and from these and the scope comes either a ready target or the reason why
 * there is none. In the latter case a caller can go on to the default, which picks among the
 * active projects of the space. Every answer is a tagged target, so the caller does the asking or
 * the creating.
 */
import type { Scope } from '../../../shared/projects/scope'
import type { Project } from '../../../shared/records'
import { activeProjects, pickDefaultProject } from '../../projects'
import type { ItemList } from '../store/item-list'
import {
  type CreateTarget,
  needsProjectPicker,
  projectIdFromItemHint,
  readyTarget,
  resolveFromProjectScope,
  type SidebarFolderHint,
} from './create-target'

// Where a new item goes: to the project that the user looks at, else to the one used last.

export interface ResolveTargetInput {
  scope: Scope
  projects: readonly Project[]
  // The project of the item in front.
  itemHint: { projectId: string } | null
  sidebarFolderHint: SidebarFolderHint | null
}

export function buildResolveTargetInput(params: {
  scope: Scope
  projects: readonly Project[]
  items: ItemList
  activeTabId: string | null
  selectedItemId: string | null
  selectedItemFolderByProject: Readonly<Record<string, string | null>>
}): ResolveTargetInput {
  const { scope, projects, items, activeTabId, selectedItemId } = params
  // An open tab wins even when its item isn't in the list: the hint is then null, and the selected
  // item isn't tried.
  const hintProjectId = projectIdFromItemHint(items, activeTabId ?? selectedItemId)
  // Folders are looked up for the hinted project before that of the scope. When the two differ,
  // readyTarget drops the folder, as it belongs to another project's tree.
  const projectId = hintProjectId ?? (scope.kind === 'project' ? scope.projectId : null)
  const folders = params.selectedItemFolderByProject
  return {
    scope,
    projects,
    itemHint: hintProjectId ? { projectId: hintProjectId } : null,
    sidebarFolderHint:
      projectId && Object.hasOwn(folders, projectId)
        ? { projectId, folderId: folders[projectId] ?? null }
        : null,
  }
}

export function resolveCreateTarget(input: ResolveTargetInput): CreateTarget {
  const { scope, itemHint, sidebarFolderHint } = input
  const active = activeProjects(input.projects)
  // Stands before the check for active projects, so that a page open in an archived project still
  // gets its neighbour there.
  if (scope.kind !== 'project' && itemHint) {
    return readyTarget(itemHint.projectId, sidebarFolderHint)
  }
  if (active.length === 0) return { kind: 'no-projects' }
  return scope.kind === 'project'
    ? resolveFromProjectScope(scope, active, sidebarFolderHint)
    : needsProjectPicker()
}

// When nothing in front names a project.
export function resolveDefaultCreateTarget(input: {
  // Null: any project.
  allowedProjectIds: readonly string[] | null
  projects: readonly Project[]
  // Null: not known yet.
  spaceProjectIds: ReadonlySet<string> | null
  lastUsedProjectId: string | null
  lastProjectByFolder: Readonly<Record<string, string>>
  // Null: the default space, which remembers no project of its own.
  spaceKey: string | null
}): CreateTarget {
  const { allowedProjectIds, spaceProjectIds } = input
  // Unknown differs from empty: an empty set goes on and ends in a new project.
  if (!spaceProjectIds) return { kind: 'ask' }
  const allowed = activeProjects(input.projects)
    .map(project => project.id)
    .filter(id => spaceProjectIds.has(id) && (allowedProjectIds?.includes(id) ?? true))
  const projectId = pickDefaultProject(
    allowed,
    input.lastUsedProjectId,
    input.lastProjectByFolder,
    input.spaceKey,
  )
  // No folder hint is passed, so a default target is at the project's root.
  return projectId ? readyTarget(projectId) : { kind: 'create-project' }
}
