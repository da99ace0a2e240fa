import type { ComponentProps, ReactNode } from 'react'
import { cn, Tip } from '../../ui'

// The value of a property, and the two kinds of button that open its choices.

interface PropertyChipProps {
  // Of the user's own: a project's or a column's.
  tintColor?: string | undefined
  accent?: string | undefined
  // The property has no value.
  empty?: boolean
  className?: string | undefined
  children: ReactNode
}

export function PropertyChip({ empty, tintColor, accent, className, children }: PropertyChipProps) {
  const looks = empty ? 'empty' : tintColor ? 'tinted' : 'plain'
  return (
    <span
      className={cn(
        'inline-flex h-control min-w-0 max-w-full items-center gap-1.5 rounded-md border px-2 text-chrome-xs',
        CHIP_LOOKS[looks],
        className,
      )}
      style={
        looks === 'tinted'
          ? { backgroundColor: `${tintColor}20`, borderColor: `${tintColor}66` }
          : looks === 'plain' && accent
            ? { borderLeftWidth: 3, borderLeftColor: accent }
            : undefined
      }
    >
      {children}
    </span>
  )
}

const CHIP_LOOKS = {
  empty: 'border-dashed border-border-control text-subtle hover:text-fg',
  tinted: 'text-fg hover:brightness-105',
  plain: 'border-surface-border bg-raised text-fg hover:border-border-control',
}

interface PropertyChipTriggerProps extends ComponentProps<'button'> {
  // Said before the value, which tells by its place alone what it is the value of.
  property?: string
}

export function PropertyChipTrigger(props: PropertyChipTriggerProps) {
  const { property, className, children, ...button } = props
  return (
    <Trigger className={cn('max-w-full min-w-0 rounded-md', className)} {...button}>
      {property && <span className="sr-only">{property}: </span>}
      {children}
    </Trigger>
  )
}

export function PropertyIconTrigger({ className, ...props }: ComponentProps<'button'>) {
  return (
    <Trigger
      className={cn('grid place-items-center rounded-sm p-1 text-subtle hover:text-fg', className)}
      {...props}
    />
  )
}

function Trigger({ title, 'aria-label': name = title, ...props }: ComponentProps<'button'>) {
  return (
    <Tip content={title}>
      <button type="button" aria-label={name} {...props} />
    </Tip>
  )
}
