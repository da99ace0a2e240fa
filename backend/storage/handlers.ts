import type { storageChannels } from '../../shared/channels/storage'
import type { HandlersOf } from '../context'

export const storageHandlers: HandlersOf<typeof storageChannels> = {
  // The program ends when it can't open its store, so whoever asks finds it open.
  'storage:status': (_payload, { protection }) => ({
    protection: protection.isProtected() ? 'protected' : 'unprotected',
    locked: false,
    hasRecovery: false,
    safeStorageAvailable: false,
  }),
}
