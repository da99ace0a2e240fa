/*
 * Draws two dialogs from shared stores, wherever in the window the request came from. The
 * confirmation hands the user's answer to the store's resolve: true for confirm, false for cancel,
 * null for a dismissal without an answer. The busy overlay follows a count and not a flag.
 */
import { LoaderCircle } from 'lucide-react'
import { useId } from 'react'
import { useConfirmStore, useConvertBusyStore } from '../shell'
import { ConfirmDialog, ICON_LG, ModalShell, useT } from '../ui'

// The dialogs that any part of the window can ask for without holding one itself.

export function GlobalConfirmDialog() {
  const request = useConfirmStore(state => state.request)
  const resolve = useConfirmStore(state => state.resolve)
  return (
    <ConfirmDialog
      open={request !== null}
      title={request?.title ?? ''}
      message={request?.message ?? ''}
      confirmLabel={request?.confirmLabel}
      cancelLabel={request?.cancelLabel}
      destructive={request?.destructive}
      onConfirm={() => resolve(true)}
      onCancel={() => resolve(false)}
      onDismiss={() => resolve(null)}
    />
  )
}

export function ConvertBusyOverlay() {
  const t = useT()
  const labelId = useId()
  const isBusy = useConvertBusyStore(state => state.longCount > 0)
  // The empty onClose changes nothing: the overlay goes when longCount is back at 0, so two
  // overlapping conversions keep it up until both are done.
  return (
    <ModalShell open={isBusy} onClose={() => {}} closeDisabled labelledBy={labelId}>
      <p id={labelId} className="flex items-center justify-center gap-3">
        <LoaderCircle aria-hidden size={ICON_LG} className="animate-spin text-muted" />
        {t('convertBusy.label')}
      </p>
    </ModalShell>
  )
}
