/*
 * Turns what the board can do into the two surfaces that the drag code works with, one for cards
 * and one for columns. While something is dragged, `hitTest` finds a place for it; `move` then
 * offers a new order for the surface's own kind, and `take` offers to bring in a page from
 * elsewhere. Offers write nothing until their `commit` is called, and one whose `commit` is null
 * is a refusal. Settings, columns and projects are read from the stores at the moment of each
 * call, so a surface needn't be built anew when they change.
 */
import { getBoardColumnIds } from '../../../shared/board/columns'
import {
  BOARD_COLUMN_KIND,
  type CrossSurfaceZone,
  classifyCrossSurfaceZone,
  type DragCommitBase,
  type DragSource,
  type DragSurface,
  type DropOffer,
  type DropPlace,
  type DropZoneId,
  findDropZoneAtPoint,
  KANBAN_CARD_KIND,
  type Point,
  placeInZone,
  useDragContext,
} from '../../dnd'
import { useProjectsStore } from '../../projects'
import { useAppStore } from '../../shell'
import {
  columnZoneAround,
  measurePressed,
  stopKanbanColumnAutoScroll,
  updateKanbanColumnAutoScroll,
} from './board-geometry'
import {
  type BoardColumnPreviewContext,
  CardDragPreview,
  ColumnDragPreview,
  type KanbanCardPreviewContext,
} from './drag-previews'
import { buildIntentCaption, type MoveToBoard, resolveDropIntent } from './drop-intents'

// The board's part in the drags of the window: its cards, and the columns themselves. Each is
// registered by the part of the board that keeps their order, for as long as it is shown.

interface BoardDrops {
  // Where the dragged one would land. Remembers its way, from one `onPress` to the next.
  hitTest(source: DragSource, point: Point): DropPlace | null
  /**
   * Runs from `commit`, not while the pointer is still on its way.
   */
  reorder(drop: DragCommitBase): unknown
  // At every press that may become a drag: the board isn't pushed around by it.
  onPress?(): void
}

export interface BoardCards extends BoardDrops, KanbanCardPreviewContext {
  selectedIds(): ReadonlySet<string>
  moveToBoard(intent: MoveToBoard): unknown
}

/**
 * The surface for cards, which also takes pages. `board` is asked again at each call, so its
 * methods should answer with the present state and not with that of the registration.
 */
export function cardSurface(board: BoardCards): DragSurface {
  // A card outside the selection counts as 1, however many others are chosen. The number under the
  // pointer and the one that `give` hands on both come from here, so they agree.
  const countWith = ({ id }: DragSource) => {
    const selected = board.selectedIds()
    return selected.has(id) ? selected.size : 1
  }
  return {
    kinds: [KANBAN_CARD_KIND],
    Ghost: ghost => <CardDragPreview {...ghost} board={board} count={countWith(ghost.source)} />,
    hitTest(source, point) {
      // A card is placed by the board, which knows about slots and selection. A column can't land
      // among cards, and what is left, such as a page, gets its place from `columnAt`.
      if (source.kind === KANBAN_CARD_KIND) return board.hitTest(source, point)
      return source.kind === BOARD_COLUMN_KIND ? null : columnAt(point)
    },
    move: drop => ({ commit: () => board.reorder(drop) }),
    take: (drop, item) => {
      const { currentProjectId: scopeProjectId, kanban } = useAppStore.getState()
      const { kind: sourceKind, id: sourceId } = drop.source
      const zone = zoneOf(drop.hoveredZoneId)
      const verdict = resolveDropIntent({ sourceKind, sourceId, item, zone, scopeProjectId })
      // Only a page of another project is told why it is refused. The other refusals stay without
      // a caption.
      if (verdict.kind === 'forbidden') return verdict.reasonKey ? foreignProject : REFUSED
      return {
        commit: () => board.moveToBoard(verdict.intent),
        caption: t => buildIntentCaption(verdict.intent, kanban.columns, t),
      }
    },
    // Null when the board doesn't know the card, so there is nothing to hand to another surface.
    give(source) {
      const item = board.getItem(source.id)
      return item ? { ...item, count: countWith(source) } : null
    },
    autoScroll: {
      update({ kind }, { x, y }) {
        const isCard = kind === KANBAN_CARD_KIND
        // The element under the pointer is looked up for cards alone. For other kinds null is
        // passed.
        updateKanbanColumnAutoScroll(y, isCard ? document.elementFromPoint(x, y) : null)
      },
      stop: stopKanbanColumnAutoScroll,
    },
    onPress(source, pressed) {
      measurePressed(source, pressed)
      board.onPress?.()
    },
  }
}

export function columnSurface(board: BoardDrops & BoardColumnPreviewContext): DragSurface {
  return {
    kinds: [BOARD_COLUMN_KIND],
    Ghost: ghost => <ColumnDragPreview {...ghost} board={board} />,
    hitTest: (source, point) =>
      source.kind === BOARD_COLUMN_KIND ? board.hitTest(source, point) : null,
    move: drop => ({ commit: () => board.reorder(drop) }),
    onPress: () => board.onPress?.(),
  }
}

/**
 * Reads the state once and doesn't subscribe: a component that calls it while rendering isn't
 * redrawn when a drag begins or ends.
 */
export function isBoardCardDragActive(): boolean {
  const { state } = useDragContext.getState()
  return state.phase === 'dragging' && state.source.kind === KANBAN_CARD_KIND
}

const REFUSED: DropOffer = { commit: null }

const foreignProject: DropOffer = {
  commit: null,
  // The name is looked up when the caption is drawn, which lets one constant serve for all
  // projects. It is empty if the project isn't in the store.
  caption(t) {
    const { currentProjectId } = useAppStore.getState()
    const { projects } = useProjectsStore.getState()
    const project = projects.find(({ id }) => id === currentProjectId)?.name ?? ''
    return t('dnd.reasonForeignProjectBoard', { project })
  },
}

function columnAt({ x, y }: Point): DropPlace | null {
  const element = document.elementFromPoint(x, y)
  // A drop zone right under the pointer goes first, and the column around the element is sought
  // when there is none. So over a zone of another kind the answer is null, not the column that may
  // surround it.
  const zoneEl = findDropZoneAtPoint(x, y)?.zoneEl ?? (element && columnZoneAround(element, x))
  const place = zoneEl && placeInZone(zoneEl, y)
  return place && zoneOf(place.hoveredZoneId)?.kind === 'kanban-column' ? place : null
}

/**
 * The column ids are read at each call, so a column that was added or removed counts from then on.
 */
function zoneOf(zoneId: DropZoneId): CrossSurfaceZone | null {
  return classifyCrossSurfaceZone(zoneId, getBoardColumnIds(useAppStore.getState().kanban))
}
