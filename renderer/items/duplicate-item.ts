import type { PayloadOf } from '../../shared/channels/channel'
import type { itemChannels } from '../../shared/channels/items'
import type { Item } from '../../shared/records'
import { flushPendingEditorSaves } from '../shell'
import { invoke, localizeIpcError, translateCached as t, useToastStore } from '../ui'
import { useItemsStore } from './store/items-store'

type Schedule = PayloadOf<(typeof itemChannels)['items:duplicate']>['schedule']

// Null: there is no copy, and the user was told why.
export async function duplicateItem(id: string, schedule?: Schedule): Promise<Item | null> {
  const toast = useToastStore.getState().push
  // The backend copies what it holds: what was typed last has to be there first.
  if (!(await flushPendingEditorSaves().catch(() => false))) {
    toast(t('itemDuplicate.blockedUnsaved'), 'error')
    return null
  }
  try {
    const copy = await invoke('items:duplicate', { id, ...(schedule && { schedule }) })
    useItemsStore.getState().updateLocal(copy)
    toast(t('itemDuplicate.created', { title: copy.title }), 'info')
    return copy
  } catch (error) {
    toast(localizeIpcError(error, t('itemDuplicate.failed')), 'error')
    return null
  }
}
