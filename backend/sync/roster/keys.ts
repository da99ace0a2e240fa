import { randomBytes } from 'node:crypto'
import { z } from 'zod'
import type { Roster } from './roster'

// The keys under which the fleet's files are written, one after the other (docs/sync.md: K2).

export const FleetKeySchema = z.object({
  key: z.base64().length(44),
  number: z.int().positive(),
  // The revocations that its maker knew. Their ids are secret to whom they concern.
  without: z.array(z.string()),
})
export type FleetKey = z.infer<typeof FleetKeySchema>

export function keyBytes({ key }: FleetKey): Buffer {
  return Buffer.from(key, 'base64')
}

// The newest that no revoked device received.
export function writingKey(keys: FleetKey[], { revocationsInForce }: Roster): FleetKey | null {
  let newest: FleetKey | null = null
  for (const key of keys) {
    if (!revocationsInForce.every(id => key.without.includes(id))) continue
    if (!newest || key.number > newest.number) newest = key
    else if (key.number === newest.number && key.key > newest.key) newest = key
  }
  return newest
}

export function nextKey(keys: FleetKey[], revocations: string[]): FleetKey {
  return {
    key: randomBytes(32).toString('base64'),
    number: Math.max(0, ...keys.map(({ number }) => number)) + 1,
    without: revocations,
  }
}

export function withKeys(known: FleetKey[], others: FleetKey[]): FleetKey[] {
  const kept = new Set(known.map(({ key }) => key))
  const missing = others.filter(({ key }) => !kept.has(key) && kept.add(key))
  return missing.length > 0 ? [...known, ...missing] : known
}
