import { resolveItemId } from '../../../shared/schedule/occurrence-schedule'
import { prefersReducedMotion } from '../../ui'
import { CALENDAR_EVENT_ID_ATTR } from './event-content'

// What has just been made or moved lights up once, with all its occurrences.

const FLASH_MS = 600

interface Flash {
  itemId: string
  startMs: number
  // Gives the focus on to the event as soon as that is there.
  focused: Element | undefined
}

let flashing: Flash | null = null

export function flashEvents(itemId: string, focused?: Element): void {
  flashing = { itemId, startMs: performance.now(), focused }
  continueFlash()
}

// After the events were drawn anew: those of a new list aren't the ones that began to light up.
export function continueFlash(): void {
  const elapsedMs = performance.now() - (flashing?.startMs ?? 0)
  if (!flashing || elapsedMs > FLASH_MS) return
  if (flashing.focused && flashing.focused === document.activeElement) {
    eventsOf(flashing.itemId)[0]?.focus({ preventScroll: true })
  }
  if (prefersReducedMotion()) return
  for (const event of eventsOf(flashing.itemId)) {
    const ring = (color: string) => ({ boxShadow: `0 0 0 2px ${color}` })
    const frames = [ring('var(--color-accent)'), ring('transparent')]
    event.animate(frames, FLASH_MS).currentTime = elapsedMs
  }
}

export function eventsOf(itemId: string): HTMLElement[] {
  return [...document.querySelectorAll(`[${CALENDAR_EVENT_ID_ATTR}]`)].flatMap(element => {
    const id = element.getAttribute(CALENDAR_EVENT_ID_ATTR) ?? ''
    const event = resolveItemId(id) === itemId && element.closest<HTMLElement>('.fc-event')
    return event || []
  })
}
