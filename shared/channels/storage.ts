import { request } from './channel'

export interface StorageStatus {
  // Unknown: the database file can't be read.
  protection: 'protected' | 'unprotected' | 'unknown'
  // Protected and not open.
  locked: boolean
  hasRecovery: boolean
  // The system's key store works, so that secrets need not lie in a plain file.
  safeStorageAvailable: boolean
  // Of the last encryption of attachments; absent: there was none.
  attachments?: AttachmentsEncryptionOutcome
}

export interface AttachmentsEncryptionOutcome {
  status: 'done' | 'scan-failed' | 'busy' | 'no-key'
  failed: number
}

export const storageChannels = {
  'storage:status': request().answers<StorageStatus>(),
}

export interface StorageEvents {
  'storage:locked': undefined
}
