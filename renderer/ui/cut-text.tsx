import type { ComponentProps, PointerEvent } from 'react'
import { cn } from './cn'
import { setDomTip } from './overlays/dom-tips'

// A name on one line. Only one that is cut off shows in full under the pointer.
export function CutText({
  className,
  children,
  ...props
}: Omit<ComponentProps<'span'>, 'children'> & { children: string }) {
  return (
    <span
      className={cn('min-w-0 truncate', className)}
      onPointerEnter={({ currentTarget: element }: PointerEvent<HTMLElement>) =>
        setDomTip(element, isCutOff(element) ? children : null)
      }
      {...props}
    >
      {children}
    </span>
  )
}

export function isCutOff(element: Element): boolean {
  return element.scrollWidth > element.clientWidth
}
