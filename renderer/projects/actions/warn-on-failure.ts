import type { MessageKey } from '../../../shared/messages'
import { localizeIpcError, translateCached as t, useToastStore } from '../../ui'

// For drags and move dialogs: the user is told, and whoever asked puts back what it showed.
export async function warnOnFailure(
  fallback: MessageKey,
  change: () => Promise<void>,
): Promise<void> {
  try {
    await change()
  } catch (error) {
    useToastStore.getState().push(localizeIpcError(error, t(fallback)), 'warn')
    throw error
  }
}
