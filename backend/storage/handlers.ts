import type { StorageStatus, storageChannels } from '../../shared/channels/storage'
import type { Context, HandlersOf } from '../context'
import { UserError } from '../errors'
import { protectStore, requireLongEnough, unprotectStore, WRONG_PASSWORD } from './encrypting'

export const storageHandlers: HandlersOf<typeof storageChannels> = {
  'storage:status': (_payload, context) => readStatus(context),
  'storage:protect': (payload, context) => protectStore(context, payload),
  'storage:unprotect': ({ password }, context) => unprotectStore(context, password),

  'storage:change-password': async ({ current, next }, { keyring }) => {
    requireLongEnough(next)
    if (!(await keyring.changePassword(current, next))) throw new UserError(WRONG_PASSWORD)
  },

  'storage:setup-recovery': async (_payload, { keyring, settings }) => {
    if (!keyring.isProtected()) throw new UserError('Хранилище не защищено паролем')
    return { phrase: await keyring.changePhrase(settings.onDevice().uiLocale) }
  },

  'storage:lock': (_payload, context) => context.storeLock.lock(context),

  'storage:input': (_payload, { storeLock }) => storeLock.work.heardInput(),

  'storage:unlock': ({ password }, context) =>
    context.storeLock.unlock(
      context,
      () => context.keyring.openByPassword(password),
      WRONG_PASSWORD,
    ),

  'storage:unlock-recovery': async ({ phrase, newPassword }, context) => {
    requireLongEnough(newPassword)
    await context.storeLock.unlock(
      context,
      () => context.keyring.openByPhrase(phrase, newPassword),
      'Фраза восстановления не подошла',
    )
  },
}

function readStatus({ attachmentEncryption, keyring, store }: Context): StorageStatus {
  const attachments = attachmentEncryption.outcome
  return {
    // The program ends when it can't read its store, so whoever asks finds out.
    protection: keyring.isProtected() ? 'protected' : 'unprotected',
    locked: store.isLocked,
    hasRecovery: keyring.hasPhrase,
    safeStorageAvailable: keyring.isProtected(),
    ...(attachments && { attachments }),
  }
}
