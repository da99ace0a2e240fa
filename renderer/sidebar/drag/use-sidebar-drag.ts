import { useEffect } from 'react'
import { DEFAULT_SPACE_ID } from '../../../shared/projects/spaces'
import { type DragContextValue, registerDragSurface, useDragContext } from '../../dnd'
import { useActiveSpace } from '../../projects'
import { pauseProjectToggles, useSidebarStore } from '../sidebar-store'
import type { SidebarTree } from '../tree/sidebar-tree'
import { autoExpand, resolveAutoExpandTarget } from './auto-expand'
import { NO_FEEDBACK } from './drop-feedback'
import { showDropFeedback } from './drop-zones'
import { isSidebarDropOffer, sidebarSurface } from './sidebar-surface'

// The sidebar takes part in the drags of the window, also while it is hidden.
export function useSidebarDrag(tree: SidebarTree): void {
  const space = useActiveSpace()
  const activeSpaceRootId = space.id === DEFAULT_SPACE_ID ? null : space.id
  useEffect(
    () => registerDragSurface(sidebarSurface({ ...tree, activeSpaceRootId })),
    [tree, activeSpaceRootId],
  )
  useEffect(() => {
    const leave = useDragContext.subscribe(followDrag)
    return () => {
      leave()
      autoExpand.aimAt(null)
    }
  }, [])
}

function followDrag({ state }: DragContextValue, { state: before }: DragContextValue): void {
  const offer = state.phase === 'dragging' ? state.offer : null
  const feedback = offer && isSidebarDropOffer(offer) ? offer.sidebarFeedback : NO_FEEDBACK
  showDropFeedback(feedback)
  autoExpand.aimAt(resolveAutoExpandTarget(feedback))
  if (state.phase === before.phase) return

  // Rows read from the sidebar's store that a drag runs: that changes twice in a drag, not with
  // every move of the pointer.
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
