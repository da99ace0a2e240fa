import { type RefObject, useEffect, useRef } from 'react'
import { DEFAULT_SPACE_ID } from '../../../shared/projects/spaces'
import {
  createEdgeAutoScroll,
  type DragCommitBase,
  type DragContextValue,
  type DropZoneId,
  isNoteEditorEmbedDropAllowed,
  parseNoteEditorDropTarget,
  parseZoneId,
  registerDragAutoExpand,
  registerReturnToTreeExecutor,
  registerSidebarAutoScroll,
  registerSidebarDragCommit,
  registerSidebarDropResolver,
  registerSidebarDropValidator,
  registerSidebarFolderInfoLookup,
  registerSidebarRowExpandState,
  registerWorkspaceFolderNameLookup,
  useDragContext,
} from '../../dnd'
import { moveToTree } from '../../items'
import { useActiveSpace } from '../../projects'
import { itemFolderUiKey } from '../sidebar-ids'
import {
  pauseProjectToggles,
  revealItemFolderPath,
  revealWorkspacePath,
  useSidebarStore,
} from '../sidebar-store'
import type { SidebarTree } from '../tree/sidebar-tree'
import { applySidebarDragAction } from './apply-drag-action'
import { resolveSidebarDropOutcome } from './drag-action'
import { resolveSidebarDropFeedback } from './drop-feedback'

// The sidebar's part in the drags of the window: it judges, shows and carries out drops on its
// rows, opens those that the pointer rests on, and scrolls. It also does while it is hidden.
export function useSidebarDrag(tree: SidebarTree): void {
  const space = useActiveSpace()
  const activeSpaceRootId = space.id === DEFAULT_SPACE_ID ? null : space.id

  useEffect(() => {
    const snapshot = { ...tree, activeSpaceRootId }
    const resolve = remembersLast((base: DragCommitBase) => {
      const input = { ...base, snapshot }
      const action = resolveSidebarDropOutcome(input)
      return { action, feedback: resolveSidebarDropFeedback(input, action) }
    })
    registerSidebarDropValidator(base => {
      const pageId = parseNoteEditorDropTarget(base.hoveredZoneId)
      if (base.source.kind === 'diagram-root' && pageId) return isNoteEditorEmbedDropAllowed(pageId)
      return resolve(base).action.kind !== 'noop'
    })
    registerSidebarDropResolver(resolve)
    registerSidebarDragCommit(async base => {
      // The user has been told of a failure.
      await applySidebarDragAction(resolve(base).action, snapshot).catch(() => {})
    })
    return () => {
      registerSidebarDropValidator(null)
      registerSidebarDropResolver(null)
      registerSidebarDragCommit(null)
    }
  }, [tree, activeSpaceRootId])

  useEffect(() => {
    const itemFolder = (projectId: string, folderId: string) =>
      tree.itemFoldersByProject[projectId]?.find(({ id }) => id === folderId) ?? null
    registerSidebarFolderInfoLookup(itemFolder)
    registerWorkspaceFolderNameLookup(
      folderId => tree.folders.find(({ id }) => id === folderId)?.name ?? null,
    )
    registerSidebarRowExpandState(zoneId => {
      const { ui } = useSidebarStore.getState()
      const zone = parseZoneId(zoneId)
      switch (zone?.kind) {
        case 'project-row':
          return { collapsed: !ui.expandedProjects.includes(zone.projectId) }
        case 'workspace-folder-row':
          return { collapsed: ui.collapsedFolders.includes(zone.folderId) }
        case 'item-folder-row': {
          if (!itemFolder(zone.projectId, zone.folderId)) return null
          const key = itemFolderUiKey(zone.projectId, zone.folderId)
          return { collapsed: !ui.expandedProjectItemFolders.includes(key) }
        }
        default:
          return null
      }
    })
    return () => {
      registerSidebarFolderInfoLookup(null)
      registerWorkspaceFolderNameLookup(null)
      registerSidebarRowExpandState(null)
    }
  }, [tree])

  useEffect(() => useDragContext.subscribe(followDrag), [])

  useEffect(() => {
    registerDragAutoExpand(expandRow)
    // Cards of the board come back by it.
    registerReturnToTreeExecutor(moveToTree)
    return () => {
      registerDragAutoExpand(null)
      registerReturnToTreeExecutor(null)
    }
  }, [])
}

// Scrolls the tree while the pointer drags near its upper or lower edge.
export function useDragAutoScroll(): RefObject<HTMLDivElement | null> {
  const area = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const scroller = createEdgeAutoScroll({ edgePx: 32, maxSpeedPx: 14 })
    registerSidebarAutoScroll({
      update(clientX, clientY, rerun) {
        const box = area.current?.getBoundingClientRect()
        const isBeside = !box || clientX < box.left || clientX > box.right
        scroller.update(isBeside ? null : area.current, clientY, rerun)
      },
      stop: scroller.stop,
    })
    return () => {
      scroller.stop()
      registerSidebarAutoScroll(null)
    }
  }, [])
  return area
}

// The same place is asked about with every move of the pointer over it.
function remembersLast<Answer>(
  resolve: (base: DragCommitBase) => Answer,
): (base: DragCommitBase) => Answer {
  let last: { key: string; answer: Answer } | null = null
  return base => {
    const { source, hoveredZoneId, insertIndex, band } = base
    const key = [source.kind, source.id, source.zoneId, insertIndex, band, hoveredZoneId].join(' ')
    if (last?.key !== key) last = { key, answer: resolve(base) }
    return last.answer
  }
}

// Rows read from the sidebar's store that a drag runs: that changes twice in a drag, not with
// every move of the pointer.
function followDrag({ state }: DragContextValue, { state: before }: DragContextValue): void {
  if (state.phase === before.phase) return
  if (state.phase === 'idle') {
    useSidebarStore.setState({ dragSource: null, pinnedProjects: null })
    pauseProjectToggles()
    return
  }
  const { kind, id } = state.source
  const { expandedProjects } = useSidebarStore.getState().ui
  useSidebarStore.setState({
    dragSource: { kind, id },
    pinnedProjects: kind === 'item-folder' ? new Set(expandedProjects) : null,
  })
}

function expandRow(zoneId: DropZoneId): void {
  const zone = parseZoneId(zoneId)
  if (zone?.kind === 'project-row') revealItemFolderPath(zone.projectId, null)
  if (zone?.kind === 'item-folder-row') revealItemFolderPath(zone.projectId, zone.folderId)
  if (zone?.kind === 'workspace-folder-row') revealWorkspacePath(zone.folderId)
}
