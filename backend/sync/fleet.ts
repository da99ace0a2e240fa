import type { KeyObject } from 'node:crypto'
import type { Emit, Log } from '../context'
import type { Protection } from '../protection'
import type { Store } from '../store/store'
import type { Fleet } from './sealed-files'
import type { NewSelf } from './self'
import type { SyncStorage } from './storage'

// What the exchange works with.
export interface Exchange {
  store: Store
  storage: SyncStorage
  fleet: Fleet
  roster: Roster
  now(): number
  // Letters and digits, as `backend/ids.ts` makes them.
  randomId(length: number): string
  protection: Protection
  // For what the pages have to learn.
  emit: Emit
  log: Log
}

export interface Roster {
  // This device too.
  members(): Member[]
  // The old identity of this device vouches for its new one.
  succeed(oldNode: string, next: NewSelf): void
}

export interface Member {
  node: string
  publicKey: KeyObject
  isRevoked: boolean
}
