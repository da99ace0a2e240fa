/*
 * Answers the storage requests of the windows: how the store stands, setting, changing and
 * removing its password, recovery by phrase, locking and unlocking. The work itself is done by the
 * keyring, the store lock and the functions that recode the store. The handlers check what comes
 * in, turn a refused password into a `UserError` that the window can show, and start what has to
 * follow a success.
 */
import type { StorageStatus, storageChannels } from '../../shared/channels/storage'
import type { ExitFlush } from '../app/exit-flush'
import type { Backups } from '../backup/backups'
import type { Basis, HandlersOf, Sender } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import type { AttachmentEncryption } from '../blobs/encryption'
import { UserError } from '../errors'
import type { Imports } from '../import/imports'
import type { Keyring } from '../keys/keyring'
import type { Navigation } from '../navigate/navigation'
import type { Search } from '../search/search'
import type { Followers } from '../store/followers'
import { protectChoice } from '../sync/service/chosen-storage'
import type { Sync } from '../sync/service/sync'
import { protectStore, requireLongEnough, unprotectStore } from './encrypting'
import type { IdleLock } from './idle-lock'
import type { StoreLock } from './store-lock'

/**
 * Wider than what the handlers use themselves, because `protectStore` and `unprotectStore` are
 * given the whole context.
 */
type Needs = Basis & {
  attachmentEncryption: AttachmentEncryption
  backups: Backups
  blobs: BlobFiles
  exitFlush: ExitFlush
  followers: Followers
  idleLock: IdleLock
  imports: Imports
  keyring: Keyring
  navigation: Navigation
  search: Search
  storeLock: StoreLock
  sync: Sync
}

export const storageHandlers: HandlersOf<typeof storageChannels, Needs> = {
  'storage:status': (_payload, context) => {
    const { keyring, log, settings } = context
    // With a password the secrets lie in the encrypted store, so the system's key store isn't
    // asked at all.
    if (keyring.isProtected()) return readStatus(context, true)
    // Read before `sealKeys` is called, so that it tells whether an earlier request had begun the
    // sealing.
    const isFirst = !settings.keySeal.hasBegun
    // A failure is logged and counts as false. The promise therefore never rejects, not even when
    // the first answer leaves it behind without waiting.
    const canSeal = sealKeys(context).catch(error => {
      log.error('key store', error)
      // The first answer says that the system keeps no secrets, whatever the sealing comes to.
      // Later ones wait for the real result.
      return false
    })
    // With it the window begins, which must not wait for the desktop.
    return isFirst ? readStatus(context, false) : canSeal.then(safe => readStatus(context, safe))
  },
  'storage:protect': (payload, context) => protectStore(context, payload),
  'storage:unprotect': ({ password }, context) => unprotectStore(context, password),

  'storage:change-password': async ({ current, next }, context) => {
    // Checked before the keyring is asked, so a new password that is too short is refused even
    // when the current one is right.
    requireLongEnough(next)
    const isChanged = await context.keyring.changePassword(current, next)
    if (!isChanged) throw new UserError('storage.wrongPassword')
    // Not awaited: the password has changed already, and the window gets its answer before the
    // backups are through.
    void context.backups.protectImages()
  },

  'storage:setup-recovery': async ({ password }, { keyring, settings }) => {
    // Without this, a store that has no password would be reported as a wrong password.
    if (!keyring.isProtected()) throw new UserError('storage.notProtected')
    const phrase = await keyring.makePhrase(password, settings.onDevice().uiLocale)
    if (phrase === null) throw new UserError('storage.wrongPassword')
    return { phrase }
  },
  'storage:confirm-recovery': (_payload, { backups, keyring }) => {
    keyring.confirmPhrase()
    void backups.protectImages()
  },

  'storage:confirm-owner': async ({ password }, { keyring }) => {
    if (!(await keyring.confirmOwner(password))) throw new UserError('storage.wrongPassword')
  },

  'storage:lock': (_payload, { storeLock }) => storeLock.lock(),

  'storage:input': (_payload, { idleLock, sync }) => {
    // Moves the moment from which `IdleLock` counts the idle minutes. Locked windows may send this
    // as well.
    idleLock.heardInput()
    sync.heardInput()
  },

  'storage:unlock': async ({ password }, context, sender) => {
    const { keyring, storeLock } = context
    // Throws when the store stays locked, so the other window is told only after a real unlocking.
    await storeLock.unlock(() => keyring.openByPassword(password), 'storage.wrongPassword')
    openOwnWindow(context, sender)
  },

  'storage:unlock-recovery': async ({ phrase, newPassword }, context, sender) => {
    const { keyring, storeLock } = context
    requireLongEnough(newPassword)
    await storeLock.unlock(() => keyring.openByPhrase(phrase, newPassword), 'storage.wrongPhrase')
    openOwnWindow(context, sender)
  },
}

// Links, files and reminders go there. Behind its lock screen nobody would see them.
function openOwnWindow({ emit, navigation: { ownPage } }: Needs, sender: Sender): void {
  // A window that unlocked the store itself needs no message, and without an own page there is
  // nobody to tell.
  if (ownPage && ownPage !== sender.id) emit('storage:unlocked', undefined, ownPage)
}

async function sealKeys(context: Basis): Promise<boolean> {
  const { emit, settings } = context
  // Kept from before the sealing, because the windows are told only if `llm` is a different value
  // afterwards.
  const { llm } = settings.onDevice()
  const canSeal = await settings.sealKeys()
  protectChoice(context)
  if (settings.onDevice().llm !== llm) emit('settings:llm-changed', undefined)
  return canSeal
}

// `keepsSecrets`: in the encrypted store, or by the system.
function readStatus(
  { attachmentEncryption, keyring, store, storeLock }: Needs,
  keepsSecrets: boolean,
): StorageStatus {
  const attachments = attachmentEncryption.outcome
  // A curtain that is down already counts as locked, though the store may still be open behind it
  // while work finishes. The attachments' outcome is added only if there is one.
  return {
    // The program ends when it can't read its store, so whoever asks finds out.
    protection: keyring.isProtected() ? 'protected' : 'unprotected',
    locked: store.isLocked || storeLock.curtain.isDown,
    hasRecovery: keyring.hasPhrase,
    isRecoverySaved: keyring.isPhraseSaved,
    safeStorageAvailable: keepsSecrets,
    ...(attachments && { attachments }),
  }
}
