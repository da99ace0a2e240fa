import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import {
  type AnchorRect,
  cn,
  computePopoverPositionFromRect,
  FLOATING_CLASS,
  FLOATING_POPOVER_ATTR,
  type PanelPosition,
  useScreenOverlayEntry,
} from '../../ui'

interface FloatingPanelProps {
  anchor: AnchorRect
  // The place is found anew when this changes: the panel then has another size.
  content: string
  label: string
  role: 'dialog' | 'toolbar'
  className?: string
  children: ReactNode
}

// Hangs from a place in the text.
export function FloatingPanel(props: FloatingPanelProps) {
  const { anchor, content, label, role, className, children } = props
  const panel = useRef<HTMLDivElement>(null)
  const [place, setPlace] = useState<PanelPosition | null>(null)
  const { left, top, bottom } = anchor
  useLayoutEffect(() => {
    if (!panel.current || content === '') return
    const rect = { left, top, bottom, right: left, width: 0 }
    setPlace(computePopoverPositionFromRect(rect, panel.current))
  }, [left, top, bottom, content])
  return createPortal(
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles have a name
    <div
      ref={panel}
      role={role}
      aria-label={label}
      {...{ [FLOATING_POPOVER_ATTR]: '' }}
      // Out of sight and not hidden: a hidden field could not take the focus.
      style={place ?? { top: -9999, left: -9999 }}
      className={cn(
        FLOATING_CLASS,
        'zelkora-menu-in fixed text-chrome-sm',
        // A toolbar comes by itself, and covers no menu.
        role === 'toolbar' ? 'z-70' : 'z-1000',
        className,
      )}
    >
      {children}
    </div>,
    document.body,
  )
}

// A press beside it or Escape closes the panel that it surrounds.
export function DismissLayer({ onClose }: { onClose(): void }) {
  const isTop = useScreenOverlayEntry(true)
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.isComposing || !isTop()) return
      event.preventDefault()
      event.stopPropagation()
      onClose()
    }
    document.addEventListener('keydown', onKey, true)
    return () => document.removeEventListener('keydown', onKey, true)
  }, [isTop, onClose])
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape does the same
    <div className="fixed inset-0 z-1000" onMouseDown={onClose} />,
    document.body,
  )
}
