import { type KanbanSettings, sanitizeKanbanSettingsForSave } from '../../shared/board/columns'
import type { MessageKey } from '../../shared/messages'
import { useAppStore } from '../shell'
import { invoke, translateCached as t, useToastStore } from '../ui'

// The columns of a space are stored one set after the other. One that was changed again while it
// waited is passed over: each set is whole.

const newest = new Map<string, KanbanSettings>()
let lastWrite: Promise<unknown> = Promise.resolve()

async function saveEffectiveKanban(
  next: KanbanSettings,
  scope = useAppStore.getState().kanbanScope,
): Promise<void> {
  if (!scope) return
  const { spaceId } = scope
  const isNewest = () => newest.get(spaceId) === next
  newest.set(spaceId, next)
  const write = lastWrite.then(async () => {
    if (!isNewest()) return
    const sets = {
      ...useAppStore.getState().kanbanBySpace,
      [spaceId]: sanitizeKanbanSettingsForSave(next),
    }
    await invoke('settings:save', { kanbanBySpace: sets })
    // Else the window would go back to this one for a moment, and change it instead.
    if (isNewest()) useAppStore.getState().setKanbanTaxonomy(sets)
  })
  lastWrite = write.catch(() => {})
  await write
}

// Shows the set at once. False: it couldn't be stored, and the stored one comes back.
export async function changeColumns(next: KanbanSettings, failure: MessageKey): Promise<boolean> {
  const set = sanitizeKanbanSettingsForSave(next)
  const { setKanban, setKanbanTaxonomy } = useAppStore.getState()
  setKanban(set)
  try {
    await saveEffectiveKanban(set)
    return true
  } catch {
    useToastStore.getState().push(t(failure), 'warn')
    const settings = await invoke('settings:get').catch(() => null)
    if (settings) setKanbanTaxonomy({ ...settings.kanbanBySpace })
    return false
  }
}

export async function flushColumnWrites(): Promise<void> {
  await lastWrite
}
