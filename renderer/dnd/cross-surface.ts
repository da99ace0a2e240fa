import { getBoardColumnIds } from '../../shared/board/columns'
import { itemById, useItemsStore } from '../items'
import { useProjectsStore } from '../projects'
import { useAppStore } from '../shell'
import {
  type CrossSurfaceHoverResult,
  type DragCommitBase,
  getBoardSelectedIds,
} from './drag-registry'
import { crossSurfaceExecutors } from './drag-support'
import {
  type CrossSurfaceVerdict,
  classifyCrossSurfaceZone,
  type DropIntent,
  type DropIntentItemFacts,
  resolveDropIntent,
} from './drop-intents'
import { type DragSource, type DropZoneId, KANBAN_CARD_KIND, parseZoneId } from './zone-ids'

// The rules of drops between surfaces, applied to what the window holds at the moment.

export function resolveCrossSurfaceVerdict(
  source: DragSource,
  zoneId: DropZoneId,
): CrossSurfaceVerdict | null {
  const { kanban, currentProjectId } = useAppStore.getState()
  const zone = classifyCrossSurfaceZone(zoneId, getBoardColumnIds(kanban))
  if (!zone) return null
  const { projects } = useProjectsStore.getState()
  const target = zone.kind === 'tree' && projects.find(({ id }) => id === zone.projectId)
  return resolveDropIntent({
    sourceKind: source.kind,
    sourceId: source.id,
    item: itemFacts(source),
    zone,
    scopeProjectId: currentProjectId,
    targetProjectStatus: target ? target.status : null,
    selectedCardCount: selectedCardCount(source),
  })
}

export function crossSurfaceHover(
  source: DragSource,
  zoneId: DropZoneId,
): CrossSurfaceHoverResult | null {
  const verdict = resolveCrossSurfaceVerdict(source, zoneId)
  return verdict && { allowed: verdict.kind === 'intent' }
}

// True: the drop is done, also when it has become impossible since it was shown.
export function commitCrossSurface({ source, hoveredZoneId }: DragCommitBase): boolean {
  const verdict = hoveredZoneId ? resolveCrossSurfaceVerdict(source, hoveredZoneId) : null
  if (verdict?.kind === 'intent') execute(verdict.intent)
  return verdict !== null
}

// Of a card: all that are dragged along with it.
export function selectedCardCount(source: DragSource): number {
  const selected = getBoardSelectedIds()
  return source.kind === KANBAN_CARD_KIND && selected.has(source.id) ? selected.size : 1
}

// Who carries it out tells of its failures.
function execute(intent: DropIntent): void {
  const { moveToBoard, returnToTree, schedule } = crossSurfaceExecutors()
  switch (intent.kind) {
    case 'move-to-board':
      moveToBoard?.(intent)
      break
    case 'return-to-tree':
      returnToTree?.(intent)
      break
    case 'schedule':
      schedule?.(intent)
      break
  }
}

function itemFacts(source: DragSource): DropIntentItemFacts | null {
  const item = itemById(useItemsStore.getState().items, source.id)
  if (item) {
    const { project_id, on_board, recurrence } = item
    return { project_id, on_board, recurrence: recurrence ?? null }
  }
  // The tree lists pages of projects whose items aren't loaded. None of them is on the board.
  const list = parseZoneId(source.zoneId)
  return list?.kind === 'entry-list' ? { project_id: list.projectId, on_board: false } : null
}
