import {
  getLastColumnId,
  type KanbanColumn,
  type KanbanSettings,
} from '../../../shared/board/columns'
import { applySelectedColumns } from '../../../shared/projects/spaces'
import type { Item } from '../../../shared/records'
import type { ColumnSources } from '../../projects'

// A space has one set of columns, and each of its projects uses a part of it. A board shows what
// the projects in its scope use.

export interface ScopeColumns {
  // What the projects of the scope use.
  scopeVisibleKanban: KanbanSettings
  // Beside them those that still hold cards, so that no card is out of reach.
  renderColumns: readonly KanbanColumn[]
  safetyNetColumnIds: ReadonlySet<string>
  // What is finished stands in the last one.
  doneColumnId: string
  firstColumnId: string
}

export function scopeColumns(
  { kanban, kanbanColumnsByProject }: ColumnSources,
  projectIds: readonly string[],
  boardTasks: readonly Pick<Item, 'status'>[],
): ScopeColumns {
  const used = new Set(
    projectIds.flatMap(id =>
      applySelectedColumns(kanban, kanbanColumnsByProject[id]).columns.map(column => column.id),
    ),
  )
  const visible = kanban.columns.filter(column => used.has(column.id))
  const scopeVisibleKanban = visible.length > 0 ? { columns: visible } : kanban
  const shown = new Set(scopeVisibleKanban.columns.map(column => column.id))
  const occupied = new Set(boardTasks.map(task => task.status))
  const renderColumns = kanban.columns.filter(({ id }) => shown.has(id) || occupied.has(id))
  return {
    scopeVisibleKanban,
    renderColumns,
    safetyNetColumnIds: new Set(renderColumns.map(({ id }) => id).filter(id => !shown.has(id))),
    doneColumnId: getLastColumnId(scopeVisibleKanban),
    firstColumnId: scopeVisibleKanban.columns[0]?.id ?? '',
  }
}
