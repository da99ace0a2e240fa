import { prefersReducedMotion } from './escape-stack'

// Marks where a jump has landed.
export function flashAnchorTarget(element: HTMLElement): void {
  element.classList.remove(FLASH_CLASS)
  // Reading a size applies the removal: the animation starts anew.
  void element.offsetWidth
  element.classList.add(FLASH_CLASS)

  onFirst(element, 'animationend', FLASH_FALLBACK_MS, () => element.classList.remove(FLASH_CLASS))
}

export function scrollToAnchorTarget(
  scroller: HTMLElement,
  top: number,
  target: HTMLElement,
): void {
  const aim = Math.max(top, 0)
  if (prefersReducedMotion()) {
    scroller.scrollTop = aim
    flashAnchorTarget(target)
    return
  }
  onFirst(scroller, 'scrollend', SCROLLEND_FALLBACK_MS, () => flashAnchorTarget(target))
  scroller.scrollTo({ top: aim, behavior: 'smooth' })
}

const FLASH_CLASS = 'zelkora-anchor-flash'

// Reduced motion has no animation, and a jump to where one already is no scroll:
// their ends never come.
const FLASH_FALLBACK_MS = 900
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
