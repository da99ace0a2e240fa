/*
 * Wraps tree content in a `div` or a `ul` that carries its zone id in `data-drop-zone`; `relative`
 * makes the element the origin for anything positioned absolutely inside it.
 */
import type { ReactNode } from 'react'
import { cn } from '../ui'

interface SidebarDropZoneProps {
  zoneId: string
  className?: string
  children?: ReactNode
}

// Lists of the tree that take a drop between their rows.

export function SidebarDropZoneDiv({ zoneId, className, children }: SidebarDropZoneProps) {
  return (
    <div data-drop-zone={zoneId} className={cn('relative', className)}>
      {children}
    </div>
  )
}

export function SidebarDropZoneList({ zoneId, className, children }: SidebarDropZoneProps) {
  return (
    <ul data-drop-zone={zoneId} className={cn('relative', className)}>
      {children}
    </ul>
  )
}
