import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { ATTR_DRAG_ID } from '../../dnd'
import { findProject, useTreeStore } from '../../projects'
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

// What the tree unfolds and scrolls to by itself, so that the user finds the place he comes from.
export function useSidebarFollowing(
  tree: SidebarTree,
  location: SidebarLocation,
  isDrawn: boolean,
): void {
  useLayoutEffect(resetSidebar, [])
  useRevealRequests(tree, isDrawn)
  useExpandedPage(location)
  useSelectedProject(tree)
}

// The address of a page asks for the row of its project or folder, a new page for its own.
function useRevealRequests({ activeProjects }: SidebarTree, isDrawn: boolean): void {
  const request = useSidebarRevealStore(state => state.request)
  const [landing, setLanding] = useState<RevealTarget | null>(null)
  const known = useTreeStore(state => state.tree?.projects)

  useEffect(() => {
    if (!request || activeProjects.length === 0) return
    const project = activeProjects.find(({ id }) => id === request.projectId)
    // The project's space is about to be shown, or a new project is still on its way here.
    if (!project && (findProject(request.projectId)?.status ?? 'active') === 'active') return
    // The pages of a new one come after its name, and are to be seen.
    if (project && known && !known.some(({ id }) => id === project.id)) return
    useSidebarRevealStore.getState().consume()
    if (!project) return
    if (project.folder_id) revealWorkspacePath(project.folder_id)
    revealItemFolderPath(request.projectId, request.folderId)
    setLanding(request)
  }, [request, activeProjects, known])

  useEffect(() => {
    if (!landing || !isDrawn) return
    const { itemId } = landing
    const selector = itemId
      ? `[${ATTR_DRAG_ID}="${CSS.escape(itemId)}"]`
      : sidebarRevealRowSelector(landing)
    return onceDrawn(selector, row => {
      // Of a project or folder the first rows in it are wanted too.
      if (!itemId) row.style.scrollMarginBottom = ROOM_BELOW
      row.scrollIntoView({ block: 'nearest' })
      row.style.scrollMarginBottom = ''
      if (!itemId) flashAnchorTarget(row)
    })
  }, [landing, isDrawn])
}

const ROOM_BELOW = '33vh'

// By then the user looks elsewhere.
const LANDING_MS = 3000

// Answers how to wait no longer.
function onceDrawn(selector: string, land: (row: HTMLElement) => void): () => void {
  const tree = document.querySelector('[role="tree"]')
  const observer = new MutationObserver(look)
  const timer = setTimeout(stop, LANDING_MS)
  function look() {
    const row = tree?.querySelector<HTMLElement>(selector)
    if (!row) return
    stop()
    land(row)
  }
  function stop() {
    observer.disconnect()
    clearTimeout(timer)
  }
  if (tree) observer.observe(tree, { childList: true, subtree: true })
  look()
  return stop
}

// While a page fills the window the tree is hidden: it opens the way to it for later.
function useExpandedPage({ itemId, projectId, folderId }: SidebarLocation): void {
  const isExpanded = useEditorStore(state => state.workspaceOpen)
  const diagrams = useTreeStore(state => state.tree?.diagramsByProject)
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

// Opens the way to a project once for each selection: the user may fold its folder again.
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
