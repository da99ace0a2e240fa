import * as Primitive from '@radix-ui/react-tooltip'
import { type ComponentProps, type ReactElement, type ReactNode, useState } from 'react'
import { cn } from '../cn'
import { isFocusReturning, isFocusTaken } from '../focus'

// Each window root, and each surface mounted on its own, wraps its content in one.
export function TooltipProvider({
  delayDuration = TOOLTIP_DELAY_MS,
  ...props
}: ComponentProps<typeof Primitive.Provider>) {
  // A tooltip takes no pointer input, so there is no way over to it to keep open.
  return <Primitive.Provider delayDuration={delayDuration} disableHoverableContent {...props} />
}

export interface TipProps {
  content: ReactNode
  side?: 'top' | 'right' | 'bottom' | 'left'
  sideOffset?: number
  // A disabled trigger gets no pointer events: an element around it takes them.
  wrapDisabled?: boolean
  wrapClassName?: string
  children: ReactElement
}

export function Tip({
  content,
  side,
  sideOffset,
  wrapDisabled = false,
  wrapClassName,
  children,
}: TipProps) {
  const [isOpen, setIsOpen] = useState(false)
  const hasContent = content !== undefined && content !== null && content !== ''
  if (isOpen && !hasContent) setIsOpen(false)

  return (
    <Primitive.Root open={isOpen && hasContent} onOpenChange={setIsOpen}>
      <Primitive.Trigger
        asChild
        onFocus={event => {
          // Focus that follows a click, that a dialog takes when it opens, or that a closed menu
          // gives back, opens no tooltip.
          const isBrought = !isFocusReturning && !isFocusTaken
          if (!isBrought || !event.target.matches(':focus-visible')) event.preventDefault()
        }}
      >
        {wrapDisabled && hasContent ? (
          <span
            className={cn(
              'inline-flex has-disabled:cursor-not-allowed *:disabled:pointer-events-none',
              wrapClassName,
            )}
          >
            {children}
          </span>
        ) : (
          children
        )}
      </Primitive.Trigger>
      {hasContent && (
        <TooltipContent side={side} sideOffset={sideOffset}>
          {content}
        </TooltipContent>
      )}
    </Primitive.Root>
  )
}

function TooltipContent({
  className,
  sideOffset = 6,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  return (
    <Primitive.Portal>
      <Primitive.Content
        data-zelkora-tip=""
        sideOffset={sideOffset}
        collisionPadding={8}
        className={cn('tooltip', className)}
        {...props}
      />
    </Primitive.Portal>
  )
}

const TOOLTIP_DELAY_MS = 300
