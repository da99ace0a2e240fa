/*
 * Asks for the password in a dialog and, once it is submitted, has the storage protection taken
 * off over the `storage:unprotect` channel. The exported component mounts the inner one only while
 * `open` is true, so the hook state behind the form goes away with each closing. While the call
 * runs, the busy flag locks the field and the cancel button.
 */
import { invoke, useT, useToastStore } from '../ui'
import {
  CancelButton,
  DialogButtons,
  FieldNote,
  PasswordField,
  ProtectionModalShell,
  SubmitButton,
} from './dialog-parts'
import { usePasswordForm } from './password-form'

interface UnprotectStorageModalProps {
  open: boolean
  onClose(): void
  onUnprotected(): void
}

export function UnprotectStorageModal({ open, ...props }: UnprotectStorageModalProps) {
  return open && <OpenDialog {...props} />
}

function OpenDialog({ onClose, onUnprotected }: Omit<UnprotectStorageModalProps, 'open'>) {
  const t = useT()
  // The lines after the await run only when the call succeeds. If it rejects, there is no toast
  // and neither callback fires, so the dialog isn't closed from here.
  const { error, form, isBusy, password, setPassword, submit } = usePasswordForm(async password => {
    await invoke('storage:unprotect', { password })
    useToastStore.getState().push(t('storagePwd.unprotected'), 'warn')
    onUnprotected()
    onClose()
  }, t('storagePwd.unprotectFailed'))

  return (
    <ProtectionModalShell title={t('storagePwd.unprotectTitle')} busy={isBusy} onClose={onClose}>
      <form ref={form} onSubmit={submit}>
        <p className="text-pretty text-muted">
          {t('storagePwd.unprotectExplainLead')}{' '}
          <strong className="font-strong text-fg">{t('storagePwd.unprotectExplainStrong')}</strong>
          {t('storagePwd.unprotectExplainTail')}
        </p>
        <PasswordField
          autoFocus
          label={t('storagePwd.password')}
          value={password}
          readOnly={isBusy}
          onChange={setPassword}
        />
        <FieldNote>{error}</FieldNote>
        <DialogButtons>
          <CancelButton disabled={isBusy} onClick={onClose} />
          <SubmitButton
            variant="destructive"
            label={t('storagePwd.unprotectTitle')}
            busyLabel={t('storagePwd.unprotecting')}
            busy={isBusy}
            disabled={password === ''}
          />
        </DialogButtons>
      </form>
    </ProtectionModalShell>
  )
}
