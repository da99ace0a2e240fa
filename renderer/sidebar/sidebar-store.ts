import type { MouseEvent } from 'react'
import { flushSync } from 'react-dom'
import { create } from 'zustand'
import type { ProjectFolder, ProjectItemFolder } from '../../shared/records'
import type { SidebarDragKind } from '../dnd'
import { useProjectsStore, useTreeStore } from '../projects'
import { loadSidebarUiState, onPlacesRead, type SidebarUiState, saveSidebarUiState } from '../shell'
import { itemFolderUiKey } from './sidebar-ids'
import type {
  SidebarContextMenuState,
  SidebarContextTarget,
  SidebarFolderMoveDialogRequest,
  SidebarMoveDialogRequest,
  SidebarRenameTarget,
} from './sidebar-types'
import {
  applySidebarUiWrite,
  clearCollapseSnapshot,
  collapseAllSidebar,
  mergeExpandedProjectsPin,
  nextCollapsedFoldersRevealing,
  peekCollapseSnapshot,
  restoreCollapseSnapshot,
  type SidebarUiWriteOptions,
  takeCollapseSnapshot,
  toggleItemFolderBranch,
  withAdded,
  withToggled,
} from './tree/expansion'
import { activeProjectsOf } from './tree/sidebar-tree'
import { itemFolderRevealKeys } from './tree/tree-model'
import { mergeWorkspaceFolders, workspaceFolderRevealChain } from './tree/workspace-folders'

interface SidebarLocalState {
  // The open row that names a new folder. Parent null: at the project's root.
  creatingItemFolder: { projectId: string; parentId: string | null } | null
  renameTarget: SidebarRenameTarget | null
  contextMenu: SidebarContextMenuState | null
  folderMoveDialog: SidebarFolderMoveDialogRequest | null
  moveDialog: SidebarMoveDialogRequest | null

  // What is being dragged anywhere in the window: lists open up for what they can take.
  dragSource: { kind: string; id: string } | null
  // Projects that no write of the user folds: those open when the drag of a folder began.
  pinnedProjects: ReadonlySet<string> | null
  // A click that ends a drag, or the second one of a double click, folds nothing.
  projectTogglesFrom: number
}

const AT_REST: SidebarLocalState = {
  creatingItemFolder: null,
  renameTarget: null,
  contextMenu: null,
  folderMoveDialog: null,
  moveDialog: null,
  dragSource: null,
  pinnedProjects: null,
  projectTogglesFrom: 0,
}

// The state of the open sidebar. Rows read it here, each the little that concerns it, so
// that folding one project draws that project alone.
export const useSidebarStore = create<SidebarLocalState & { ui: SidebarUiState }>(() => ({
  ...AT_REST,
  ui: loadSidebarUiState(),
}))

onPlacesRead(() => useSidebarStore.setState({ ui: loadSidebarUiState() }))

// Each opened sidebar begins at rest, with the tree as it was left.
export function resetSidebar(): void {
  useSidebarStore.setState({ ...AT_REST, ui: loadSidebarUiState() })
}

export function useIsDragging(...kinds: readonly SidebarDragKind[]): boolean {
  return useSidebarStore(({ dragSource }) => kinds.some(kind => kind === dragSource?.kind))
}

// Folding and unfolding

type UiPatch = Partial<SidebarUiState> | ((previous: SidebarUiState) => Partial<SidebarUiState>)

function applyUiState(patch: UiPatch, options: SidebarUiWriteOptions = {}): void {
  const { ui: previous, pinnedProjects } = useSidebarStore.getState()
  const delta = { ...(typeof patch === 'function' ? patch(previous) : patch) }
  if (pinnedProjects && !options.system && delta.expandedProjects) {
    delta.expandedProjects = mergeExpandedProjectsPin(pinnedProjects, delta.expandedProjects)
  }
  const ui = applySidebarUiWrite(previous, delta, options)
  saveSidebarUiState(ui)
  useSidebarStore.setState({ ui })
}

export function persistUi(patch: UiPatch): void {
  applyUiState(patch)
}

export function collapseAll(): void {
  applyUiState(
    previous => {
      takeCollapseSnapshot(previous)
      return collapseAllSidebar(sidebarFolders())
    },
    { system: true },
  )
}

export function restoreCollapsed(): void {
  const snapshot = peekCollapseSnapshot()
  if (!snapshot) return
  const { tree } = useTreeStore.getState()
  const itemFolders = Object.values(tree?.itemFoldersByProject ?? {}).flat()
  const live = {
    folderIds: idsOf(sidebarFolders()),
    projectIds: idsOf(activeProjectsOf(useProjectsStore.getState().projects, tree)),
    itemFolderKeys: new Set(
      itemFolders.map(({ project_id, id }) => itemFolderUiKey(project_id, id)),
    ),
  }
  applyUiState(restoreCollapseSnapshot(snapshot, live), { system: true })
  clearCollapseSnapshot()
}

export function toggleFolder(folderId: string): void {
  persistUi(({ collapsedFolders }) => ({
    collapsedFolders: withToggled(collapsedFolders, folderId),
  }))
}

const TOGGLE_PAUSE_MS = 400

export function toggleProject(projectId: string): void {
  const { dragSource, projectTogglesFrom, ui } = useSidebarStore.getState()
  if (performance.now() < projectTogglesFrom) return
  if (dragSource?.kind === 'item-folder' && ui.expandedProjects.includes(projectId)) return
  persistUi({ expandedProjects: withToggled(ui.expandedProjects, projectId) })
  pauseProjectToggles()
}

export function setProjectExpanded(projectId: string, isExpanded: boolean): void {
  persistUi(({ expandedProjects }) => ({
    expandedProjects: isExpanded
      ? withAdded(expandedProjects, [projectId])
      : expandedProjects.filter(id => id !== projectId),
  }))
}

export function pauseProjectToggles(): void {
  useSidebarStore.setState({ projectTogglesFrom: performance.now() + TOGGLE_PAUSE_MS })
}

export function toggleProjectItemFolder(projectId: string, folderId: string, deep = false): void {
  persistUi(({ expandedProjectItemFolders: keys }) => ({
    expandedProjectItemFolders: toggleItemFolderBranch(
      keys,
      projectId,
      folderId,
      itemFoldersOf(projectId),
      deep,
    ),
  }))
}

// Opens the folder and all above it. The space that they lie in as well.
export function revealWorkspacePath(folderId: string): void {
  const chain = workspaceFolderRevealChain(folderId, sidebarFolders())
  persistUi(({ collapsedFolders }) => ({
    collapsedFolders: nextCollapsedFoldersRevealing(collapsedFolders, chain),
  }))
}

export function revealItemFolderPath(projectId: string, folderId: string | null): void {
  const keys = folderId ? itemFolderRevealKeys(projectId, folderId, itemFoldersOf(projectId)) : []
  persistUi(ui => ({
    expandedProjects: withAdded(ui.expandedProjects, [projectId]),
    expandedProjectItemFolders: withAdded(ui.expandedProjectItemFolders, keys),
  }))
}

// New items of the project go into the chosen folder. This says nothing about the view.
export function selectItemFolder(projectId: string, folderId: string | null): void {
  const { ui } = useSidebarStore.getState()
  const selectedItemFolderByProject = { ...ui.selectedItemFolderByProject, [projectId]: folderId }
  const next = { ...ui, selectedItemFolderByProject }
  saveSidebarUiState(next)
  useSidebarStore.setState({ ui: next })
}

// Naming

export function startCreateItemFolder(projectId: string, parentId: string | null = null): void {
  persistUi(ui => ({
    expandedProjects: withAdded(ui.expandedProjects, [projectId]),
    expandedProjectItemFolders: withAdded(
      ui.expandedProjectItemFolders,
      parentId ? [itemFolderUiKey(projectId, parentId)] : [],
    ),
  }))
  // As below.
  if (useSidebarStore.getState().creatingItemFolder) flushSync(endCreateItemFolder)
  useSidebarStore.setState({ creatingItemFolder: { projectId, parentId } })
}

export function endCreateItemFolder(): void {
  useSidebarStore.setState({ creatingItemFolder: null })
}

export function startRename(renameTarget: SidebarRenameTarget): void {
  // The name given before may be on its way to the store. Its field takes no other.
  if (isRenaming(useSidebarStore.getState().renameTarget, renameTarget)) flushSync(cancelRename)
  useSidebarStore.setState({ renameTarget })
}

export function cancelRename(): void {
  useSidebarStore.setState({ renameTarget: null })
}

export function isRenaming(current: SidebarRenameTarget | null, row: SidebarRenameTarget): boolean {
  if (current?.kind !== row.kind || current.id !== row.id) return false
  return (
    row.kind !== 'project-item-folder' ||
    ('projectId' in current && current.projectId === row.projectId)
  )
}

// Of the innermost row alone. A name that is being edited has a menu of its own.
export function openContextMenu(
  event: MouseEvent,
  target: SidebarContextTarget,
  entityId: string,
  place: Pick<SidebarContextMenuState, 'folderId' | 'projectId'> = {},
): void {
  if (event.target instanceof HTMLInputElement) return
  event.preventDefault()
  event.stopPropagation()
  const anchor = { x: event.clientX, y: event.clientY }
  useSidebarStore.setState({ contextMenu: { target, anchor, entityId, ...place } })
}

// Of every space.
export function sidebarFolders(): ProjectFolder[] {
  const folders = useTreeStore.getState().tree?.folders ?? []
  return mergeWorkspaceFolders(folders, useProjectsStore.getState().projects)
}

function itemFoldersOf(projectId: string): readonly ProjectItemFolder[] {
  return useTreeStore.getState().tree?.itemFoldersByProject?.[projectId] ?? []
}

function idsOf(records: readonly { id: string }[]): Set<string> {
  return new Set(records.map(({ id }) => id))
}
