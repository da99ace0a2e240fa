import { z } from 'zod'
import { request } from './channel'

export interface StorageStatus {
  // Unknown: the database file can't be read.
  protection: 'protected' | 'unprotected' | 'unknown'
  // Protected and not open.
  locked: boolean
  // A phrase opens it.
  hasRecovery: boolean
  // The user has said that he wrote the phrase down.
  isRecoverySaved: boolean
  // The keys to language models lie encrypted, not in a plain file.
  safeStorageAvailable: boolean
  // Of the last encryption of attachments; absent: there was none.
  attachments?: AttachmentsEncryptionOutcome
}

export interface AttachmentsEncryptionProgress {
  done: number
  total: number
  failed: number
}

export interface AttachmentsEncryptionOutcome {
  status: 'done' | 'scan-failed' | 'busy' | 'no-key'
  failed: number
}

// As typed, never trimmed.
const password = z.string()

export const storageChannels = {
  'storage:status': request().answers<StorageStatus>(),
  // `backupPath`: the unencrypted copy that was made before. The phrase is never given again.
  'storage:protect': request(z.object({ password, trustDevice: z.boolean() })).answers<{
    backupPath: string
    recoveryPhrase: string
  }>(),
  'storage:change-password': request(
    z.object({ current: password, next: password }),
  ).answers<void>(),
  'storage:setup-recovery': request(z.object({ password })).answers<{ phrase: string }>(),
  // The phrase that was shown last is written down. Until then the one before counts too.
  'storage:confirm-recovery': request().answers<void>(),
  // For the one thing that was refused by `OWNER_WANTED`.
  'storage:confirm-owner': request(z.object({ password })).answers<void>(),
  'storage:unprotect': request(z.object({ password })).answers<void>(),
  // Resolves after `storage:locked` went out.
  'storage:lock': request().answers<void>(),
  // The bridge says so by itself, at most every half minute.
  'storage:input': request().answers<void>(),
  'storage:unlock': request(z.object({ password })).answers<void>(),
  'storage:unlock-recovery': request(
    z.object({ phrase: z.string(), newPassword: password }),
  ).answers<void>(),
}

export interface StorageEvents {
  // `goesOn`: the windows only hide what is there, and what they wait for comes to its end.
  'storage:locked': { goesOn: true } | undefined
  // In another browser. The program's own window alone hears it, and opens too.
  'storage:unlocked': undefined
  'storage:attachments-progress': AttachmentsEncryptionProgress
  'storage:attachments-outcome': AttachmentsEncryptionOutcome
}
