/*
 * Decides whether a dragged item may return from the board to the tree, and where to. The checks
 * run in order, and the first that fails gives the verdict.
 */
import type { Project } from '../../../shared/records'
import type { CrossSurfaceVerdict, DropIntentInput } from '../../dnd'

// What lies on the board may come back into the tree.

export interface ReturnToTree {
  kind: 'return-to-tree'
  itemId: string
  projectId: string
  folderId: string | null
}

export interface TreeDropInput extends DropIntentInput {
  // Of the project that the zone belongs to.
  targetProjectStatus: Project['status'] | null
  selectedCardCount: number
}

export function resolveDropIntent(
  input: TreeDropInput,
): CrossSurfaceVerdict<ReturnToTree, 'multiSelectTree'> {
  const { sourceId: itemId, item, zone, targetProjectStatus, selectedCardCount } = input
  if (zone?.kind !== 'tree') return { kind: 'forbidden', reasonKey: null }
  // Comes before the checks of the item, so that several cards get this reason even where one card
  // would be refused without any.
  if (selectedCardCount > 1) return { kind: 'forbidden', reasonKey: 'multiSelectTree' }
  // A missing item and an unknown project status, null, are refused here as well.
  if (!item?.on_board || targetProjectStatus !== 'active') {
    return { kind: 'forbidden', reasonKey: null }
  }
  const { projectId, folderId } = zone
  return { kind: 'intent', intent: { kind: 'return-to-tree', itemId, projectId, folderId } }
}
