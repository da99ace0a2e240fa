/*
 * Draws a small icon button with a tooltip, which can also show a pressed state and a dot in its
 * corner. The tooltip text and the name for screen readers are passed separately, so they may
 * differ.
 */
import type { ReactNode } from 'react'
import { cn } from './cn'
import { Button } from './controls'
import { Tip } from './overlays/tip'

export interface TbIconButtonProps {
  label: string
  tip: string
  className?: string
  // Absent: the button switches nothing.
  active?: boolean
  /**
   * The dot is hidden from screen readers, so whatever it tells must also be in the label.
   */
  badge?: boolean
  onClick(): void
  children: ReactNode
}

export function TbIconButton(props: TbIconButtonProps) {
  const { label, tip, className, active, badge = false, onClick, children } = props
  return (
    <Tip content={tip}>
      <Button
        size="sm"
        aria-label={label}
        aria-pressed={active}
        className={cn('relative', className)}
        onClick={onClick}
      >
        {children}
        {badge && (
          <span
            aria-hidden="true"
            className="absolute top-0.5 right-0.5 size-1.5 rounded-full bg-accent"
          />
        )}
      </Button>
    </Tip>
  )
}
