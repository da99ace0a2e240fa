/*
 * Asks for the current password and twice for a new one, then has the backend change it. The
 * fields decide on each render whether the form may be sent. A refusal stays in the dialog and
 * lets the user try again, while success shows a toast and closes it.
 */
import { type FormEvent, useState } from 'react'
import { MIN_STORAGE_PASSWORD_LENGTH } from '../../shared/limits'
import { invoke, useT, useToastStore } from '../ui'
import {
  CancelButton,
  DialogButtons,
  FieldNote,
  PasswordField,
  ProtectionModalShell,
  refusalText,
  SubmitButton,
} from './dialog-parts'
import { passwordStrength } from './password-strength'

interface ChangePasswordModalProps {
  open: boolean
  onClose(): void
}

export function ChangePasswordModal({ open, onClose }: ChangePasswordModalProps) {
  // The state lives in the inner component, so closing drops the typed passwords and the next
  // opening starts with empty fields.
  return open && <OpenDialog onClose={onClose} />
}

function OpenDialog({ onClose }: Pick<ChangePasswordModalProps, 'onClose'>) {
  const t = useT()
  const [current, setCurrent] = useState('')
  const [next, setNext] = useState('')
  const [confirmation, setConfirmation] = useState('')
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const strength = passwordStrength(next)
  // An empty confirmation is no mismatch yet, so the note doesn't complain before the user gets
  // there. The note puts a mismatch before a refusal by the backend.
  const isMismatch = confirmation !== '' && confirmation !== next
  const isValid =
    current !== '' && next.length >= MIN_STORAGE_PASSWORD_LENGTH && confirmation === next

  async function submit(event: FormEvent) {
    event.preventDefault()
    // Busy, the submit button still takes clicks, and Enter in a field submits too. This check is
    // what keeps a second request from being sent.
    if (!isValid || isBusy) return
    setBusy(true)
    setError(null)
    try {
      await invoke('storage:change-password', { current, next })
    } catch (failure) {
      setError(refusalText(failure, t('storagePwd.changeFailed')))
      // Only a failure ends the busy state. After success the dialog stays busy until the parent
      // closes it, so nothing can be sent in between.
      setBusy(false)
      return
    }
    useToastStore.getState().push(t('storagePwd.changed'), 'info')
    onClose()
  }

  return (
    <ProtectionModalShell title={t('storagePwd.changeTitle')} busy={isBusy} onClose={onClose}>
      <form className="-mt-3.5" onSubmit={submit}>
        <PasswordField
          autoFocus
          label={t('storagePwd.currentPassword')}
          value={current}
          readOnly={isBusy}
          onChange={setCurrent}
        />
        <PasswordField
          isNew
          label={t('storagePwd.newPassword')}
          value={next}
          readOnly={isBusy}
          onChange={setNext}
        />
        <p aria-live="polite" className="mt-1 text-chrome-xs text-subtle">
          {t('storagePwd.strength', { label: t(strength.labelKey, strength.labelParams) })}
        </p>
        <PasswordField
          isNew
          label={t('storagePwd.newPasswordAgain')}
          value={confirmation}
          readOnly={isBusy}
          onChange={setConfirmation}
        />
        <p className="mt-3 text-pretty text-chrome-xs text-subtle">
          {t('storagePwd.copiesElsewhere')}
        </p>
        <FieldNote>{isMismatch ? t('storagePwd.passwordsMismatch') : error}</FieldNote>
        <DialogButtons>
          <CancelButton disabled={isBusy} onClick={onClose} />
          <SubmitButton
            label={t('storagePwd.change')}
            busyLabel={t('storagePwd.changing')}
            busy={isBusy}
            disabled={!isValid}
          />
        </DialogButtons>
      </form>
    </ProtectionModalShell>
  )
}
