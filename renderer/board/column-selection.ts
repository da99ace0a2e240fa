/*
 * Changes which of its space's columns a project's board shows. toggleColumnSelected works out the
 * new list and hands it to useRemapConfirm, along with the callback that stores it.
 * saveProjectColumns sends the new list together with the one that the change began from, then has
 * the stored columns read back.
 */
import { resolveSelectedColumnIds } from '../../shared/projects/spaces'
import { useRemapConfirm } from '../projects'
import { useAppStore } from '../shell'
import { invoke, localizeIpcError, translateCached as t, useToastStore } from '../ui'
import { showStoredColumns } from './column-set-writer'

// A project's board can leave out some of its space's columns.

export function toggleColumnSelected(
  projectId: string,
  columnId: string,
  isSelected: boolean,
): void {
  const { kanban, kanbanColumnsByProject } = useAppStore.getState()
  const stored = resolveSelectedColumnIds(kanbanColumnsByProject[projectId])
  // Nothing stored stands for all columns: with a, b, c in the space, the first switching off of b
  // stores a, c.
  const current = stored.length > 0 ? stored : kanban.columns.map(column => column.id)
  // isSelected is the state before the toggle, so true takes the column out.
  const columns = isSelected ? current.filter(id => id !== columnId) : [...current, columnId]
  void useRemapConfirm
    .getState()
    .request({ kind: 'set-project-columns', projectId, columns, began: current }, () => {
      void saveProjectColumns(projectId, columns, current)
    })
}

// False: not stored, and the user was told why.
export async function saveProjectColumns(
  projectId: string,
  columns: readonly string[],
  // What the user has changed.
  began: readonly string[],
): Promise<boolean> {
  const of = (selection: readonly string[]) => ({
    kanbanColumnsByProject: { [projectId]: resolveSelectedColumnIds(selection) },
  })
  try {
    await invoke('settings:save', { ...of(columns), began: of(began) })
  } catch (error) {
    const message = localizeIpcError(error, t('item.boardUpdateFailed'))
    useToastStore.getState().push(message, 'error')
    return false
  }
  // The store keeps the old selection up to here, so a failed save has nothing to take back.
  await showStoredColumns()
  return true
}
