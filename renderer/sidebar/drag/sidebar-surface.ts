/*
 * Answers what a drag means for the tree: where the pointer is, what a drop there would do, and
 * how to show it. `hitTest` names the place first. `move` then turns it into an offer for a drag
 * of the tree's own, and `take` does so for one that arrives with facts about an item; `give`
 * supplies such facts about a row of the tree. An offer bundles commit, caption and feedback
 * worked out from one snapshot, so a changed tree needs a new surface. The scroller is shared by
 * the whole module.
 */
import { createRef } from 'react'
import {
  type AutoScroll,
  classifyCrossSurfaceZone,
  createEdgeAutoScroll,
  type DragCommitBase,
  type DragSource,
  type DragSurface,
  type DropIntentItemFacts,
  type DropOffer,
  type DropPlace,
  isSidebarDragKind,
  markedPlaceAt,
  type Point,
  parseZoneId,
  SIDEBAR_DRAG_KINDS,
} from '../../dnd'
import { itemById, moveToTree, useItemsStore } from '../../items'
import { useProjectsStore } from '../../projects'
import type { SidebarDropFeedback } from '../sidebar-types'
import { applySidebarDragAction } from './apply-drag-action'
import { resolveSidebarDropOutcome } from './drag-action'
import { buildIntentCaption, buildSidebarDropCaption } from './drop-captions'
import { NO_FEEDBACK, resolveSidebarDropFeedback } from './drop-feedback'
import { resolveDropIntent } from './drop-intents'
import type { SidebarDragSnapshot } from './drop-rules'
import { RowGhost } from './row-ghost'

interface SidebarDropOffer extends DropOffer {
  sidebarFeedback: SidebarDropFeedback
}

/**
 * Presence of the field decides, not its value: a refused offer carries `NO_FEEDBACK` and still
 * counts as the sidebar's.
 */
export function isSidebarDropOffer(offer: DropOffer): offer is SidebarDropOffer {
  return 'sidebarFeedback' in offer
}

// The tree's part in the drags of the window, as long as the tree stays as it is drawn now.
export function sidebarSurface(snapshot: SidebarDragSnapshot): DragSurface {
  return {
    kinds: SIDEBAR_DRAG_KINDS,
    Ghost: RowGhost,
    hitTest,
    move: remembersLast((drop): SidebarDropOffer => {
      // The action and the feedback are resolved from the same input, so the highlighted place is
      // the one that a commit acts on.
      const input = { ...drop, snapshot }
      const action = resolveSidebarDropOutcome(input)
      // The user has been told of a failure.
      const commit = () => applySidebarDragAction(action, snapshot, drop.source.id).catch(() => {})
      // A noop has no commit but keeps its caption and feedback.
      return {
        commit: action.kind === 'noop' ? null : commit,
        caption: t => buildSidebarDropCaption(action, snapshot, t),
        sidebarFeedback: resolveSidebarDropFeedback(input, action),
      }
    }),
    take: (drop, item) => takeBack(drop, item, snapshot),
    give,
    autoScroll,
  }
}

function hitTest({ kind }: DragSource, point: Point): DropPlace | null {
  const place = markedPlaceAt(point)
  if (!place || !parseZoneId(place.hoveredZoneId)) return null
  // What comes from elsewhere goes into the row, wherever on it it is held.
  return place.band && !isSidebarDragKind(kind) ? { ...place, band: 'inside' } : place
}

function takeBack(
  { source, hoveredZoneId }: DragCommitBase,
  item: DropIntentItemFacts | null,
  snapshot: SidebarDragSnapshot,
): SidebarDropOffer {
  const zone = classifyCrossSurfaceZone(hoveredZoneId, [])
  const { projects } = useProjectsStore.getState()
  // `false` when the zone is no tree zone, undefined when the project isn't in the store. Both end
  // up as a null status below.
  const target = zone?.kind === 'tree' && projects.find(({ id }) => id === zone.projectId)
  const verdict = resolveDropIntent({
    sourceKind: source.kind,
    sourceId: source.id,
    item,
    zone,
    targetProjectStatus: target ? target.status : null,
    selectedCardCount: item?.count ?? 1,
  })
  if (verdict.kind === 'forbidden') {
    return {
      commit: null,
      caption: t => verdict.reasonKey && t('dnd.reasonMultiSelectTree'),
      sidebarFeedback: NO_FEEDBACK,
    }
  }
  return {
    commit: () => moveToTree(verdict.intent),
    caption: t => buildIntentCaption(verdict.intent, snapshot, t),
    sidebarFeedback: { kind: 'fill', zoneId: hoveredZoneId },
  }
}

function give({ id, zoneId }: DragSource): DropIntentItemFacts | null {
  const item = itemById(useItemsStore.getState().items, id)
  if (item) {
    const { project_id, on_board, recurrence } = item
    return { project_id, on_board, recurrence: recurrence ?? null }
  }
  // The tree lists pages of projects whose items aren't loaded. None of them is on the board.
  const list = parseZoneId(zoneId)
  // Looks at the zone where the drag began, not the hovered one. From any other kind of zone an
  // unknown id gives null.
  return list?.kind === 'entry-list' ? { project_id: list.projectId, on_board: false } : null
}

// What scrolls with the tree in it.
export const treeArea = createRef<HTMLDivElement>()

const scroller = createEdgeAutoScroll({ edgePx: 32, maxSpeedPx: 14 })

const autoScroll: AutoScroll = {
  update({ kind }, { x, y }, rerun) {
    const box = isSidebarDragKind(kind) && treeArea.current?.getBoundingClientRect()
    // Only the sides are tested here, the height is left to the scroller. With a box from 0 to
    // 240, x = 250 is beside it and passes null as the area.
    const isBeside = !box || x < box.left || x > box.right
    scroller.update(isBeside ? null : treeArea.current, y, rerun)
  },
  stop: scroller.stop,
}

// The same place is asked about with every move of the pointer over it.
function remembersLast<Answer>(
  resolve: (drop: DragCommitBase) => Answer,
): (drop: DragCommitBase) => Answer {
  // One memory for each surface, so a new snapshot starts without old answers.
  let last: { key: string; answer: Answer } | null = null
  return drop => {
    const { source, hoveredZoneId, insertIndex, band } = drop
    // Everything that `resolve` may depend on within a drag has to be in the key. Going from
    // insert index 2 to 3 resolves anew; staying at 2 returns the very same offer object.
    const key = [source.kind, source.id, source.zoneId, insertIndex, band, hoveredZoneId].join(' ')
    if (last?.key !== key) last = { key, answer: resolve(drop) }
    return last.answer
  }
}
