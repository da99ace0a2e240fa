import {
  type KanbanColumnsByProject,
  normalizeSelectionGesture,
  resolveSelectedColumnIds,
} from '../../shared/projects/spaces'
import { useRemapConfirm } from '../projects'
import { useAppStore } from '../shell'
import { invoke, localizeIpcError, translateCached as t, useToastStore } from '../ui'

// A project's board can leave out some of its space's columns.

export function toggleColumnSelected(
  projectId: string,
  columnId: string,
  isSelected: boolean,
): void {
  const { kanban, kanbanColumnsByProject } = useAppStore.getState()
  const stored = resolveSelectedColumnIds(kanbanColumnsByProject[projectId])
  const current = stored.length > 0 ? stored : kanban.columns.map(column => column.id)
  const columns = isSelected ? current.filter(id => id !== columnId) : [...current, columnId]
  void useRemapConfirm
    .getState()
    .request({ kind: 'set-project-columns', projectId, columns }, () => {
      void saveProjectColumns(projectId, columns)
    })
}

// False: not stored, and the user was told why.
export async function saveProjectColumns(
  projectId: string,
  columns: readonly string[],
): Promise<boolean> {
  const { kanban, kanbanBySpace, kanbanColumnsByProject } = useAppStore.getState()
  const ids = resolveSelectedColumnIds(columns)
  try {
    await invoke('settings:save', { kanbanColumnsByProject: { [projectId]: ids } })
  } catch (error) {
    const message = localizeIpcError(error, t('item.boardUpdateFailed'))
    useToastStore.getState().push(message, 'error')
    return false
  }
  const { [projectId]: _old, ...others } = kanbanColumnsByProject
  const kept = normalizeSelectionGesture(kanban, ids)
  const next: KanbanColumnsByProject = kept.length > 0 ? { ...others, [projectId]: kept } : others
  useAppStore.getState().setKanbanTaxonomy(kanbanBySpace, next)
  return true
}
