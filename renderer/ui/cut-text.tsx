import type { ComponentProps, PointerEvent } from 'react'
import { cn } from './cn'
import { setDomTip } from './overlays/dom-tips'

interface CutTextProps extends Omit<ComponentProps<'span'>, 'children'> {
  children: string
  // What the pointer shows of a name that isn't cut off.
  tip?: string | undefined
}

// A name on one line. Only one that is cut off shows in full under the pointer.
export function CutText({ className, children, tip, ...props }: CutTextProps) {
  return (
    <span
      className={cn('min-w-0 truncate', className)}
      onPointerEnter={({ currentTarget: element }: PointerEvent<HTMLElement>) =>
        setDomTip(element, isCutOff(element) ? children : tip)
      }
      {...props}
    >
      {children}
    </span>
  )
}

// Letters may reach a little out of their line.
const LINE_TOLERANCE_PX = 6

export function isCutOff(element: Element): boolean {
  const { scrollWidth, clientWidth, scrollHeight, clientHeight } = element
  return scrollWidth > clientWidth || scrollHeight > clientHeight + LINE_TOLERANCE_PX
}
