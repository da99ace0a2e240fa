import type { KanbanColumn } from '../../../shared/board/columns'
import {
  type BoardReorderUpdate,
  getBoardColumnTasks,
  processBoardDrop,
} from '../../../shared/board/reorder'
import type { Item } from '../../../shared/records'
import {
  BOARD_COLUMN_KIND,
  BOARD_COLUMNS_ZONE_ID,
  type DragSource,
  KANBAN_CARD_KIND,
} from '../../dnd'
import { shouldMultiDragCard } from '../model/card-selection'

// What a drop changes. Drags count what is drawn: with a filter on, that is only a part of a
// column. What is dropped stays beside its visible neighbour.

interface Drop {
  source: DragSource
  hoveredZoneId: string | null
  // Among what is drawn there, without the dragged ones.
  insertIndex: number
}

export interface CardDrop extends Drop {
  // All cards of the board, and the columns they can go to.
  items: readonly Item[]
  columnIds: readonly string[]
  selectedIds: ReadonlySet<string>
  // The cards that a column draws.
  shownIds(columnId: string): readonly string[]
}

export type BoardDragCommit =
  | { kind: 'noop' }
  // The order of every column.
  | { kind: 'reorder-board'; updates: BoardReorderUpdate[] }
  // Of the columns that it touches.
  | { kind: 'multi-status'; updates: BoardReorderUpdate[] }

const NOOP = { kind: 'noop' } as const

export function computeBoardDragCommit(drop: CardDrop): BoardDragCommit {
  const { source, hoveredZoneId, columnIds, selectedIds } = drop
  if (source.kind !== KANBAN_CARD_KIND || hoveredZoneId === null) return NOOP
  if (!columnIds.includes(hoveredZoneId)) return NOOP
  return shouldMultiDragCard(source.id, selectedIds)
    ? moveSelected(drop, hoveredZoneId)
    : moveOne(drop, hoveredZoneId)
}

function moveOne(drop: CardDrop, destStatus: string): BoardDragCommit {
  const { source, items, columnIds, insertIndex } = drop
  const sourceStatus = source.zoneId
  const idsIn = (status: string) => getBoardColumnTasks(items, status).map(card => card.id)
  const sourceIndex = idsIn(sourceStatus).indexOf(source.id)
  // A card whose column is gone is only shown here.
  if (sourceIndex < 0) return NOOP
  const shown = drop.shownIds(destStatus)
  if (sourceStatus === destStatus && shown.indexOf(source.id) === insertIndex) return NOOP
  const destIndex = insertIndexInFullOrder(
    idsIn(destStatus),
    shown,
    new Set([source.id]),
    insertIndex,
  )
  const result = processBoardDrop(items, columnIds, {
    sourceStatus,
    destStatus,
    sourceIndex,
    destIndex,
  })
  return result ? { kind: 'reorder-board', updates: result.updates } : NOOP
}

function moveSelected(drop: CardDrop, destStatus: string): BoardDragCommit {
  const { items, selectedIds, insertIndex } = drop
  const groups = movingGroups(items, selectedIds)
  const moving = [...groups.values()].flat()
  if (moving.length === 0) return NOOP
  const destIds = getBoardColumnTasks(items, destStatus).map(card => card.id)
  const staying = destIds.filter(id => !selectedIds.has(id))
  const at = insertIndexInFullOrder(destIds, drop.shownIds(destStatus), selectedIds, insertIndex)
  const updates = [{ status: destStatus, item_ids: staying.toSpliced(at, 0, ...moving) }]
  for (const status of groups.keys()) {
    if (status === destStatus) continue
    const left = getBoardColumnTasks(items, status).filter(card => !selectedIds.has(card.id))
    updates.push({ status, item_ids: left.map(card => card.id) })
  }
  return { kind: 'multi-status', updates }
}

// By column, in the order in which the columns are first met; inside of one as it stands.
function movingGroups(
  items: readonly Item[],
  selectedIds: ReadonlySet<string>,
): Map<string, string[]> {
  const selected = items.filter(item => item.on_board && selectedIds.has(item.id))
  const statuses = new Set(selected.map(item => item.status))
  return new Map(
    [...statuses].map(status => [
      status,
      getBoardColumnTasks(selected, status).map(card => card.id),
    ]),
  )
}

export type ColumnDragCommit =
  { kind: 'noop' } | { kind: 'reorder-columns'; columns: KanbanColumn[] }

export function computeBoardColumnDragCommit(
  drop: Drop & { columns: readonly KanbanColumn[]; shownIds: readonly string[] },
): ColumnDragCommit {
  const { source, hoveredZoneId, insertIndex, columns, shownIds } = drop
  if (source.kind !== BOARD_COLUMN_KIND || hoveredZoneId !== BOARD_COLUMNS_ZONE_ID) return NOOP
  const ids = columns.map(column => column.id)
  const at = insertIndexInFullOrder(ids, shownIds, new Set([source.id]), insertIndex)
  const moved = buildColumnReorderResult(columns, ids.indexOf(source.id), at)
  return moved ? { kind: 'reorder-columns', columns: moved } : NOOP
}

// Null: everything stays where it is.
export function buildColumnReorderResult<Column extends { id: string }>(
  columns: readonly Column[],
  sourceIndex: number,
  insertIndex: number,
): Column[] | null {
  const column = columns[sourceIndex]
  if (!column) return null
  const others = columns.toSpliced(sourceIndex, 1)
  const at = Math.min(Math.max(0, insertIndex), others.length)
  return at === sourceIndex ? null : others.toSpliced(at, 0, column)
}

// From a place among what is drawn to one among everything, both without what is moved.
function insertIndexInFullOrder(
  fullIds: readonly string[],
  shownIds: readonly string[],
  moved: ReadonlySet<string>,
  insertIndex: number,
): number {
  const full = fullIds.filter(id => !moved.has(id))
  // What is drawn here can belong elsewhere.
  const shown = shownIds.filter(id => !moved.has(id) && full.includes(id))
  const next = shown[Math.max(0, insertIndex)]
  if (next !== undefined) return full.indexOf(next)
  const last = shown.at(-1)
  if (last !== undefined) return full.indexOf(last) + 1
  const [own = ''] = moved
  return moved.size === 1 ? Math.max(0, fullIds.indexOf(own)) : 0
}
