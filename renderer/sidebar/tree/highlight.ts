import { useMemo } from 'react'
import { itemById, useItemsStore } from '../../items'
import { useAppStore } from '../../shell'
import { type SurfaceMode, tabOf, useEditorStore, useSidebarSurfaceMode } from '../../workspace'
import type { SidebarLocation } from '../sidebar-context'

// How the tree shows where the user is. While pages are in front, thin bars lead to the open
// one; while board or calendar are, the row of the project that they show is lit.

export type RowEmphasis = 'fill' | 'marker' | 'none'

function resolveSidebarHighlightedItemId(
  activeTab: { itemId: string } | null | undefined,
  selectedItemId: string | null,
  { overlayUp }: { overlayUp: boolean },
): string | null {
  return activeTab && !overlayUp ? activeTab.itemId : selectedItemId
}

export function projectRowEmphasis(place: {
  mode: SurfaceMode
  // The project that board and calendar show.
  surfaceProjectId: string | null
  activeLocationProjectId: string | null
  projectId: string
}): RowEmphasis {
  const { mode, projectId } = place
  if (mode === 'overlay') return place.surfaceProjectId === projectId ? 'fill' : 'none'
  return place.activeLocationProjectId === projectId ? 'marker' : 'none'
}

export function itemFolderRowEmphasis(place: {
  mode: SurfaceMode
  activeLocationFolderId: string | null
  folderId: string
}): RowEmphasis {
  const holdsItem = place.activeLocationFolderId === place.folderId
  return place.mode === 'documents' && holdsItem ? 'marker' : 'none'
}

export function isAllProjectsRowInteractive(mode: SurfaceMode): boolean {
  return mode === 'overlay'
}

export function isAllProjectsRowActive(
  mode: SurfaceMode,
  surfaceProjectId: string | null,
): boolean {
  return mode === 'overlay' && surfaceProjectId === null
}

function useSidebarHighlightedItemId(): string | null {
  const overlayUp = useSidebarSurfaceMode() === 'overlay'
  const activeItemId = useEditorStore(state => tabOf(state, state.activeTabId)?.itemId)
  const selectedItemId = useAppStore(state => state.selectedItemId)
  const activeTab = activeItemId ? { itemId: activeItemId } : null
  return resolveSidebarHighlightedItemId(activeTab, selectedItemId, { overlayUp })
}

export function useActiveItemLocation(): SidebarLocation {
  const itemId = useSidebarHighlightedItemId()
  const projectId = useItemsStore(({ items }) => itemById(items, itemId)?.project_id ?? null)
  const folderId = useItemsStore(({ items }) => itemById(items, itemId)?.sidebar_folder_id ?? null)
  return useMemo(() => ({ itemId, projectId, folderId }), [itemId, projectId, folderId])
}

// The counts of cards stand beside the projects while the board is in front.
export function useBoardModeActive(): boolean {
  const isOverlay = useSidebarSurfaceMode() === 'overlay'
  const isBoard = useAppStore(state => state.currentView === 'board')
  return isOverlay && isBoard
}
