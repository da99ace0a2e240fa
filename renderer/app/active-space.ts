import { useEffect, useRef, useSyncExternalStore } from 'react'
import { resolveKanbanForSpace, spaceIdOfProject } from '../../shared/projects/spaces'
import { itemById, useItemsStore } from '../items'
import {
  type ActiveSpace,
  selectSpace,
  spaceIdOfScope,
  useActiveSpace,
  useProjectsStore,
  useTreeStore,
} from '../projects'
import {
  isSessionRestorePending,
  subscribeSessionRestore,
  useAppStore,
  useScopeStore,
} from '../shell'
import {
  amendLocation,
  captureLocation,
  resolveSpaceTabAction,
  switchTabsToSpace,
  tabOf,
  useEditorStore,
} from '../workspace'

// Keeps what belongs to a space in step with the one that the window shows: its columns, its
// projects and its tabs.
export function useSpaceInStep(): void {
  const space = useActiveSpace()
  const savedId = useAppStore(state => state.activeSpaceId)

  // A space that is gone gives way to one that is there, also in the settings. Who never
  // chose one has nothing to be saved.
  // The folders come after the settings: before them every space but the first seems gone.
  const hasFolders = useTreeStore(state => state.tree !== null)
  const isSeeded = useAppStore(state => state.settingsSeeded) && hasFolders
  useEffect(() => {
    if (!isSeeded || savedId === space.id) return
    if (savedId === null) useAppStore.getState().setActiveSpaceId(space.id)
    else void selectSpace(space.id)
  }, [isSeeded, savedId, space.id])

  useSpaceColumns(space)
  const boundary = useSpaceBoundary(space, savedId)
  const scopeSpaceId = useSpaceOfScope(space, boundary !== null)
  useSpaceTabs(space, boundary, scopeSpaceId !== null && scopeSpaceId !== space.id)
}

// A project that becomes the current one brings its space, wherever it was chosen, and so does the
// current one when it moves. Whoever leaves a space leaves its projects in the same step.
function useSpaceOfScope({ id, workspaceFolders }: ActiveSpace, isReady: boolean): string | null {
  const scope = useScopeStore(state => state.scope)
  const projects = useProjectsStore(state => state.projects)
  const spaceId = spaceIdOfScope(scope, projects, workspaceFolders)
  // What is being opened there is to be in front.
  const isOpening = useEditorStore(state => state.editorOpening)
  useEffect(() => {
    if (!isReady || isOpening || spaceId === null || spaceId === id) return
    void followToSpace(spaceId).then(isShown => {
      // The board of one space can't show the project of another.
      if (!isShown) useAppStore.getState().leaveScope()
    })
  }, [isReady, isOpening, spaceId, id])
  return spaceId
}

// Chosen by what the window shows, and not by the user.
let followedId: string | null = null

async function followToSpace(spaceId: string): Promise<boolean> {
  followedId = spaceId
  const isShown = await selectSpace(spaceId)
  if (!isShown) followedId = null
  return isShown
}

function useSpaceColumns({ id, spaces, workspaceFolders }: ActiveSpace): void {
  const kanbanBySpace = useAppStore(state => state.kanbanBySpace)
  const isSaving = useAppStore(state => state.isSavingColumns)
  const spaceName = spaces.find(space => space.id === id)?.name ?? ''
  useEffect(() => {
    const { kanbanScope, setKanban, setKanbanScope } = useAppStore.getState()
    // A new column would be gone for a moment, and with it the field in which it is being named.
    if (isSaving && kanbanScope?.spaceId === id) return
    setKanban(resolveKanbanForSpace({ kanbanBySpace }, id, workspaceFolders))
    setKanbanScope({ spaceId: id, spaceName })
  }, [kanbanBySpace, id, isSaving, spaceName, workspaceFolders])
}

// Tells code outside the root which projects belong to the space. The set is replaced
// only when its members change: whoever reads it is not drawn again for nothing.
function useSpaceBoundary(
  { projects }: ActiveSpace,
  savedId: string | null,
): ReadonlySet<string> | null {
  const hasTree = useTreeStore(state => state.tree !== null)
  const isReady = useProjectsStore(state => state.bootstrapped) && hasTree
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
function useSpaceTabs(
  space: ActiveSpace,
  boundary: ReadonlySet<string> | null,
  // The window is about to show another space.
  isLeaving: boolean,
): void {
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
    if (!boundary || isLeaving) return
    if (isRestoring) {
      // Whoever goes on to another one meanwhile stays there.
      last.current.spaceId ??= space.id
      return
    }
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
        switchTabs(space.id, boundary)
        if (followedId === space.id) amendLocation()
        else captureLocation()
        followedId = null
        break
      case 'deactivate-foreign':
        // In front it stays: the next words would go into a page that nobody chose.
        if (useEditorStore.getState().editorMinimized) switchTabs(space.id, boundary)
        break
      case 'auto-switch':
        void followToSpace(action.targetSpaceId)
        break
      case 'none':
        break
      default:
        action satisfies never
    }
  }, [boundary, isRestoring, isLeaving, space.id, activeTabId, projectId, tabSpaceId])
}

function switchTabs(spaceId: string, projectIds: ReadonlySet<string>): void {
  switchTabsToSpace(spaceId, projectIds)
  // An item left open at the side would decide where the next page is made, and that page
  // would never show.
  const { closeItem, selectedItemId } = useAppStore.getState()
  const selected = itemById(useItemsStore.getState().items, selectedItemId)
  if (selected && !projectIds.has(selected.project_id)) closeItem()
}
