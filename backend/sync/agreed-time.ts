import type { Store } from '../store/store'

// D5. In milliseconds. One wrong clock alone must not empty the trash of all devices.
export function agreedTime(store: Store, now: Date): number {
  const newest = store.get<{ time: number | null }>('SELECT max(time) AS time FROM sync_read_heads')
  return Math.min(now.getTime(), newest?.time ?? Number.POSITIVE_INFINITY)
}
