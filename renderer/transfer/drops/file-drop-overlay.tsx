/*
 * Draws the shade over the window and the card at the pointer, in a portal on the body. The
 * pointer comes as a ref, so its moves reach the card through a loop of animation frames and not
 * through React state. The layer takes no pointer events, which lets a hit test at the pointer
 * find what lies beneath.
 */
import { useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { cn, FLOATING_CLASS } from '../../ui'
import { placeDropCard } from './drop-card'

export interface FileDropOverlayProps {
  ownerRect: DOMRect | null
  cardLines: readonly string[]
  // Follows the pointer without a render.
  pointer: { readonly current: { x: number; y: number } }
}

// Shades the window but for the place that would take the files.
export function FileDropOverlay({ ownerRect, cardLines, pointer }: FileDropOverlayProps) {
  return createPortal(
    <div aria-hidden className="pointer-events-none fixed inset-0 z-300">
      {ownerRect ? (
        <div
          className="fixed rounded-lg bg-accent/8 shadow-[0_0_0_100vmax_rgb(0_0_0/8%)] outline-2 outline-accent -outline-offset-2"
          style={boxOf(ownerRect)}
        />
      ) : (
        <div className="fixed inset-0 bg-black/8" />
      )}
      {cardLines.length > 0 && (
        <DropCard key={cardLines.join('\n')} lines={cardLines} pointer={pointer} />
      )}
    </div>,
    document.body,
  )
}

function DropCard({
  lines: [first, second],
  pointer,
}: {
  lines: readonly string[]
  pointer: FileDropOverlayProps['pointer']
}) {
  const card = useRef<HTMLDivElement>(null)
  // A layout effect places the card before the first paint; otherwise it would flash in the top
  // left corner.
  useLayoutEffect(() => {
    let frame = 0
    const follow = () => {
      // Asked for before the element is looked at, so the loop outlives a frame without one. The
      // cleanup cancels the latest request.
      frame = requestAnimationFrame(follow)
      const { current: element } = card
      if (!element) return
      // Measured in each frame, because the place depends on how the text has wrapped.
      const size = { width: element.offsetWidth, height: element.offsetHeight }
      const window = { width: innerWidth, height: innerHeight }
      const { left, top } = placeDropCard(pointer.current, size, window)
      element.style.translate = `${left}px ${top}px`
    }
    follow()
    return () => cancelAnimationFrame(frame)
  }, [pointer])
  return (
    <div
      ref={card}
      className={cn(FLOATING_CLASS, 'fixed top-0 left-0 max-w-80 px-3 py-2 text-chrome-md')}
    >
      <p className="font-current text-fg wrap-anywhere">{first}</p>
      {second && <p className="text-muted">{second}</p>}
    </div>
  )
}

/**
 * The sides of a DOMRect are getters on its prototype, so spreading it into a style would copy
 * nothing.
 */
function boxOf({ left, top, width, height }: DOMRect) {
  return { left, top, width, height }
}
