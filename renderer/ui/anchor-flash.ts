import { prefersReducedMotion } from './overlays/escape-stack'

// Marks where a jump has landed. By no class: a page that is written in takes a changed
// element for an edit, and puts a new one in its place.
export function flashAnchorTarget(element: HTMLElement): void {
  if (prefersReducedMotion()) return
  element.animate({ boxShadow: [RING, 'none'] }, { duration: 600, easing: 'ease-out' })
}

export function scrollToAnchorTarget(
  scroller: HTMLElement,
  top: number,
  target: HTMLElement,
): void {
  const aim = Math.min(Math.max(top, 0), scroller.scrollHeight - scroller.clientHeight)
  // A jump to where one already is is no scroll: its end would never come.
  const isThere = Math.abs(aim - scroller.scrollTop) < 1
  if (isThere || prefersReducedMotion()) {
    scroller.scrollTop = aim
    flashAnchorTarget(target)
    return
  }
  onFirst(scroller, 'scrollend', SCROLLEND_FALLBACK_MS, () => flashAnchorTarget(target))
  scroller.scrollTo({ top: aim, behavior: 'smooth' })
}

const RING = `0 0 0 2px var(--color-accent),
  0 0 12px 2px color-mix(in srgb, var(--color-accent) 45%, transparent)`

const SCROLLEND_FALLBACK_MS = 700

function onFirst(target: HTMLElement, event: string, fallbackMs: number, run: () => void) {
  const finish = () => {
    clearTimeout(timer)
    target.removeEventListener(event, finish)
    run()
  }
  const timer = setTimeout(finish, fallbackMs)
  target.addEventListener(event, finish)
}
