import { TRASH_TTL_DAYS } from '../../../shared/limits'

const DAY_MS = 24 * 60 * 60 * 1000

// Until a deleted item goes for good. Not above 0: with the next cleaning.
export function daysLeft(deletedAt: string, now: number): number {
  const left = Math.ceil((Date.parse(deletedAt) - now) / DAY_MS + TRASH_TTL_DAYS)
  return Number.isNaN(left) ? 0 : left
}
