/*
 * Carries out the user's decision on one conflict: sends it to the backend, takes the conflict off
 * the list and tells the outcome in a toast. Keeping the current text or both is a plain request.
 * Taking the incoming one runs inside replaceStored, which gets the request as a callback that
 * answers with the new text of the page.
 */
import type { PayloadOf } from '../../../shared/channels/channel'
import type { SyncConflict, syncChannels } from '../../../shared/channels/sync'
import type { MessageKey } from '../../../shared/messages'
import type { Item } from '../../../shared/records'
import { invoke, localizeIpcError, translateCached, useToastStore } from '../../ui'
import { replaceStored } from '../../versions'
import { tabOf, useEditorStore } from '../../workspace'
import { useSyncConflictStore } from './conflict-store'

export type ConflictAction = PayloadOf<(typeof syncChannels)['sync:resolve-conflict']>['action']

const DONE: Record<ConflictAction, MessageKey> = {
  'keep-current': 'syncConflict.toastKeptCurrent',
  'take-incoming': 'syncConflict.toastTookIncoming',
  'keep-both': 'syncConflict.toastKeptBoth',
}

// The user is told how it went.
export async function resolveConflict(
  { itemId, versionId }: Pick<SyncConflict, 'itemId' | 'versionId'>,
  action: ConflictAction,
): Promise<void> {
  const toast = useToastStore.getState().push
  // Tells a failed decision from trouble after it. Once the request is answered the decision
  // stands, so a later error neither keeps the conflict in the list nor shows a failure.
  let isResolved = false
  const resolve = async () => {
    await invoke('sync:resolve-conflict', { versionId, action })
    isResolved = true
  }
  try {
    if (action === 'take-incoming') {
      await replaceStored(itemId, async () => {
        await resolve()
        return textOfOpenPage(itemId)
      })
    } else await resolve()
  } catch (error) {
    if (!isResolved) {
      toast(localizeIpcError(error, translateCached('syncConflict.resolveFailed')), 'error')
    }
  }
  if (!isResolved) return
  useSyncConflictStore.getState().remove(versionId)
  toast(translateCached(DONE[action]))
}

// Null: nothing shows it, or it can't be read. The next refresh brings what there is.
async function textOfOpenPage(id: string): Promise<Item | null> {
  if (!tabOf(useEditorStore.getState(), id)) return null
  const item = await invoke('items:get', { id }).catch(() => null)
  // A locked page with a null body is one whose text can't be read; it must not be passed on as
  // the new text.
  const isHidden = item?.locked && item.body === null
  return isHidden ? null : item
}
