import type { storageChannels } from '../../shared/channels/storage'
import type { HandlersOf } from '../context'
import { UserError } from '../errors'

const notYet = () => {
  throw new UserError('Защита хранилища ещё не готова')
}

export const storageHandlers: HandlersOf<typeof storageChannels> = {
  // The program ends when it can't open its store, so whoever asks finds it open.
  'storage:status': (_payload, { protection }) => ({
    protection: protection.isProtected() ? 'protected' : 'unprotected',
    locked: false,
    hasRecovery: false,
    safeStorageAvailable: false,
  }),
  'storage:protect': notYet,
  'storage:change-password': notYet,
  'storage:setup-recovery': notYet,
  'storage:unprotect': notYet,
  'storage:lock': notYet,
  'storage:unlock': notYet,
  'storage:unlock-recovery': notYet,
}
