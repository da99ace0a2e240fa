/*
 * Shows a warning with a confirm and a cancel button, and scrolls itself into view when it mounts.
 * On unmount it may hand the focus back to the element that had it when the panel first rendered.
 */
import { useEffect, useState } from 'react'
import { Button, useT } from '../../ui'
import { isFocusFree } from '../catch-focus'
import { bringIntoView } from '../widgets'

interface WarningPanelProps {
  warning: string
  confirmLabel: string
  /**
   * Turns off the confirm button alone; cancel can still be pressed.
   */
  isBusy: boolean
  onConfirm(): void
  onCancel(): void
}

// Under what was pressed, which gets the keyboard back.
export function WarningPanel(props: WarningPanelProps) {
  const { warning, confirmLabel, isBusy, onConfirm, onCancel } = props
  const t = useT()
  // Read in the first render, before anything in the panel can take the focus, and kept through
  // later renders.
  const [opener] = useState(() => document.activeElement)
  useEffect(
    () => () => {
      // Runs at unmount, as opener stays the same. preventScroll keeps the page from jumping to
      // it.
      if (isFocusFree() && opener instanceof HTMLElement) opener.focus({ preventScroll: true })
    },
    [opener],
  )
  return (
    <div
      ref={bringIntoView}
      role="alert"
      className="my-2 scroll-my-3 rounded-lg border border-warning/30 bg-warning-tint p-3"
    >
      <p className="text-pretty text-chrome-xs">{warning}</p>
      <div className="mt-2.5 flex flex-wrap gap-2">
        <Button
          variant="destructive"
          size="sm"
          className="px-3 text-chrome-sm"
          disabled={isBusy}
          onClick={onConfirm}
        >
          {confirmLabel}
        </Button>
        <Button variant="text" size="sm" className="px-2 text-chrome-sm" onClick={onCancel}>
          {t('confirm.cancel')}
        </Button>
      </div>
    </div>
  )
}
