import {
  getLastColumnId,
  type KanbanColumn,
  type KanbanSettings,
} from '../../../shared/board/columns'
import { applySelectedColumns, type KanbanColumnsByProject } from '../../../shared/projects/spaces'
import type { Item } from '../../../shared/records'

// A space has one set of columns, and each of its projects uses a part of it. A board shows what
// the projects in its scope use.

export interface ColumnSources {
  kanban: KanbanSettings
  kanbanColumnsByProject: KanbanColumnsByProject
}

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

// A card is done in the last column of its own project, whatever else the board shows. Asked for
// every card, so that each project is worked out once.
export function projectDoneColumns({ kanban, kanbanColumnsByProject }: ColumnSources) {
  const known = new Map<string, string>()
  return (projectId: string | null | undefined): string => {
    if (!projectId) return getLastColumnId(kanban)
    let id = known.get(projectId)
    if (id === undefined) {
      id = getLastColumnId(applySelectedColumns(kanban, kanbanColumnsByProject[projectId]))
      known.set(projectId, id)
    }
    return id
  }
}
