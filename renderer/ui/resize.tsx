import { type PointerEvent as ReactPointerEvent, useEffect, useRef, useState } from 'react'
import { cn } from './cn'
import { useT } from './texts/translate'

// The side panels' widths in pixels.
export const PANEL_WIDTH = {
  sidebar: { default: 280, min: 140, max: 400 },
  chat: { default: 320, min: 200, max: 600 },
  item: { default: 440, min: 280, max: 640 },
}

export interface HorizontalResizeOptions {
  width: number
  onWidthChange(width: number): void
  min: number
  max: number
  // For a panel at the window's right edge: dragging to the left widens it.
  invert?: boolean
  // Called when the handle is let go this far (in pixels) below the minimum.
  onCollapse?(): void
  collapseOvershoot?: number
}

export function useHorizontalResize(options: HorizontalResizeOptions) {
  const latest = useRef(options)
  useEffect(() => {
    latest.current = options
  })
  const [collapsing, setCollapsing] = useState(false)
  const endDrag = useRef<() => void>(undefined)
  useEffect(() => () => endDrag.current?.(), [])

  function onPointerDown(event: ReactPointerEvent<HTMLElement>) {
    if (event.button !== 0) return
    event.preventDefault()
    event.currentTarget.setPointerCapture(event.pointerId)
    endDrag.current?.()

    const { width: startWidth, min, max, invert } = options
    const { onCollapse, collapseOvershoot = 64 } = options
    const startX = event.clientX
    let willCollapse = false

    const { style } = document.documentElement
    const { cursor, userSelect } = style
    style.cursor = 'col-resize'
    style.userSelect = 'none'
    const listeners = new AbortController()
    const { signal } = listeners

    function end() {
      listeners.abort()
      endDrag.current = undefined
      Object.assign(style, { cursor, userSelect })
      setCollapsing(false)
    }
    endDrag.current = end

    function move({ clientX }: PointerEvent) {
      const delta = invert ? startX - clientX : clientX - startX
      const width = startWidth + delta
      willCollapse = onCollapse !== undefined && width < min - collapseOvershoot
      setCollapsing(willCollapse)
      latest.current.onWidthChange(Math.max(min, Math.min(width, max)))
    }

    function release() {
      end()
      if (!willCollapse) return
      // The panel opens again at its old width.
      latest.current.onWidthChange(startWidth)
      latest.current.onCollapse?.()
    }

    document.addEventListener('pointermove', move, { signal })
    document.addEventListener('pointerup', release, { signal })
    document.addEventListener('pointercancel', end, { signal })
  }

  return { onPointerDown, collapsing }
}

export interface ResizeHandleProps {
  side: 'left' | 'right'
  onPointerDown(event: ReactPointerEvent<HTMLElement>): void
  collapsing?: boolean
}

// Lies over the panel's edge, half of it outside. Takes no keys.
export function ResizeHandle({ side, onPointerDown, collapsing = false }: ResizeHandleProps) {
  const t = useT()
  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule cannot hold the grip line
    <div
      role="separator"
      aria-orientation="vertical"
      aria-label={t('resizeHandle.aria')}
      data-collapsing={collapsing || undefined}
      className={cn('resize-handle', side === 'left' ? '-left-1' : '-right-1')}
      onPointerDown={onPointerDown}
    />
  )
}
