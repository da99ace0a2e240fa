/*
 * Restores a backup in two steps: a file is picked and inspected, then the user confirms in a
 * dialog that fits its kind. The pending state links the two: it opens the dialog and decides its
 * texts, the password field and the word to type. The restore itself runs inside exchangeStore, to
 * which carryOut returns the messages to show. After a failure pending is kept, so the dialog
 * stays open for another try.
 */
import { useState } from 'react'
import type { PortableRestoreResult } from '../../../shared/channels/backup'
import type { Translate } from '../../../shared/translate'
import { PasswordField } from '../../protection'
import { exchangeStore, type Outcome } from '../../shell'
import { Button, ConfirmDialog, invoke, useT, useToastStore } from '../../ui'
import { DangerZone } from '../widgets'
import { BUTTON_CLASS, failureText } from './backup-texts'

/**
 * Applies to portable backups only: merge or replace. An image has no such choice.
 */
type RestoreMode = 'merge' | 'replace'

// What was chosen and waits for the user's word.
type PendingRestore = { zipPath: string } & (
  | { kind: 'image'; encrypted: boolean; hasRecovery: boolean }
  | { kind: 'portable'; mode: RestoreMode }
)

export function BackupRestoreZone() {
  const t = useT()
  const toast = useToastStore(state => state.push)
  const [pending, setPending] = useState<PendingRestore | null>(null)
  // Of an encrypted image: who can't open it must not lose the present store to it.
  const [secret, setSecret] = useState('')
  const [isRestoring, setRestoring] = useState(false)

  // Inspects the file before anything is asked, since its kind decides the questions. Without a
  // picked file, it ends silently.
  async function choose(mode: RestoreMode) {
    const picked = await invoke('backup:pick-restore').catch(() => null)
    if (!picked) return
    const { zipPath } = picked
    // Clears what was typed for an earlier file, so that it isn't sent with this one.
    setSecret('')
    try {
      const found = await invoke('backup:inspect', { zipPath })
      // The mode is dropped here: an image picked through the merge button is still confirmed as
      // destructive. The spread brings along kind, encrypted and hasRecovery.
      if (found.kind === 'image') setPending({ zipPath, ...found })
      else if (found.kind === 'portable') setPending({ zipPath, kind: 'portable', mode })
      else toast(t('captureBackup.notAZelkoraBackup'), 'error')
    } catch (error) {
      // A backup of a newer program, or one that was tampered with.
      toast(failureText(error, t('captureBackup.notAZelkoraBackup')), 'error')
    }
  }

  async function restore(chosen: PendingRestore) {
    setRestoring(true)
    try {
      await exchangeStore(() => carryOut(t, chosen, secret))
      // Reached only on success. A wrong password, for instance, would end in the catch and leave
      // the dialog and the typed secret in place.
      setPending(null)
    } catch (error) {
      toast(failureText(error, t('captureBackup.restoreError')), 'error')
    }
    setRestoring(false)
  }

  const needsSecret = pending?.kind === 'image' && pending.encrypted
  // Decides the dialog's warning look and whether a word must be typed. Merging a portable backup
  // is the one case that needs just a click.
  const isDestructive = pending?.kind === 'image' || pending?.mode === 'replace'
  return (
    <DangerZone
      title={t('captureBackup.restoreTitle')}
      hint={t('captureBackup.restoreHint')}
      className="mt-5"
    >
      <div className="flex flex-wrap gap-2">
        <Button
          variant="outline"
          size="sm"
          className={BUTTON_CLASS}
          onClick={() => void choose('merge')}
        >
          {t('captureBackup.restoreMerge')}
        </Button>
        <Button
          variant="destructiveOutline"
          size="sm"
          className={BUTTON_CLASS}
          onClick={() => void choose('replace')}
        >
          {t('captureBackup.restoreReplace')}
        </Button>
      </div>
      <ConfirmDialog
        open={pending !== null}
        {...confirmTexts(t, pending)}
        confirmLabel={t(
          isRestoring ? 'captureBackup.restoringLabel' : 'captureBackup.restoreConfirm',
        )}
        confirmDisabled={isRestoring}
        destructive={isDestructive}
        confirmWord={isDestructive ? t('captureBackup.confirmWord') : undefined}
        onConfirm={() => pending && void restore(pending)}
        onCancel={() => setPending(null)}
      >
        {needsSecret && (
          <PasswordField
            label={t('captureBackup.imageSecret', { recovery: recoveryText(t, pending) })}
            autoFocus
            value={secret}
            onChange={setSecret}
          />
        )}
      </ConfirmDialog>
    </DangerZone>
  )
}

/**
 * Turns the chosen restore into a backend call and its answer into messages. Errors are not caught
 * here, so they pass through exchangeStore's callback to the caller.
 */
async function carryOut(t: Translate, chosen: PendingRestore, secret: string): Promise<Outcome[]> {
  const { zipPath } = chosen
  if (chosen.kind === 'portable') {
    return portableOutcome(t, await invoke('backup:restore', { zipPath, mode: chosen.mode }))
  }
  // The secret is sent along only for an image that was found to be encrypted.
  const { encrypted, counts } = await invoke('backup:restore-image', {
    zipPath,
    ...(chosen.encrypted && { secret }),
  })
  // The screen that asks for its password says so.
  return encrypted ? [] : [{ message: t('captureBackup.restoredFromImage', counts) }]
}

function portableOutcome(
  t: Translate,
  { projects, items, skipped, residualPath }: PortableRestoreResult,
): Outcome[] {
  // With 3 skipped entries a tail naming that number is put into the message; with 0 the message
  // has none.
  const tail = skipped ? t('captureBackup.restoreSkippedTail', { skipped }) : ''
  const said: Outcome[] = [{ message: t('captureBackup.restored', { projects, items, tail }) }]
  // A path left behind comes as a second message at error level, beside the one on the restore,
  // because the restore itself did return a result.
  if (residualPath) {
    said.push({
      message: t('settings.dataClearedResidual', { path: residualPath }),
      level: 'error',
    })
  }
  return said
}

/**
 * Used in the dialog's text and in the label of the password field, so that both mention recovery
 * under the same condition.
 */
function recoveryText(t: Translate, { hasRecovery }: { hasRecovery: boolean }): string {
  return hasRecovery ? t('captureBackup.confirmImageRecovery') : ''
}

/**
 * Also called with null while the dialog is closed. It then falls through to the merge texts,
 * which aren't seen.
 */
function confirmTexts(
  t: Translate,
  pending: PendingRestore | null,
): { title: string; message: string } {
  if (pending?.kind === 'image') {
    const encrypted = pending.encrypted
      ? t('captureBackup.confirmImageEncrypted', { recovery: recoveryText(t, pending) })
      : ''
    // The three parts are joined without a separator, so any space between them has to come from
    // the messages. For an image that isn't encrypted the middle part adds nothing.
    return {
      title: t('captureBackup.confirmImageTitle'),
      message: `${t('captureBackup.confirmImageBase')}${encrypted}${t('captureBackup.confirmImageTail')}`,
    }
  }
  return pending?.mode === 'replace'
    ? {
        title: t('captureBackup.confirmReplaceTitle'),
        message: t('captureBackup.confirmReplaceMessage'),
      }
    : {
        title: t('captureBackup.confirmMergeTitle'),
        message: t('captureBackup.confirmMergeMessage'),
      }
}
