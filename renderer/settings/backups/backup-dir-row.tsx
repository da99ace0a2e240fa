/*
 * Lets the user pick a folder for backups or go back to the default one. Picking yields a token
 * and a path: the token goes to the backend, the path is for display. The parent learns of the new
 * folder only when the backend has agreed, so the folder shown stays the old one after a refusal.
 */
import { useState } from 'react'
import { Button, invoke, useT } from '../../ui'
import { EnvStatusLine, Field, Hint } from '../widgets'
import { BUTTON_CLASS } from './backup-texts'

interface BackupDirRowProps {
  // None: the program's own folder.
  dir: string | undefined
  // Once the backend has taken it.
  onChange(dir: string | undefined): void
}

export function BackupDirRow({ dir, onChange }: BackupDirRowProps) {
  const t = useT()
  const [hasFailed, setFailed] = useState(false)

  async function choose() {
    // A failed call is treated like an empty answer: nothing is sent and the folder stays as it
    // was.
    const picked = await invoke('backup:pick-dir').catch(() => null)
    if (picked) await set(picked.token, picked.dir)
  }

  // A null token asks for the default folder. Then next is left undefined, which is how the parent
  // knows that no folder of its own is set.
  async function set(token: string | null, next?: string) {
    // A rejected call is turned into ok: false, so a refusal and a broken call lead to the same
    // alert.
    const { ok } = await invoke('backup:set-dir', { token }).catch(() => ({ ok: false }))
    // Set on success too, which takes away the alert of an earlier attempt.
    setFailed(!ok)
    if (ok) onChange(next)
  }

  return (
    <Field label={t('captureBackup.backupDir')}>
      <div className="flex flex-wrap items-center gap-x-3 gap-y-1.5">
        <Button variant="outline" size="sm" className={BUTTON_CLASS} onClick={() => void choose()}>
          {t('captureBackup.pickDir')}
        </Button>
        {dir && (
          <Button
            variant="text"
            size="sm"
            className="text-chrome-sm"
            onClick={() => void set(null)}
          >
            {t('captureBackup.resetDir')}
          </Button>
        )}
        <Hint className="min-w-0 wrap-anywhere">{dir || t('captureBackup.backupDirDefault')}</Hint>
      </div>
      {hasFailed && (
        <div role="alert" className="mt-1.5">
          <EnvStatusLine tone="error">{t('captureBackup.backupDirFailed')}</EnvStatusLine>
        </div>
      )}
    </Field>
  )
}
