import { createPrivateKey, createPublicKey, generateKeyPairSync, type KeyObject } from 'node:crypto'
import type { Store } from '../store/store'
import { later, nextStamp, type Stamp } from './stamps'

// Who this device is in its fleet.

export const NODE_LENGTH = 12

export interface NewSelf {
  node: string
  signingKey: KeyObject
  // What the others check its heads with.
  publicKey: KeyObject
}

export function newSelf(node: string): NewSelf {
  const { privateKey, publicKey } = generateKeyPairSync('ed25519')
  return { node, signingKey: privateKey, publicKey }
}

export function becomeSelf(store: Store, { node, signingKey }: NewSelf): void {
  store.run(
    `INSERT INTO sync_self (id, node, signing_key) VALUES (1, ?, ?)
     ON CONFLICT (id) DO UPDATE SET node = excluded.node, signing_key = excluded.signing_key`,
    node,
    signingKey.export({ type: 'pkcs8', format: 'der' }),
  )
}

export function ownNode(store: Store): string {
  return self<{ node: string }>(store, 'node').node
}

export function ownKeys(store: Store): { signingKey: KeyObject; publicKey: KeyObject } {
  const { signing_key: key } = self<{ signing_key: Buffer }>(store, 'signing_key')
  const signingKey = createPrivateKey({ key, type: 'pkcs8', format: 'der' })
  return { signingKey, publicKey: createPublicKey(signingKey) }
}

export function lastStamp(store: Store): Stamp {
  return self<{ last_stamp: Stamp }>(store, 'last_stamp').last_stamp
}

export function makeStamp(store: Store, clockMs: number): Stamp {
  const stamp = nextStamp(lastStamp(store), clockMs, ownNode(store))
  store.run('UPDATE sync_self SET last_stamp = ?', stamp)
  return stamp
}

// Whatever is written from now on is later than what was read.
export function rememberStamp(store: Store, stamp: Stamp): void {
  store.run('UPDATE sync_self SET last_stamp = ?', later(lastStamp(store), stamp))
}

export function nextMark(store: Store): number {
  store.run('UPDATE sync_self SET last_mark = last_mark + 1')
  return lastMark(store)
}

export function lastMark(store: Store): number {
  return self<{ last_mark: number }>(store, 'last_mark').last_mark
}

function self<Row>(store: Store, column: string): Row {
  const row = store.get<Row>(`SELECT ${column} FROM sync_self`)
  if (!row) throw new Error('Sync is not set up')
  return row
}
