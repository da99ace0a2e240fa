/*
 * Leads the user through encrypting the store in two steps within one dialog. The form takes a new
 * password and sends it. Its answer, kept in `done`, swaps the form for a summary with the
 * recovery phrase, the backup's path and the state of the attachments. From then on the dialog
 * closes only after the user ticks that the phrase is saved, and closing confirms the phrase to
 * the backend.
 */
import { ShieldCheck } from 'lucide-react'
import { type FormEvent, useEffect, useState } from 'react'
import type { AnswerOf } from '../../shared/channels/channel'
import type {
  AttachmentsEncryptionOutcome,
  AttachmentsEncryptionProgress,
  storageChannels,
} from '../../shared/channels/storage'
import { MIN_STORAGE_PASSWORD_LENGTH } from '../../shared/limits'
import { Button, cn, DIALOG_BUTTON_CLASS, ICON_LG, invoke, on, useT } from '../ui'
import { AttachmentsStatus } from './attachments-status'
import { confirmPhrase } from './confirm-phrase'
import {
  CancelButton,
  CheckRow,
  DialogButtons,
  FieldNote,
  focusDialog,
  PasswordField,
  ProtectionModalShell,
  refusalText,
  SubmitButton,
} from './dialog-parts'
import { passwordStrength } from './password-strength'
import { RecoveryPhraseDisplay } from './recovery-phrase-display'
import { SyncKeyWarning, useSyncKey } from './sync-key'

/**
 * Taken from the channel's declaration, so the summary follows what the backend answers.
 */
type ProtectedStore = AnswerOf<(typeof storageChannels)['storage:protect']>

interface ProtectStorageModalProps {
  open: boolean
  // The system keeps secrets, so that a start need not ask for the password.
  canTrustDevice: boolean
  onClose(): void
  /**
   * Called before onClose, and only if the store was encrypted in this dialog.
   */
  onProtected(): void
}

export function ProtectStorageModal({ open, ...props }: ProtectStorageModalProps) {
  // Closing unmounts the inner dialog, and with it go the passwords and the recovery phrase.
  return open && <OpenDialog {...props} />
}

function OpenDialog({
  canTrustDevice,
  onClose,
  onProtected,
}: Omit<ProtectStorageModalProps, 'open'>) {
  const t = useT()
  // Covers both waits, the encryption and the confirming of the phrase. It lives here rather than
  // in the form because the shell needs it to refuse closing.
  const [isWorking, setWorking] = useState(false)
  // Null means that the form is shown.
  const [done, setDone] = useState<ProtectedStore | null>(null)
  const [isPhraseSaved, setPhraseSaved] = useState(false)
  // Listens from the opening of the dialog, not from the summary on. Events that arrive before the
  // answer to `storage:protect` would otherwise be lost.
  const attachments = useAttachmentsEncryption()
  const syncKey = useSyncKey()

  // Serves the form's cancel button, the summary's button and the shell alike. Before the
  // encryption it just closes.
  async function close() {
    // A second click while the phrase is being confirmed would confirm it and report the
    // protection twice.
    if (isWorking) return
    if (done) {
      setWorking(true)
      // The result is not looked at: the store is encrypted either way. If the confirmation fails,
      // the user gets a toast and the dialog closes all the same.
      await confirmPhrase(t)
      onProtected()
    }
    onClose()
  }

  return (
    <ProtectionModalShell
      title={t('protectStorage.title')}
      busy={isWorking}
      canClose={!done || isPhraseSaved}
      onClose={close}
    >
      {done ? (
        <div ref={focusDialog}>
          <p role="status" className="flex items-center gap-2 font-strong text-success">
            <ShieldCheck aria-hidden size={ICON_LG} />
            {t('protectStorage.encrypted')}
          </p>
          <div className="mt-4 flex flex-col gap-4">
            {done.recoveryPhrase !== '' && <RecoveryPhraseDisplay phrase={done.recoveryPhrase} />}
            <AttachmentsStatus {...attachments} />
            <SyncKeyWarning {...syncKey} />
            <p className="text-pretty text-chrome-sm text-muted wrap-anywhere">
              {t('protectStorage.backupLabel')}{' '}
              <span className="select-text text-fg">{done.backupPath}</span>
              {'. '}
              {t('protectStorage.backupHint')}
            </p>
            <CheckRow
              label={t('protectStorage.phraseSavedLabel')}
              checked={isPhraseSaved}
              onChange={setPhraseSaved}
            />
          </div>
          <DialogButtons>
            <Button
              variant="primary"
              className={DIALOG_BUTTON_CLASS}
              disabled={!isPhraseSaved}
              onClick={close}
            >
              {t('protectStorage.done')}
            </Button>
          </DialogButtons>
        </div>
      ) : (
        <ProtectForm
          canTrustDevice={canTrustDevice}
          isWorking={isWorking}
          onWorking={setWorking}
          onDone={setDone}
          onCancel={close}
        />
      )}
    </ProtectionModalShell>
  )
}

interface ProtectFormProps {
  canTrustDevice: boolean
  isWorking: boolean
  /**
   * The busy state belongs to the parent, which outlives the form once `onDone` replaces it.
   */
  onWorking(isWorking: boolean): void
  onDone(store: ProtectedStore): void
  onCancel(): void
}

function ProtectForm({ canTrustDevice, isWorking, onWorking, onDone, onCancel }: ProtectFormProps) {
  const t = useT()
  const [password, setPassword] = useState('')
  const [confirmation, setConfirmation] = useState('')
  // Starts ticked, also where the box isn't shown, so the value means nothing without
  // `canTrustDevice`.
  const [trustDevice, setTrustDevice] = useState(true)
  const [error, setError] = useState<string | null>(null)
  // Quiet while the second field is empty. The submit button is disabled then anyway, because an
  // empty confirmation can't equal a password of the least length.
  const isMismatch = confirmation !== '' && confirmation !== password
  const isValid = password.length >= MIN_STORAGE_PASSWORD_LENGTH && confirmation === password

  async function submit(event: FormEvent) {
    event.preventDefault()
    // The busy button isn't truly disabled, so this is what stops a second encryption from being
    // started.
    if (!isValid || isWorking) return
    onWorking(true)
    setError(null)
    try {
      // The device is trusted only if the system can do it and the box is ticked. A rejection
      // skips `onDone`, and the form stays with what was typed.
      onDone(
        await invoke('storage:protect', { password, trustDevice: canTrustDevice && trustDevice }),
      )
    } catch (failure) {
      setError(refusalText(failure, t('protectStorage.encryptFailed')))
    } finally {
      // Needed after success too: the summary appears in the same dialog, and `close` returns at
      // once while the work seems to go on.
      onWorking(false)
    }
  }

  return (
    <form onSubmit={submit}>
      <p className="text-pretty text-muted">
        {t('protectStorage.intro')}{' '}
        <strong className="font-strong text-fg">{t('protectStorage.introPhrase')}</strong>{' '}
        {t('protectStorage.introTail')}
      </p>
      <PasswordField
        isNew
        autoFocus
        label={t('protectStorage.password')}
        value={password}
        readOnly={isWorking}
        onChange={setPassword}
      />
      <StrengthMeter password={password} />
      <PasswordField
        isNew
        label={t('protectStorage.passwordAgain')}
        value={confirmation}
        readOnly={isWorking}
        onChange={setConfirmation}
      />
      <FieldNote>{isMismatch && t('protectStorage.mismatch')}</FieldNote>
      <div className="mt-2 flex flex-col gap-3">
        {canTrustDevice && (
          <CheckRow
            label={t('protectStorage.trustDevice')}
            checked={trustDevice}
            onChange={setTrustDevice}
          />
        )}
        <p className="text-pretty text-chrome-xs text-subtle">{t('protectStorage.backupNotice')}</p>
        {error !== null && (
          <p role="alert" className="text-danger wrap-anywhere">
            {error}
          </p>
        )}
      </div>
      <DialogButtons>
        <CancelButton disabled={isWorking} onClick={onCancel} />
        <SubmitButton
          label={t('protectStorage.encrypt')}
          busyLabel={t('protectStorage.working')}
          busy={isWorking}
          disabled={!isValid}
        />
      </DialogButtons>
    </form>
  )
}

/**
 * The index is the score. The first entry goes unused, because at score 0 no segment is filled.
 */
const SCORE_TONES = ['', 'bg-danger', 'bg-warning', 'bg-success', 'bg-success']

/**
 * All filled segments share the tone of the score: at 2, the first two are in the warning colour
 * and the other two stay empty. The bars are hidden from screen readers, which get the label
 * instead.
 */
function StrengthMeter({ password }: { password: string }) {
  const t = useT()
  const { score, labelKey, labelParams } = passwordStrength(password)
  return (
    <div className="mt-2 flex items-center gap-3">
      <span aria-hidden className="flex flex-1 gap-1">
        {[1, 2, 3, 4].map(segment => (
          <span
            key={segment}
            className={cn(
              'h-1 flex-1 rounded-full',
              segment <= score ? SCORE_TONES[score] : 'bg-press',
            )}
          />
        ))}
      </span>
      <span aria-live="polite" className="min-w-32 text-chrome-xs text-subtle">
        {t(labelKey, labelParams)}
      </span>
    </div>
  )
}

// The files follow in the background. Once they are through, that is what counts.
function useAttachmentsEncryption() {
  // Stays set when the outcome arrives. AttachmentsStatus looks at the outcome first, so the old
  // progress no longer shows.
  const [progress, setProgress] = useState<AttachmentsEncryptionProgress | null>(null)
  const [outcome, setOutcome] = useState<AttachmentsEncryptionOutcome | null>(null)
  useEffect(() => {
    const stops = [
      on('storage:attachments-progress', setProgress),
      on('storage:attachments-outcome', setOutcome),
    ]
    // Without this each opening of the dialog would leave two more listeners behind.
    return () => {
      for (const stop of stops) stop()
    }
  }, [])
  return { progress, outcome }
}
