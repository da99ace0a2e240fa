/*
 * Shows the code of a joining device and sends the user's answer to it. Both buttons run through
 * one function that disables them, waits for the sending to end and then closes the dialog. The
 * request is reported as settled only when the call went through, so after a failed call it stays
 * in the caller's list and is offered again.
 */
import { ShieldCheck } from 'lucide-react'
import { useState } from 'react'
import type { SyncEnrollRequest } from '../../../shared/channels/sync'
import { asOwner } from '../../shell'
import {
  Button,
  DIALOG_BUTTON_CLASS,
  ICON_MD,
  invoke,
  localizeIpcError,
  ModalShell,
  useT,
  useToastStore,
} from '../../ui'
import { SasCode } from '../sas-code'

interface ApprovalDialogProps {
  // The one it was opened for, also when it has left the list meanwhile.
  request: SyncEnrollRequest
  // The request needs no answer any more.
  onSettled(): void
  onClose(): void
}

// Lets the device in only when the user has seen that both show the same code.
export function ApprovalDialog({ request, onSettled, onClose }: ApprovalDialogProps) {
  const t = useT()
  const [isBusy, setIsBusy] = useState(false)
  const { push } = useToastStore.getState()

  // The given function has to catch its own errors: a rejection here would skip onClose and leave
  // both buttons disabled. Nothing resets isBusy, because the caller unmounts the dialog on close.
  async function decide(send: () => Promise<void>) {
    setIsBusy(true)
    await send()
    onClose()
  }

  async function approve() {
    try {
      // A call that goes through can still bring a lastError. It is shown as it came, and the
      // request counts as settled all the same.
      const { lastError } = await asOwner(() => invoke('sync:enroll-approve', { id: request.id }))
      if (lastError) push(lastError, 'error')
      else push(t('syncApproval.approvedWithinMinute'))
      onSettled()
    } catch (error) {
      // Here the call itself failed, so onSettled is skipped and the banner comes back once the
      // dialog closes.
      push(localizeIpcError(error, t('syncApproval.approveFailed')), 'error')
    }
  }

  async function reject() {
    try {
      await invoke('sync:enroll-reject', { id: request.id })
      push(t('syncApproval.rejected'))
      onSettled()
    } catch {
      // The request stays in the list, and the banner asks again.
    }
  }

  return (
    <ModalShell
      open
      titleBar
      title={t('syncApproval.modalTitle')}
      titleIcon={<ShieldCheck aria-hidden size={ICON_MD} className="text-subtle" />}
      closeOnBackdrop
      closeDisabled={isBusy}
      testId="sync-approval"
      backdropClassName="z-230"
      className="max-w-[31rem]"
      onClose={onClose}
    >
      <div className="px-5 pt-7 pb-5">
        <SasCode>{request.sas}</SasCode>
        <p className="mt-5 text-pretty text-muted">{t('syncApproval.verifyHint')}</p>
      </div>
      <div className="flex flex-wrap justify-end gap-2 border-surface-border border-t px-5 py-3">
        <Button
          className={DIALOG_BUTTON_CLASS}
          disabled={isBusy}
          onClick={() => void decide(reject)}
        >
          {t('syncApproval.reject')}
        </Button>
        <Button
          variant="primary"
          className={DIALOG_BUTTON_CLASS}
          disabled={isBusy}
          onClick={() => void decide(approve)}
        >
          {t('syncApproval.approve')}
        </Button>
      </div>
    </ModalShell>
  )
}
