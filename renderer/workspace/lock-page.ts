import type { MessageKey } from '../../shared/messages'
import { invoke, translateCached as t, useToastStore } from '../ui'
import { hideLockedTab, useItemLockStore } from './item-lock-store'
import { saveTab } from './save/tab-save'

const toast = useToastStore.getState().push

// Never over unsaved text: behind the lock it could not be stored any more.
export async function lockPage(
  id: string,
  failure: MessageKey = 'palette.lockFailed',
): Promise<void> {
  const isSaved = await saveTab(id).catch(error => {
    console.error('[замок страницы] досейв отклонился:', error)
    return false
  })
  if (!isSaved) {
    toast(t('palette.lockBlockedUnsaved'), 'error')
    return
  }
  try {
    await invoke('items:lock', { id })
  } catch (error) {
    // The backend says it in the user's language.
    toast((error instanceof Error && error.message) || t(failure), 'error')
    return
  }
  useItemLockStore.getState().forget(id)
  // Somebody may have typed on meanwhile.
  hideLockedTab(id)
  toast(t('palette.pageLocked'), 'info')
}
