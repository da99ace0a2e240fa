import type { AttachedFile } from '../../shared/channels/files'
import { invoke, localizeIpcError, translateCached as t, useToastStore } from '../ui'

// What both the chip in a page and the strip below it ask for. Failures are told here.

export async function openAttachedFile(fileId: string, itemId: string): Promise<void> {
  const toast = useToastStore.getState().push
  try {
    const { linkChanged, openedCopy: name } = await invoke('files:open', { fileId, itemId })
    if (linkChanged) toast(t('plainPageAttachments.linkChanged'))
    if (name) toast(t('plainPageAttachments.openedCopy', { name }))
  } catch (error) {
    toast(localizeIpcError(error, t('plainPageAttachments.openFailed')), 'error')
  }
}

// Null: the user cancelled, or it failed.
export async function relinkAttachedFile(
  fileId: string,
  itemId: string,
): Promise<AttachedFile | null> {
  try {
    return await invoke('files:relink', { fileId, itemId })
  } catch (error) {
    const message = localizeIpcError(error, t('plainPageAttachments.relinkFailed'))
    useToastStore.getState().push(message, 'error')
    return null
  }
}
