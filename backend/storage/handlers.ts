/*
 * Answers requests about how the store is protected: its state, password, recovery phrase and
 * lock. The keyring and the store lock do the work; here input is checked first, and a failed
 * attempt becomes an error for the user. Asking for the status of an unprotected store also seals
 * the keys, so that request is more than a read.
 */
import type { StorageStatus, storageChannels } from '../../shared/channels/storage'
import type { Context, HandlersOf } from '../context'
import { UserError } from '../errors'
import { protectChoice } from '../sync/service/chosen-storage'
import { protectStore, requireLongEnough, unprotectStore } from './encrypting'

export const storageHandlers: HandlersOf<typeof storageChannels> = {
  'storage:status': (_payload, context) => {
    const { keyring, log, settings } = context
    if (keyring.isProtected()) return readStatus(context, true)
    // Read before sealKeys(), which runs at once up to its first await and may already change
    // this.
    const isFirst = !settings.keySeal.hasBegun
    // The first answer goes out without waiting for this promise, so a failure has to be caught
    // here or nobody would handle it. That answer says false for the time being; later ones carry
    // the result.
    const canSeal = sealKeys(context).catch(error => {
      log.error('key store', error)
      return false
    })
    // With it the window begins, which must not wait for the desktop.
    return isFirst ? readStatus(context, false) : canSeal.then(safe => readStatus(context, safe))
  },
  'storage:protect': (payload, context) => protectStore(context, payload),
  'storage:unprotect': ({ password }, context) => unprotectStore(context, password),

  'storage:change-password': async ({ current, next }, context) => {
    requireLongEnough(next)
    const isChanged = await context.keyring.changePassword(current, next)
    if (!isChanged) throw new UserError('storage.wrongPassword')
  },

  'storage:setup-recovery': async (_payload, context) => {
    const { keyring, settings } = context
    if (!keyring.isProtected()) throw new UserError('storage.notProtected')
    return { phrase: await keyring.changePhrase(settings.onDevice().uiLocale) }
  },

  'storage:lock': (_payload, { storeLock }) => storeLock.lock(),

  'storage:input': (_payload, { idleLock, sync }) => {
    idleLock.heardInput()
    sync.heardInput()
  },

  'storage:unlock': ({ password }, { keyring, storeLock }) =>
    storeLock.unlock(() => keyring.openByPassword(password), 'storage.wrongPassword'),

  'storage:unlock-recovery': async ({ phrase, newPassword }, { keyring, storeLock }) => {
    // The new password goes along with the phrase into one step, so its length must be settled
    // before the unlocking begins.
    requireLongEnough(newPassword)
    await storeLock.unlock(() => keyring.openByPhrase(phrase, newPassword), 'storage.wrongPhrase')
  },
}

async function sealKeys(context: Context): Promise<boolean> {
  const { emit, settings } = context
  // Held from before the sealing, to tell afterwards whether the settings carry another value.
  const { llm } = settings.onDevice()
  // If this throws, the two steps below are skipped, and the status request logs it and takes it
  // as false.
  const canSeal = await settings.sealKeys()
  protectChoice(context)
  if (settings.onDevice().llm !== llm) emit('settings:llm-changed', undefined)
  return canSeal
}

// `keepsSecrets`: in the encrypted store, or by the system.
function readStatus(
  { attachmentEncryption, keyring, store, storeLock }: Context,
  keepsSecrets: boolean,
): StorageStatus {
  // Without an outcome the answer has no attachments field at all.
  const attachments = attachmentEncryption.outcome
  return {
    // The program ends when it can't read its store, so whoever asks finds out.
    protection: keyring.isProtected() ? 'protected' : 'unprotected',
    locked: store.isLocked || storeLock.curtain.isDown,
    hasRecovery: keyring.hasPhrase,
    safeStorageAvailable: keepsSecrets,
    ...(attachments && { attachments }),
  }
}
