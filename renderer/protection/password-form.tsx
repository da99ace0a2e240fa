/*
 * Holds the state of a form with a single password and draws its field, note and buttons. The
 * caller passes the hook's result to the entry and must put `form` and `submit` on its own form
 * element, since the entry draws none. What is done with the password is the caller's `attempt`,
 * whose rejection becomes the note.
 */
import { type FormEvent, useRef, useState } from 'react'
import { useT } from '../ui'
import {
  CancelButton,
  DialogButtons,
  FieldNote,
  PasswordInput,
  refusalText,
  SubmitButton,
} from './dialog-parts'

// A form with one password. After a wrong one the next is typed over it.
export function usePasswordForm(attempt: (password: string) => Promise<void>, failed: string) {
  const [password, setPassword] = useState('')
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const form = useRef<HTMLFormElement>(null)

  async function submit(event: FormEvent) {
    event.preventDefault()
    if (password === '' || isBusy) return
    setBusy(true)
    setError(null)
    try {
      // Success leaves the form busy, so `attempt` has to make the caller take it away.
      await attempt(password)
    } catch (failure) {
      setError(refusalText(failure, failed))
      setBusy(false)
      // While busy the field is read-only, not disabled, so its text can be selected at once.
      form.current?.querySelector('input')?.select()
    }
  }

  return { error, form, isBusy, password, setPassword, submit }
}

interface PasswordEntryProps {
  form: ReturnType<typeof usePasswordForm>
  action: string
  autoFocus?: boolean
  onCancel(): void
}

export function PasswordEntry({ form, action, autoFocus, onCancel }: PasswordEntryProps) {
  const t = useT()
  const { error, isBusy, password, setPassword } = form
  return (
    <>
      <PasswordInput
        autoFocus={autoFocus}
        placeholder={t('unlockItem.passwordPlaceholder')}
        aria-label={t('unlockItem.passwordPlaceholder')}
        value={password}
        readOnly={isBusy}
        onChange={setPassword}
      />
      <FieldNote>{error}</FieldNote>
      <DialogButtons>
        <CancelButton disabled={isBusy} onClick={onCancel} />
        <SubmitButton label={action} busy={isBusy} disabled={password === ''} />
      </DialogButtons>
    </>
  )
}
