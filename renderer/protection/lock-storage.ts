import { useAppStore } from '../shell'
import { invoke, translateCached as t, useToastStore } from '../ui'
import { saveAllTyped } from '../workspace'
import { refusalText } from './dialog-parts'

const toast = useToastStore.getState().push

// Locks the store at the user's wish, once everything he typed is stored. The unlock screen
// comes with the event that follows.
export async function lockStorageAfterFlush(): Promise<void> {
  try {
    const { protection } = await invoke('storage:status')
    if (protection === 'unknown') {
      toast(t('palette.storageLockStatusUnknown'), 'error')
    } else if (protection === 'unprotected') {
      toast(t('palette.nothingToLock'), 'warn')
    } else if (await saveAllTyped()) {
      await invoke('storage:lock')
    } else {
      toast(t('palette.storageLockBlockedUnsaved'), 'error')
    }
  } catch (error) {
    // A lock ends the connection of each window, and so at times comes before its answer.
    if (useAppStore.getState().storageLocked) return
    toast(refusalText(error, t('palette.lockFailed')), 'error')
  }
}
