/*
 * Prompts for the password of a locked page and then either opens the page or removes its lock for
 * good. A pending request in the item lock store makes the dialog appear. The mode of the request
 * picks the texts, the flag sent along with the password, and what follows success. Where the
 * storage turns out to have no password, the entry gives way to a button that leads to the
 * protection settings.
 */
import { Lock } from 'lucide-react'
import { useEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import { useItemsStore } from '../items'
import { useAppStore } from '../shell'
import {
  Button,
  CutText,
  DIALOG_BUTTON_CLASS,
  ICON_LG,
  invoke,
  ModalShell,
  useT,
  useToastStore,
} from '../ui'
import { type ItemUnlockRequest, useItemLockStore } from '../workspace'
import { CancelButton, DialogButtons } from './dialog-parts'
import { PasswordEntry, usePasswordForm } from './password-form'

// Asks for the password that opens a locked page. Whoever needs it open puts the request into
// the store.
export function UnlockItemModal() {
  const request = useItemLockStore(state => state.pending)
  // The key holds the mode and the id, so another request, say "permanent n_1" after "open n_1",
  // mounts a fresh dialog and no typed password is carried over.
  return request && <OpenDialog key={`${request.mode} ${request.id}`} {...request} />
}

const close = () => useItemLockStore.getState().closePrompt()

function OpenDialog({ id, title, mode }: ItemUnlockRequest) {
  const t = useT()
  const isPermanent = mode === 'permanent'
  const action = t(isPermanent ? 'unlockItem.removeLock' : 'unlockItem.unlock')

  // A refused password makes the invoke throw before any store is touched, so the page stays
  // locked and the dialog stays up. The steps below rely on that order.
  const entry = usePasswordForm(async password => {
    const item = await invoke('items:unlock', { id, password, permanent: isPermanent })
    const { markUnlocked, forget } = useItemLockStore.getState()
    // With the dialog gone the page can take what is typed next.
    flushSync(() => markUnlocked(id))
    if (isPermanent) forget(id)
    useItemsStore.getState().updateLocalMany([item])
    // Removing the lock ends with a toast and leaves the user where they are. Only the other mode
    // goes on to open the page and hands it the keyboard.
    if (isPermanent) useToastStore.getState().push(t('unlockItem.lockRemoved'), 'info')
    else useAppStore.getState().openItem(id, { takesKeyboard: true })
  }, t('unlockItem.unlockFailed'))
  const { form, isBusy, submit } = entry
  const needsProtection = useNeedsProtection()

  // The menu that led here gives the focus back when it has closed.
  useEffect(() => {
    // A timer without a delay runs after the current task, when the closing menu has had its turn.
    // If the form has no field by then, nothing is focused.
    const timer = setTimeout(() => form.current?.querySelector('input')?.focus())
    return () => clearTimeout(timer)
  }, [form])

  return (
    <ModalShell
      open
      label={action}
      closeOnBackdrop
      closeDisabled={isBusy}
      backdropClassName="z-220"
      onClose={close}
    >
      <form ref={form} onSubmit={submit}>
        <div className="mb-1.5 flex items-center gap-2">
          <Lock aria-hidden size={ICON_LG} className="shrink-0 text-subtle" />
          <CutText className="font-strong text-chrome-lg">{title}</CutText>
        </div>
        {needsProtection ? (
          <>
            <p className="text-pretty text-muted">{t('storage.pageNeedsPassword')}</p>
            <DialogButtons>
              <CancelButton onClick={close} />
              <Button
                autoFocus
                variant="primary"
                className={DIALOG_BUTTON_CLASS}
                onClick={() => {
                  close()
                  useAppStore.getState().openSettings('protection')
                }}
              >
                {t('settings.protectStorage')}
              </Button>
            </DialogButtons>
          </>
        ) : (
          <>
            <p className="mb-3 text-pretty text-muted">
              {t(isPermanent ? 'unlockItem.removePrompt' : 'unlockItem.lockedPrompt')}
            </p>
            <PasswordEntry form={entry} action={action} onCancel={close} />
          </>
        )}
      </form>
    </ModalShell>
  )
}

// The page was locked on another device, and this store has no password: none opens it here.
function useNeedsProtection(): boolean {
  const [isUnprotected, setUnprotected] = useState(false)
  useEffect(() => {
    // Until the status is known, and also when the request fails, the store counts as protected
    // and the password entry is shown. Only the exact answer "unprotected" swaps it for the hint.
    invoke('storage:status').then(
      ({ protection }) => setUnprotected(protection === 'unprotected'),
      () => {},
    )
  }, [])
  return isUnprotected
}
