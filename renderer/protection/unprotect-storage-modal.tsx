import { type FormEvent, useState } from 'react'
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
  const [password, setPassword] = useState('')
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)

  async function submit(event: FormEvent) {
    event.preventDefault()
    if (password === '' || isBusy) return
    setBusy(true)
    setError(null)
    try {
      await invoke('storage:unprotect', { password })
    } catch (failure) {
      setError(refusalText(failure, t('storagePwd.unprotectFailed')))
      setBusy(false)
      return
    }
    useToastStore.getState().push(t('storagePwd.unprotected'), 'warn')
    onUnprotected()
    onClose()
  }

  return (
    <ProtectionModalShell title={t('storagePwd.unprotectTitle')} busy={isBusy} onClose={onClose}>
      <form onSubmit={submit}>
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
