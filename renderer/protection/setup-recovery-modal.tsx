/*
 * Creates a recovery phrase, or replaces the one there is, in a dialog with two steps. The current
 * password is sent to the storage, and the phrase in the answer swaps the form for the words. From
 * then on the dialog can be closed only after the box that says the phrase is saved has been
 * ticked. Closing then runs the confirmation first, tells the owner that it is done, and closes
 * last.
 */
import { type FormEvent, useState } from 'react'
import { Button, DIALOG_BUTTON_CLASS, invoke, useT, useToastStore } from '../ui'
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
import { RecoveryPhraseDisplay } from './recovery-phrase-display'

interface SetupRecoveryModalProps {
  open: boolean
  // There is one already.
  regenerate: boolean
  onClose(): void
  onDone(): void
}

/**
 * While closed, the inner dialog isn't mounted at all. Its password and phrase go with it, and the
 * next opening begins from the first step.
 */
export function SetupRecoveryModal({ open, ...props }: SetupRecoveryModalProps) {
  return open && <OpenDialog {...props} />
}

function OpenDialog({ regenerate, onClose, onDone }: Omit<SetupRecoveryModalProps, 'open'>) {
  const t = useT()
  const [password, setPassword] = useState('')
  const [phrase, setPhrase] = useState('')
  const [isBusy, setBusy] = useState(false)
  const [isSaved, setSaved] = useState(false)
  const [error, setError] = useState<string | null>(null)

  // A refusal keeps the form and the typed password, with the reason shown under the field. The
  // old reason is cleared before each new try.
  async function create(event: FormEvent) {
    event.preventDefault()
    if (isBusy || password === '') return
    setBusy(true)
    setError(null)
    try {
      // The phrase is held in this state alone and isn't asked for again, so losing the state
      // before the words are written down loses them for the user.
      setPhrase((await invoke('storage:setup-recovery', { password })).phrase)
    } catch (failure) {
      setError(refusalText(failure, t('storagePwd.phraseCreateFailed')))
    } finally {
      setBusy(false)
    }
  }

  // The cancel button, the shell and the last button all end here. Before there is a phrase it
  // just closes; with one, busy is set so that a second click can't start another confirmation.
  async function close() {
    if (isBusy) return
    if (phrase !== '') {
      setBusy(true)
      const isSet = await confirmPhrase(t)
      // The owner is told whatever the confirmation answered; the toast alone depends on it.
      onDone()
      if (isSet) useToastStore.getState().push(t('storagePwd.phraseConfigured'), 'info')
    }
    onClose()
  }

  return (
    <ProtectionModalShell
      title={t(regenerate ? 'storagePwd.phraseUpdateTitle' : 'storagePwd.phraseCreateTitle')}
      busy={isBusy}
      canClose={phrase === '' || isSaved}
      onClose={close}
    >
      {phrase === '' ? (
        <form onSubmit={create}>
          <p className="text-pretty text-muted">
            {t(regenerate ? 'storagePwd.phraseRegenExplain' : 'storagePwd.phraseNewExplain')}
          </p>
          <PasswordField
            autoFocus
            label={t('storagePwd.currentPassword')}
            value={password}
            readOnly={isBusy}
            onChange={setPassword}
          />
          <FieldNote>{error}</FieldNote>
          <DialogButtons>
            <CancelButton disabled={isBusy} onClick={close} />
            <SubmitButton
              label={t('storagePwd.showPhrase')}
              busy={isBusy}
              disabled={password === ''}
            />
          </DialogButtons>
        </form>
      ) : (
        <div ref={focusDialog}>
          <RecoveryPhraseDisplay phrase={phrase} />
          <div className="mt-4">
            <CheckRow
              label={t('storagePwd.phraseSavedConfirm')}
              checked={isSaved}
              onChange={setSaved}
            />
          </div>
          <DialogButtons>
            <Button
              variant="primary"
              className={DIALOG_BUTTON_CLASS}
              disabled={!isSaved}
              onClick={close}
            >
              {t('storagePwd.done')}
            </Button>
          </DialogButtons>
        </div>
      )}
    </ProtectionModalShell>
  )
}
