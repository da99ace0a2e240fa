// Pictures and embeds arrive after the page, and what is out of sight has no certain height: until
// all is there, the place that was asked for is asked for again on every frame. The first sign that
// the user scrolls himself ends it, and so does the next place that is asked for.

const HOLD_MS = 2000
const SIGNS = ['wheel', 'touchstart', 'mousedown', 'keydown'] as const

export interface ScrollHold {
  isActive(): boolean
  cancel(): void
}

const holds = new WeakMap<HTMLElement, ScrollHold>()

export function releaseScroll(scroller: HTMLElement): void {
  holds.get(scroller)?.cancel()
}

// `target` null: the place is gone.
export function holdScroll(scroller: HTMLElement, target: () => number | null): ScrollHold {
  releaseScroll(scroller)
  let isActive = true
  let frame = 0
  // A long page takes its time until the first frame.
  let end = Number.POSITIVE_INFINITY

  function cancel() {
    isActive = false
    cancelAnimationFrame(frame)
    for (const sign of SIGNS) scroller.removeEventListener(sign, takeOver, true)
  }

  function apply() {
    const top = performance.now() > end ? null : target()
    if (top === null) {
      cancel()
      return
    }
    if (end === Number.POSITIVE_INFINITY) end = performance.now() + HOLD_MS
    if (Math.abs(scroller.scrollTop - top) > 1) scroller.scrollTop = Math.max(0, top)
    frame = requestAnimationFrame(apply)
  }

  // Who is that quick begins at the place, too.
  function takeOver() {
    cancelAnimationFrame(frame)
    if (end === Number.POSITIVE_INFINITY) apply()
    cancel()
  }

  for (const sign of SIGNS) {
    scroller.addEventListener(sign, takeOver, { capture: true, passive: true })
  }
  frame = requestAnimationFrame(apply)
  const hold = { isActive: () => isActive, cancel }
  holds.set(scroller, hold)
  return hold
}
