import type { Log } from '../basis'
import type { Emit } from '../events'
import type { Protection } from '../keys/protection'
import type { Store } from '../store/store'
import type { SyncStorage } from './storages/storage'

// What the exchange works with.
export interface Exchange {
  store: Store
  storage: SyncStorage
  now(): number
  // Letters and digits, as `backend/ids.ts` makes them.
  randomId(length: number): string
  protection: Protection
  // For what the pages have to learn.
  emit: Emit
  log: Log
  // Until when long records wait that went up a moment ago (W7).
  resting: Map<string, number>
  // A segment was taken in, or has gone up with so many records.
  onReceived(): void
  onSent(records: number): void
  // All that the others wrote was read. What this device writes may find no room.
  onRead(): void
  // After the first reading of a device that is new in the fleet: what it need not bring along goes.
  settleIn(): void
}
