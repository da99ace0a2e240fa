/*
 * Offers a backup at the press of a button, opens the backup folder, and tells when the last
 * backup was made, how much space is used and why the last one failed. The texts come from a
 * status that is read on mount and again after each attempt. The busy flag spans both the backup
 * and that second read, so the button is free again only when the texts are up to date.
 */
import { useEffect, useState } from 'react'
import type { BackupStatus } from '../../../shared/channels/backup'
import { formatRelativeToNow } from '../../../shared/schedule/days'
import { Button, invoke, useLocaleTag, useT, useToastStore } from '../../ui'
import { EnvStatusLine, Hint } from '../widgets'
import {
  BUTTON_CLASS,
  backupFailureReason,
  failureText,
  formatBackupMegabytes,
} from './backup-texts'

export function BackupActionsRow() {
  const t = useT()
  const localeTag = useLocaleTag()
  const toast = useToastStore(state => state.push)
  const { status, readStatus } = useBackupStatus()
  const [isBusy, setBusy] = useState(false)

  // Success and failure both go on to the status read, since the status carries the last backup as
  // well as the last failure.
  async function backUp() {
    setBusy(true)
    try {
      const { filePath } = await invoke('backup:run-now')
      toast(t('captureBackup.backupSaved', { path: filePath }))
    } catch (error) {
      toast(failureText(error, t('captureBackup.backupError')), 'error')
    }
    // Must not throw, or the button would stay disabled. That holds because readStatus catches its
    // own errors.
    await readStatus()
    setBusy(false)
  }

  // Shown independently of the last backup: both can be present, for example when an earlier
  // backup worked and a later one didn't.
  const lastFailure = status?.lastFailure
  return (
    <div>
      <div className="flex flex-wrap items-center gap-x-3 gap-y-1.5">
        <Button
          variant="outline"
          size="sm"
          className={BUTTON_CLASS}
          disabled={isBusy}
          onClick={() => void backUp()}
        >
          {isBusy ? t('captureBackup.backingUp') : t('captureBackup.backupNow')}
        </Button>
        <Button
          variant="text"
          size="sm"
          className="text-chrome-sm"
          onClick={() => void invoke('backup:open-dir').catch(() => {})}
        >
          {t('captureBackup.openFolder')}
        </Button>
      </div>
      {status && (
        <Hint className="mt-1.5 flex flex-wrap gap-x-3 tabular-nums">
          <span>
            {status.lastBackupAt
              ? t('captureBackup.lastBackup', {
                  when: formatRelativeToNow(status.lastBackupAt, localeTag),
                })
              : t('captureBackup.noBackupsYet')}
          </span>
          <span>{usageText()}</span>
        </Hint>
      )}
      {lastFailure && (
        <div role="alert" className="mt-1.5">
          <EnvStatusLine tone="error">
            {t('backupFailure.prefix', {
              when: formatRelativeToNow(lastFailure.at, localeTag),
              reason: backupFailureReason(t, lastFailure),
            })}
          </EnvStatusLine>
        </div>
      )}
    </div>
  )

  // Tests status again although the caller has done so, as TypeScript doesn't carry that check
  // into a function declaration. Missing usage is said to be unknown. A count of zero gives no
  // text, so no size is given for backups that aren't there.
  function usageText(): string {
    if (!status?.usage) return t('captureBackup.usageUnknown')
    const { count, bytes } = status.usage
    return count > 0 ? t('captureBackup.usage', { count, size: formatBackupMegabytes(bytes) }) : ''
  }
}

// Null: not known. Then nothing is said of backups, least of all that there are none.
function useBackupStatus() {
  // Null before the first answer and after a failed read alike; the lines that depend on it are
  // then left out.
  const [status, setStatus] = useState<BackupStatus | null>(null)
  async function readStatus() {
    try {
      setStatus(await invoke('backup:status'))
    } catch (error) {
      // Drops the earlier status too, so that old figures aren't shown as if they had just been
      // read.
      setStatus(null)
      // Without a message there is nothing useful to show, so the toast is left out.
      const message = error instanceof Error ? error.message : ''
      if (message) useToastStore.getState().push(message, 'error')
    }
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each visit
  useEffect(() => void readStatus(), [])
  return { status, readStatus }
}
