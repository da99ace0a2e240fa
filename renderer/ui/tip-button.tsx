import type { ReactNode } from 'react'
import { Button } from './controls'
import { Tip } from './overlays/tip'

interface TipButtonProps {
  label: string
  disabled?: boolean
  onClick(): void
  children: ReactNode
}

// A small button whose icon is named by its tooltip, also while it is disabled.
export function TipButton({ label, disabled, onClick, children }: TipButtonProps) {
  return (
    <Tip content={label} wrapDisabled={disabled}>
      <Button size="xs" aria-label={label} disabled={disabled} onClick={onClick}>
        {children}
      </Button>
    </Tip>
  )
}
