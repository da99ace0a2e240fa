import {
  createKanbanColumnId,
  isKanbanColumnsStructuralChange,
  type KanbanSettings,
} from '../../../shared/board/columns'
import { PROJECT_COLORS } from '../../../shared/projects/colors'
import {
  applySelectedColumns,
  isSelectionFailSafe,
  resolveSelectedColumnIds,
} from '../../../shared/projects/spaces'
import { useRemapConfirm } from '../../projects'
import { useAppStore } from '../../shell'
import { saveProjectColumns } from '../column-selection'
import { changeColumns } from '../column-set-writer'

export const MAX_COLUMNS = 10

// Names and looks change at once. What moves cards, or changes what counts as done, is asked
// first.
export function editColumns(next: KanbanSettings, andThen?: () => unknown): void {
  const { kanban, kanbanScope } = useAppStore.getState()
  if (!isKanbanColumnsStructuralChange(kanban, next)) {
    void changeColumns(next, 'board.saveColumnLabelFailed')
    return
  }
  if (!kanbanScope) return
  void useRemapConfirm
    .getState()
    .request(
      { kind: 'edit-columns', spaceId: kanbanScope.spaceId, next, began: kanban },
      async () => {
        // Others may have changed the columns while the user was asked.
        const isStored = await changeColumns(next, 'board.saveColumnOrderFailed', kanban)
        if (isStored) andThen?.()
      },
    )
}

// Before the column of what is done: the project's own, where one is open that leaves some out. Answers its id.
export function addColumn(label: string, projectId: string | null): string {
  const { kanban, kanbanColumnsByProject } = useAppStore.getState()
  const { columns } = kanban
  const column = {
    id: createKanbanColumnId(),
    label,
    color: PROJECT_COLORS[columns.length % PROJECT_COLORS.length] ?? '#6366f1',
    icon: 'CircleDot',
  }
  const selection = resolveSelectedColumnIds(projectId && kanbanColumnsByProject[projectId])
  const isNarrowed = selection.length > 0 && !isSelectionFailSafe(kanban, selection)
  const doneId = applySelectedColumns(kanban, isNarrowed ? selection : null).columns.at(-1)?.id
  const at = columns.findIndex(each => each.id === doneId)
  editColumns({ columns: columns.toSpliced(at, 0, column) }, () => {
    if (projectId && isNarrowed)
      void saveProjectColumns(projectId, [...selection, column.id], selection)
  })
  return column.id
}

// What a project shows of the set.
export function selectionOf(projectId: string) {
  const { kanban, kanbanColumnsByProject } = useAppStore.getState()
  const stored = resolveSelectedColumnIds(kanbanColumnsByProject[projectId])
  const isFailSafe = isSelectionFailSafe(kanban, stored)
  const isOnly = applySelectedColumns(kanban, stored).columns.length <= 1
  const isIn = (columnId: string) => stored.length === 0 || stored.includes(columnId)
  return {
    stored,
    isFailSafe,
    isIn,
    // The board would be empty without it.
    isBlocked: (columnId: string) => isIn(columnId) && !isFailSafe && isOnly,
  }
}

export type ProjectSelection = ReturnType<typeof selectionOf>
