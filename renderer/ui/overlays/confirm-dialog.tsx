import { type ReactNode, useEffect, useId, useState } from 'react'
import { Button, Input } from '../controls'
import { DIALOG_BUTTON_CLASS } from '../recipes'
import { dropSecondEnter } from '../single-click'
import { useT } from '../texts/translate'
import { ModalShell } from './modal-shell'

export interface ConfirmDialogProps extends ConfirmBodyProps {
  open: boolean
  title: string
  // Escape and the backdrop: a dismissal without a choice. Without it `onCancel` serves.
  onDismiss?(): void
}

// Never closes itself: the caller does, when its work is done.
export function ConfirmDialog({ open, title, onDismiss, ...body }: ConfirmDialogProps) {
  return (
    <ModalShell open={open} title={title} closeOnBackdrop onClose={onDismiss ?? body.onCancel}>
      <ConfirmBody {...body} />
    </ModalShell>
  )
}

interface ConfirmBodyProps {
  message: string
  confirmLabel?: string
  cancelLabel?: string
  destructive?: boolean
  // The caller is busy or not ready.
  confirmDisabled?: boolean
  // Has to be typed before the action can be confirmed.
  confirmWord?: string
  children?: ReactNode
  onConfirm(): void
  onCancel(): void
}

// Lives only while the dialog is open, so each opening starts with an empty word.
function ConfirmBody({
  message,
  confirmLabel,
  cancelLabel,
  destructive = false,
  confirmDisabled = false,
  confirmWord,
  children,
  onConfirm,
  onCancel,
}: ConfirmBodyProps) {
  const t = useT()
  const wordId = useId()
  const [typed, setTyped] = useState('')
  const isWordMissing = confirmWord !== undefined && typed.trim() !== confirmWord
  // The one that has opened it would answer "no".
  useEffect(dropSecondEnter, [])

  return (
    <>
      <p className="whitespace-pre-line text-pretty text-muted wrap-anywhere">{message}</p>
      {children}
      {confirmWord !== undefined && (
        <label htmlFor={wordId} className="mt-4 block text-chrome-xs text-subtle">
          {t('confirm.typePrefix')}
          <strong className="font-strong text-fg">{confirmWord}</strong>
          {t('confirm.typeSuffix')}
          <Input
            id={wordId}
            // What else is asked stands above it.
            autoFocus={!children}
            className="mt-1.5"
            data-testid="confirm-word-input"
            spellCheck={false}
            value={typed}
            onChange={event => setTyped(event.target.value)}
          />
        </label>
      )}
      <div className="mt-5 flex flex-wrap justify-end gap-2">
        <Button className={DIALOG_BUTTON_CLASS} disabled={confirmDisabled} onClick={onCancel}>
          {cancelLabel ?? t('confirm.cancel')}
        </Button>
        <Button
          variant={destructive ? 'destructive' : 'primary'}
          className={DIALOG_BUTTON_CLASS}
          disabled={confirmDisabled || isWordMissing}
          onClick={onConfirm}
        >
          {confirmLabel ?? t('confirm.confirm')}
        </Button>
      </div>
    </>
  )
}
