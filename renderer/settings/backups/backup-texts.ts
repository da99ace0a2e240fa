import type { BackupFailure } from '../../../shared/channels/backup'
import type { Translate } from '../../../shared/translate'
import { decimalText } from '../../ui'

// Of the buttons that stand in rows.
export const BUTTON_CLASS = 'px-2.5 text-chrome-sm'

const MEGABYTE = 1024 * 1024

// Any backup takes at least as much as can be shown.
export function formatBackupMegabytes(bytes: number): string {
  const megabytes = bytes / MEGABYTE
  return decimalText(Math.max(0.1, megabytes), megabytes < 10 ? 1 : 0)
}

export function backupFailureReason(t: Translate, { reason, count = 0 }: BackupFailure): string {
  switch (reason) {
    case 'attachments-not-encrypted':
      return t('backupFailure.attachmentsNotEncrypted', { count })
    case 'attachments-scan-failed':
      return t('backupFailure.attachmentsScanFailed')
    case 'vault-locked':
      return t('backupFailure.vaultLocked')
    case 'snapshot-busy':
      return t('backupFailure.snapshotBusy')
    case 'dest-unwritable':
      return t('backupFailure.destUnwritable')
    case 'dest-away':
      return t('backupFailure.destAway')
    case 'store-damaged':
      return t('backupFailure.storeDamaged')
    case 'unknown':
      return t('backupFailure.unknown')
  }
}

// The backend gives reasons in the user's language, and none for its own faults.
export function failureText(error: unknown, fallback: string): string {
  return (error instanceof Error && error.message) || fallback
}
