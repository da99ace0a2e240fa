import { useEffect, useMemo, useRef, useSyncExternalStore } from 'react'
import {
  filterFoldersBySpace,
  filterProjectsBySpace,
  listWorkspaceSpaces,
  normalizeActiveSpaceId,
  resolveKanbanForSpace,
  spaceIdOfProject,
  type WorkspaceSpace,
} from '../../shared/projects/spaces'
import type { Item, Project, ProjectFolder } from '../../shared/records'
import { applySpaceSelection } from '../data'
import {
  isSessionRestorePending,
  itemById,
  localizedDefaultSpaceName,
  subscribeSessionRestore,
  useAppStore,
  useItemsStore,
  useProjectsStore,
} from '../stores'
import { invoke, useT } from '../ui'
import { resolveSpaceTabAction, switchTabsToSpace, tabOf, useEditorStore } from '../workspace'
import { useShellStore } from './shell-store'

// The window shows one space at a time. Here it is decided which one, and what belongs
// to it.

export interface ActiveSpace {
  id: string
  spaces: readonly WorkspaceSpace[]
  // The projects of the space, archived ones as well.
  projects: readonly Project[]
  activeProjects: readonly Project[]
  // Its folders but its own one.
  folders: readonly ProjectFolder[]
  // The folders of all spaces.
  workspaceFolders: readonly ProjectFolder[]
}

export function activeSpaceOf(input: {
  folders: readonly ProjectFolder[]
  projects: readonly Project[]
  savedId: string | null
  defaultName: string
}): ActiveSpace {
  const { folders, projects } = input
  const spaces = listWorkspaceSpaces(folders, projects, input.defaultName)
  const id = normalizeActiveSpaceId(input.savedId, spaces)
  const spaceProjects = filterProjectsBySpace(projects, folders, id)
  return {
    id,
    spaces,
    projects: spaceProjects,
    activeProjects: spaceProjects.filter(project => project.status === 'active'),
    folders: filterFoldersBySpace(folders, id),
    workspaceFolders: folders,
  }
}

export async function selectSpace(spaceId: string): Promise<void> {
  await applySpaceSelection(spaceId, {
    invoke,
    projects: useProjectsStore.getState().projects,
    folders: useShellStore.getState().today?.folders ?? NO_FOLDERS,
  })
}

// The loaded items of the space, for the screens that show them.
export function useSpaceItems(space: ActiveSpace): readonly Item[] {
  const items = useItemsStore(state => state.items)
  return useMemo(() => {
    const ids = new Set(space.projects.map(project => project.id))
    return items.filter(item => ids.has(item.project_id))
  }, [items, space.projects])
}

export function useActiveSpace(): ActiveSpace {
  const t = useT()
  const folders = useShellStore(state => state.today?.folders ?? NO_FOLDERS)
  const projects = useProjectsStore(state => state.projects)
  const savedId = useAppStore(state => state.activeSpaceId)
  const savedName = useAppStore(state => state.defaultSpaceName)
  const defaultName = localizedDefaultSpaceName(savedName, t)
  const space = useMemo(
    () => activeSpaceOf({ folders, projects, savedId, defaultName }),
    [folders, projects, savedId, defaultName],
  )

  // A space that is gone gives way to one that is there, also in the settings. Who never
  // chose one has nothing to be saved.
  // The folders come after the settings: before them every space but the first seems gone.
  const isSeeded = useShellStore(state => state.spaceSeeded && state.today !== null)
  useEffect(() => {
    if (!isSeeded || savedId === space.id) return
    if (savedId === null) useAppStore.getState().setActiveSpaceId(space.id)
    else void selectSpace(space.id)
  }, [isSeeded, savedId, space.id])

  useSpaceColumns(space)
  const boundary = useSpaceBoundary(space, savedId)
  useSpaceTabs(space, boundary)
  return space
}

const NO_FOLDERS: readonly ProjectFolder[] = []

function useSpaceColumns({ id, spaces, workspaceFolders }: ActiveSpace): void {
  const kanbanBySpace = useAppStore(state => state.kanbanBySpace)
  const spaceName = spaces.find(space => space.id === id)?.name ?? ''
  useEffect(() => {
    const { setKanban, setKanbanScope } = useAppStore.getState()
    setKanban(resolveKanbanForSpace({ kanbanBySpace }, id, workspaceFolders))
    setKanbanScope({ spaceId: id, spaceName })
  }, [kanbanBySpace, id, spaceName, workspaceFolders])
}

// Tells code outside the root which projects belong to the space. The set is replaced
// only when its members change: whoever reads it is not drawn again for nothing.
function useSpaceBoundary(
  { projects }: ActiveSpace,
  savedId: string | null,
): ReadonlySet<string> | null {
  const isReady = useShellStore(state => state.today !== null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another saved space empties it
  useEffect(() => {
    const before = useAppStore.getState().activeSpaceProjectIds
    const next = isReady ? new Set(projects.map(project => project.id)) : null
    if (!hasSameMembers(before, next)) useAppStore.setState({ activeSpaceProjectIds: next })
  }, [isReady, projects, savedId])
  return useAppStore(state => state.activeSpaceProjectIds)
}

function hasSameMembers(a: ReadonlySet<string> | null, b: ReadonlySet<string> | null): boolean {
  if (!a || !b) return a === b
  return a.size === b.size && [...a].every(id => b.has(id))
}

// Each space has its own tabs. Another space brings its tab to the front, and a tab of
// another space brings that space.
function useSpaceTabs(space: ActiveSpace, boundary: ReadonlySet<string> | null): void {
  const activeTabId = useEditorStore(state => state.activeTabId)
  const projectId = useEditorStore(state => tabOf(state, state.activeTabId)?.projectId ?? null)
  const projects = useProjectsStore(state => state.projects)
  const project = projects.find(each => each.id === projectId)
  const tabSpaceId = project ? spaceIdOfProject(project, space.workspaceFolders) : null
  const last = useRef<{ spaceId: string | null; tabId: string | null }>({
    spaceId: null,
    tabId: null,
  })
  // The tabs of the last session come back one by one, those of other spaces as well. Only
  // where that ends counts.
  const isRestoring = useSyncExternalStore(subscribeSessionRestore, isSessionRestorePending)

  useEffect(() => {
    if (!boundary || isRestoring) return
    if (activeTabId && tabSpaceId) {
      useEditorStore.getState().recordSpaceActiveTab(tabSpaceId, activeTabId)
    }
    const action = resolveSpaceTabAction({
      prevSpaceId: last.current.spaceId,
      nextSpaceId: space.id,
      activeTabSpaceId: tabSpaceId,
      activeTabJustActivated: activeTabId !== last.current.tabId,
    })
    last.current.spaceId = space.id
    // A tab that is still loading has no project yet: it is judged when it has one.
    if (!activeTabId || projectId) last.current.tabId = activeTabId
    switch (action.kind) {
      case 'switch-space':
      case 'deactivate-foreign':
        switchTabs(space.id, boundary)
        break
      case 'auto-switch':
        void selectSpace(action.targetSpaceId)
        break
      case 'none':
        break
      default:
        action satisfies never
    }
  }, [boundary, isRestoring, space.id, activeTabId, projectId, tabSpaceId])
}

function switchTabs(spaceId: string, projectIds: ReadonlySet<string>): void {
  switchTabsToSpace(spaceId, projectIds)
  // An item left open at the side would decide where the next page is made, and that page
  // would never show.
  const { closeItem, selectedItemId } = useAppStore.getState()
  const selected = itemById(useItemsStore.getState().items, selectedItemId)
  if (selected && !projectIds.has(selected.project_id)) closeItem()
}
