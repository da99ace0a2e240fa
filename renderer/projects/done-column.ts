import { useMemo } from 'react'
import { getLastColumnId, type KanbanSettings } from '../../shared/board/columns'
import { applySelectedColumns, type KanbanColumnsByProject } from '../../shared/projects/spaces'
import { useAppStore } from '../shell'

export interface ColumnSources {
  kanban: KanbanSettings
  kanbanColumnsByProject: KanbanColumnsByProject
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

export function useProjectDoneColumn(): (projectId: string | null | undefined) => string {
  const kanban = useAppStore(state => state.kanban)
  const kanbanColumnsByProject = useAppStore(state => state.kanbanColumnsByProject)
  return useMemo(
    () => projectDoneColumns({ kanban, kanbanColumnsByProject }),
    [kanban, kanbanColumnsByProject],
  )
}
