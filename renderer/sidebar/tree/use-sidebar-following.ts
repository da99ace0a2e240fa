import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { ATTR_DRAG_ID, ATTR_DROP_BLOCK } from '../../dnd'
import { useTodayStore } from '../../projects'
import { type RevealTarget, useAppStore, useSidebarRevealStore } from '../../shell'
import { flashAnchorTarget } from '../../ui'
import { useEditorStore } from '../../workspace'
import { SIDEBAR_DIAGRAM_ROW_ATTR, sidebarRevealRowSelector } from '../rows/row-marks'
import type { SidebarLocation } from '../sidebar-context'
import {
  persistUi,
  resetSidebar,
  revealItemFolderPath,
  revealWorkspacePath,
} from '../sidebar-store'
import { withAdded } from './expansion'
import type { SidebarTree } from './sidebar-tree'

// What the tree unfolds and focuses by itself, so that the user finds the place he comes from.
export function useSidebarFollowing(
  tree: SidebarTree,
  location: SidebarLocation,
  isDrawn: boolean,
): void {
  useLayoutEffect(resetSidebar, [])
  useRevealRequests(tree, isDrawn)
  useExpandedPage(location)
  useSelectedProject(tree)
  useFocusOnMovedRow()
}

// The address of a page asks for the row of its project or folder.
function useRevealRequests({ activeProjects }: SidebarTree, isDrawn: boolean): void {
  const request = useSidebarRevealStore(state => state.request)
  const [landing, setLanding] = useState<RevealTarget | null>(null)

  useEffect(() => {
    if (!request || activeProjects.length === 0) return
    useSidebarRevealStore.getState().consume()
    const project = activeProjects.find(({ id }) => id === request.projectId)
    if (!project) return
    if (project.folder_id) revealWorkspacePath(project.folder_id)
    revealItemFolderPath(request.projectId, request.folderId)
    setLanding(request)
  }, [request, activeProjects])

  // By now the rows on the way are drawn.
  useEffect(() => {
    if (!landing || !isDrawn) return
    setLanding(null)
    const row = document.querySelector<HTMLElement>(sidebarRevealRowSelector(landing))
    if (!row) return
    row.scrollIntoView({ block: 'nearest' })
    flashAnchorTarget(row)
  }, [landing, isDrawn])
}

// While a page fills the window the tree is hidden: it opens the way to it for later.
function useExpandedPage({ itemId, projectId, folderId }: SidebarLocation): void {
  const isExpanded = useEditorStore(state => state.workspaceOpen)
  const diagrams = useTodayStore(state => state.today?.diagramsByProject)
  useEffect(() => {
    if (!isExpanded || !itemId) return
    const diagramProjectId = Object.keys(diagrams ?? {}).find(id =>
      diagrams?.[id]?.some(diagram => diagram.id === itemId),
    )
    if (!diagramProjectId) {
      if (projectId) revealItemFolderPath(projectId, folderId)
      return
    }
    persistUi(ui => ({ expandedProjects: withAdded(ui.expandedProjects, [diagramProjectId]) }))
    const frame = requestAnimationFrame(() => {
      document
        .querySelector(`[${SIDEBAR_DIAGRAM_ROW_ATTR}="${CSS.escape(itemId)}"]`)
        ?.scrollIntoView({ block: 'nearest', behavior: 'smooth' })
    })
    return () => cancelAnimationFrame(frame)
  }, [isExpanded, itemId, projectId, folderId, diagrams])
}

// Once for each selection: the user may fold its folder again.
function useSelectedProject({ activeProjects }: SidebarTree): void {
  const selectedId = useAppStore(({ sidebarChatSelection: selection }) =>
    selection?.kind === 'project' ? selection.projectId : null,
  )
  const handledId = useRef<string | null>(null)
  useEffect(() => {
    if (!selectedId) handledId.current = null
    const project = activeProjects.find(({ id }) => id === selectedId)
    if (!project || handledId.current === selectedId) return
    handledId.current = selectedId
    if (project.folder_id) revealWorkspacePath(project.folder_id)
  }, [selectedId, activeProjects])
}

// A row that has moved is drawn anew, and takes the focus with it. One that is gone leaves it
// to the row beside or around it.
function useFocusOnMovedRow(): void {
  // During the render: afterwards the old row is gone.
  const row = document.activeElement?.closest('.sidebar-row')
  const id = row?.closest(`[${ATTR_DRAG_ID}]`)?.getAttribute(ATTR_DRAG_ID)
  const block = row?.closest(BLOCK)
  const near = [
    block?.nextElementSibling,
    block?.previousElementSibling,
    block?.parentElement?.closest(BLOCK),
  ]
  useLayoutEffect(() => {
    if (!id || document.activeElement !== document.body) return
    const moved = document.querySelector(`[${ATTR_DRAG_ID}="${CSS.escape(id)}"]`)
    for (const place of [moved, ...near]) {
      const next = place?.matches('.sidebar-row') ? place : place?.querySelector('.sidebar-row')
      if (!(next instanceof HTMLElement && next.isConnected)) continue
      next.focus()
      return
    }
  })
}

// A row with all that is unfolded below it.
const BLOCK = `li, [${ATTR_DROP_BLOCK}]`
