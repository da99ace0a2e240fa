import { useOwnerStore } from '../shell'
import { invoke, ModalShell, useT } from '../ui'
import { CancelButton, DialogButtons, FieldNote, PasswordInput, SubmitButton } from './dialog-parts'
import { usePasswordForm } from './use-password-form'

// Asks for the password before others get to read the store (see `asOwner`).
export function OwnerModal() {
  return useOwnerStore(state => state.answer) && <OpenDialog />
}

function OpenDialog() {
  const t = useT()
  const { settle } = useOwnerStore.getState()
  const { error, form, isBusy, password, setPassword, submit } = usePasswordForm(async password => {
    await invoke('storage:confirm-owner', { password })
    settle(true)
  }, t('storage.wrongPassword'))

  return (
    <ModalShell
      open
      titleBar
      title={t('storagePwd.ownerTitle')}
      closeDisabled={isBusy}
      // Above the dialog that lets a device in.
      backdropClassName="z-240"
      className="max-w-[28rem]"
      onClose={() => settle(false)}
    >
      <form ref={form} className="p-5" onSubmit={submit}>
        <p className="mb-3 text-pretty text-muted">{t('storagePwd.ownerPrompt')}</p>
        <PasswordInput
          autoFocus
          placeholder={t('unlockItem.passwordPlaceholder')}
          aria-label={t('unlockItem.passwordPlaceholder')}
          value={password}
          readOnly={isBusy}
          onChange={setPassword}
        />
        <FieldNote>{error}</FieldNote>
        <DialogButtons>
          <CancelButton disabled={isBusy} onClick={() => settle(false)} />
          <SubmitButton
            label={t('storagePwd.ownerContinue')}
            busy={isBusy}
            disabled={password === ''}
          />
        </DialogButtons>
      </form>
    </ModalShell>
  )
}
