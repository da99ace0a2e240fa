import { resolveItemId } from '../../../shared/schedule/occurrence-schedule'
import { prefersReducedMotion } from '../../ui'
import { CALENDAR_EVENT_ID_ATTR } from './event-content'

// What has just been made or moved lights up once, with all its occurrences.

const FLASH_MS = 600

let flashing: { itemId: string; startMs: number } | null = null

export function flashEvents(itemId: string): void {
  flashing = { itemId, startMs: performance.now() }
  continueFlash()
}

// After the events were drawn anew: those of a new list aren't the ones that began to light up.
export function continueFlash(): void {
  const elapsedMs = performance.now() - (flashing?.startMs ?? 0)
  if (!flashing || elapsedMs > FLASH_MS || prefersReducedMotion()) return
  for (const element of document.querySelectorAll(`[${CALENDAR_EVENT_ID_ATTR}]`)) {
    const id = element.getAttribute(CALENDAR_EVENT_ID_ATTR) ?? ''
    if (resolveItemId(id) !== flashing.itemId) continue
    const ring = (color: string) => ({ boxShadow: `0 0 0 2px ${color}` })
    const frames = [ring('var(--color-accent)'), ring('transparent')]
    const animation = element.closest('.fc-event')?.animate(frames, FLASH_MS)
    if (animation) animation.currentTime = elapsedMs
  }
}
