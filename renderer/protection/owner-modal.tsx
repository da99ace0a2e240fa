/*
 * Shows a password dialog as long as the owner store holds an `answer`, and settles it with true
 * or false. True needs the backend's confirmation, while cancelling or closing gives false.
 */
import { useOwnerStore } from '../shell'
import { invoke, ModalShell, useT } from '../ui'
import { PasswordEntry, usePasswordForm } from './password-form'

// Asks for the password before others get to read the store (see `asOwner`).
export function OwnerModal() {
  return useOwnerStore(state => state.answer) && <OpenDialog />
}

function OpenDialog() {
  const t = useT()
  const { settle } = useOwnerStore.getState()
  // A wrong password rejects, so `settle(true)` is not reached and the form shows the refusal. The
  // question stays open for another try.
  const entry = usePasswordForm(async password => {
    await invoke('storage:confirm-owner', { password })
    settle(true)
  }, t('storage.wrongPassword'))
  const { form, isBusy, submit } = entry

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
        <PasswordEntry
          autoFocus
          form={entry}
          action={t('storagePwd.ownerContinue')}
          onCancel={() => settle(false)}
        />
      </form>
    </ModalShell>
  )
}
