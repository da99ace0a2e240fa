import {
  type CSSProperties,
  type KeyboardEvent as ReactKeyboardEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useState,
} from 'react'
import { cn } from '../cn'
import { useFocusTrap } from '../focus-trap'
import { FLOATING_CLASS } from '../recipes'
import { moveActiveIndex } from '../select-keys'
import { useScreenOverlayEntry } from './escape-stack'
import {
  computePopoverPositionFromRect,
  FLOATING_POPOVER_ATTR,
  pointAnchorRect,
} from './popover-position'

interface PointMenuProps {
  // With the top of what opened it, the menu stands above that where it has no room below.
  anchor: { x: number; y: number; top?: number }
  // Of what takes the presses outside, and of the menu above it.
  layers: readonly [backdrop: number, menu: number]
  // A mark of the backdrop.
  backdropMark?: `data-${string}`
  className?: string
  label?: string
  onClose(): void
  children: ReactNode
}

// The menu of a row or a tab, where the pointer is. It takes the focus and gives it back.
export function PointMenu({
  anchor,
  layers,
  backdropMark,
  className,
  label,
  onClose,
  children,
}: PointMenuProps) {
  const { x, y, top = y } = anchor
  const panel = useFocusTrap<HTMLDivElement>(true)
  const isTop = useScreenOverlayEntry(true)
  const [position, setPosition] = useState(UNPLACED)

  useLayoutEffect(() => {
    const place = { ...pointAnchorRect(x, y), top }
    if (panel.current) setPosition(computePopoverPositionFromRect(place, panel.current, 'left', 0))
  }, [x, y, top, panel])

  const onKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape' || !isTop()) return
    event.preventDefault()
    event.stopImmediatePropagation()
    onClose()
  })
  useEffect(() => {
    const listen = (event: KeyboardEvent) => onKey(event)
    window.addEventListener('keydown', listen, true)
    return () => window.removeEventListener('keydown', listen, true)
  }, [])

  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: Escape does the same */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: Escape does the same */}
      <div
        className="fixed inset-0"
        style={{ zIndex: layers[0] }}
        onClick={onClose}
        onContextMenu={event => {
          event.preventDefault()
          onClose()
        }}
        {...(backdropMark && { [backdropMark]: true })}
      />
      <div
        ref={panel}
        role="menu"
        tabIndex={-1}
        aria-label={label}
        className={cn(
          FLOATING_CLASS,
          'zelkora-menu-in fixed max-h-[calc(100vh-16px)] min-w-40 overflow-y-auto p-1 outline-none',
          className,
        )}
        style={{ ...position, zIndex: layers[1] }}
        onContextMenu={event => event.preventDefault()}
        onKeyDown={moveFocus}
        {...{ [FLOATING_POPOVER_ATTR]: '' }}
      >
        {children}
      </div>
    </>
  )
}

// Placed before it is painted. Not hidden until then: what is hidden takes no focus.
const UNPLACED: CSSProperties = { top: 0, left: 0 }

function moveFocus(event: ReactKeyboardEvent<HTMLElement>): void {
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('button:not(:disabled)')]
  const active = rows.findIndex(row => row.matches(':focus'))
  const moved = moveActiveIndex(active, event.key, rows.length)
  if (moved === undefined) return
  event.preventDefault()
  rows[moved]?.focus()
}
