import { ARCHIVED_STATUS } from '../../../shared/board/columns'
import {
  isBoardBaseVisible,
  type KanbanDoneDisplay,
  shouldHideDoneItem,
} from '../../../shared/board/done-display'
import { sortBoardItems } from '../../../shared/board/order-keys'
import { groupedBy } from '../../../shared/lists/grouped-by'
import type { Item } from '../../../shared/records'
import { type ColumnSources, projectDoneColumns } from '../../projects'
import { applyBoardFilters, type BoardFilters } from './board-filters'
import { type ScopeColumns, scopeColumns } from './scope-columns'

// Which cards a board shows, where, and how many it counts. Everything that draws or changes a
// board reads this one answer.

export interface BoardInput extends ColumnSources {
  // Of the active space.
  items: readonly Item[]
  // Null: the board of the whole space.
  currentProjectId: string | null
  scopeProjectIds: readonly string[]
  filters: BoardFilters
  // Stays where it is and in sight, whatever has become of it.
  held?: Item | null
  doneDisplay: KanbanDoneDisplay
  hideDays: number
  now: Date
}

export interface BoardCards extends ScopeColumns {
  // Before any filter, in the order of the items.
  boardTasks: readonly Item[]
  isDoneItem(item: Pick<Item, 'status' | 'project_id'>): boolean
  // In their order, as drawn.
  getColumnTasks(columnId: string): readonly Item[]
  // With those that are hidden because they were done long ago.
  getColumnCount(columnId: string): number
  // What the menu of a column acts on: also the hidden ones, but only its own.
  getColumnTasksForMenu(columnId: string): readonly Item[]
  passesFilters(item: Item): boolean
  // Before and after the filters.
  baseVisibleCount: number
  filteredVisibleCount: number
}

const NO_CARDS: readonly Item[] = []

export function boardCards(input: BoardInput): BoardCards {
  const { kanban, currentProjectId, filters, held, doneDisplay: mode, hideDays, now } = input
  const items = held
    ? input.items.map(item => (item.id === held.id ? atPlaceOf(item, held) : item))
    : input.items
  const boardTasks = items.filter(
    item =>
      item.on_board &&
      item.status !== ARCHIVED_STATUS &&
      (currentProjectId === null || item.project_id === currentProjectId),
  )
  const projectIds = currentProjectId === null ? input.scopeProjectIds : [currentProjectId]
  const columns = scopeColumns(input, projectIds, boardTasks)
  const doneColumnOf = projectDoneColumns(input)
  const isDone = (item: Pick<Item, 'status' | 'project_id'>) =>
    item.status === doneColumnOf(item.project_id)
  const filter = (tasks: readonly Item[]) => applyBoardFilters(tasks, filters, { isDone, now })

  const passesFilters = (item: Item) => filter([item]).length > 0
  const filtered = held
    ? boardTasks.filter(task => task.id === held.id || passesFilters(task))
    : filter(boardTasks)
  const byStatus = new Map(
    [...groupedBy(filtered, task => task.status)].map(([id, tasks]) => [id, sortBoardItems(tasks)]),
  )
  const known = new Set(kanban.columns.map(column => column.id))
  // Cards of a column that is gone: they stand behind those of the first one.
  const orphans = filtered.filter(task => !known.has(task.status))
  const orphansIn = (columnId: string) => (columnId === columns.firstColumnId ? orphans : NO_CARDS)
  const isTooOld = (task: Item) =>
    shouldHideDoneItem(task, doneColumnOf(task.project_id), mode, hideDays, now)
  const isBaseVisible = (task: Item) =>
    isBoardBaseVisible(task, { doneColumnId: doneColumnOf(task.project_id), mode, hideDays, now })

  const drawn = new Map<string, readonly Item[]>()
  return {
    ...columns,
    boardTasks,
    isDoneItem: isDone,
    getColumnTasks(columnId) {
      const cards = drawn.get(columnId) ?? [
        ...(byStatus.get(columnId) ?? NO_CARDS).filter(task => !isTooOld(task)),
        ...orphansIn(columnId),
      ]
      drawn.set(columnId, cards)
      return cards
    },
    getColumnCount: columnId => (byStatus.get(columnId)?.length ?? 0) + orphansIn(columnId).length,
    getColumnTasksForMenu: columnId => byStatus.get(columnId) ?? NO_CARDS,
    passesFilters,
    baseVisibleCount: boardTasks.filter(isBaseVisible).length,
    filteredVisibleCount: filtered.filter(isBaseVisible).length,
  }
}

const atPlaceOf = (item: Item, { status, board_rank }: Item): Item => ({
  ...item,
  status,
  board_rank,
})
