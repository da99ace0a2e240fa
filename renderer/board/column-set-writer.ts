import { type KanbanSettings, sanitizeKanbanSettingsForSave } from '../../shared/board/columns'
import { mergeChanges } from '../../shared/merging/merge-changes'
import type { MessageKey } from '../../shared/messages'
import { Turns } from '../../shared/turns'
import { useAppStore } from '../shell'
import { invoke, passUndo, translateCached as t, useToastStore } from '../ui'

// The changes of columns are stored one after the other. Each says what it changed the set from, so
// that the columns of another window stay.

const writes = new Turns()
let waiting = 0

// Shows the set at once. `began`: what the user changed. False: it couldn't be stored, and the
// stored one comes back.
export async function changeColumns(
  next: KanbanSettings,
  failure: MessageKey,
  began = useAppStore.getState().kanban,
): Promise<boolean> {
  passUndo()
  const { kanban, kanbanScope, setKanban } = useAppStore.getState()
  const set = sanitizeKanbanSettingsForSave(next)
  setKanban(mergeChanges({ began, mine: set, stored: kanban }))
  if (!kanbanScope) return true
  const { spaceId } = kanbanScope
  const of = (columns: KanbanSettings) => ({ kanbanBySpace: { [spaceId]: columns } })
  waiting += 1
  useAppStore.setState({ isSavingColumns: true })
  const write = writes.take(() =>
    invoke('settings:save', { ...of(set), began: of(sanitizeKanbanSettingsForSave(began)) }),
  )
  const isStored = await write.then(
    () => true,
    () => false,
  )
  waiting -= 1
  if (!isStored) useToastStore.getState().push(t(failure), 'warn')
  // While others wait, the window would go back to this set for a moment, and change it instead.
  if (waiting === 0) await showStoredColumns()
  return isStored
}

export async function showStoredColumns(): Promise<void> {
  const settings = await invoke('settings:get').catch(() => null)
  if (waiting > 0) return
  useAppStore.setState({ isSavingColumns: false })
  if (!settings) return
  const { kanbanBySpace, kanbanColumnsByProject } = settings
  useAppStore.getState().setKanbanTaxonomy({ ...kanbanBySpace }, { ...kanbanColumnsByProject })
}

export async function flushColumnWrites(): Promise<void> {
  await writes.ended()
}
