// Pictures and embeds arrive after the page: until they have, the place that was asked for
// is asked for again on every frame. The first sign that the user scrolls himself ends it.

const HOLD_MS = 2000
const SIGNS = ['wheel', 'touchstart', 'mousedown', 'keydown'] as const

export interface ScrollHold {
  isActive(): boolean
  cancel(): void
}

// `target` null: the place is gone.
export function holdScroll(scroller: HTMLElement, target: () => number | null): ScrollHold {
  const end = performance.now() + HOLD_MS
  let isActive = true
  let frame = 0

  function cancel() {
    isActive = false
    cancelAnimationFrame(frame)
    for (const sign of SIGNS) scroller.removeEventListener(sign, cancel, true)
  }

  function apply() {
    const top = target()
    if (top === null || performance.now() > end) {
      cancel()
      return
    }
    if (Math.abs(scroller.scrollTop - top) > 1) scroller.scrollTop = Math.max(0, top)
    frame = requestAnimationFrame(apply)
  }

  for (const sign of SIGNS) {
    scroller.addEventListener(sign, cancel, { capture: true, passive: true })
  }
  frame = requestAnimationFrame(apply)
  return { isActive: () => isActive, cancel }
}
