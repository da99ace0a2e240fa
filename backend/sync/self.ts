import {
  createHash,
  createPrivateKey,
  createPublicKey,
  hkdfSync,
  type KeyObject,
} from 'node:crypto'
import { z } from 'zod'
import type { Store } from '../store/store'
import { nextStamp, type Stamp } from './stamps'

// Who this device is in its fleet. One secret makes both of its pairs of keys, and these its id.

const NODE_LENGTH = 12

export interface Self {
  node: string
  secret: Uint8Array
  // Signs its heads and statements.
  signingKey: KeyObject
  // Opens what is sealed for it.
  sealingKey: KeyObject
  publicKeys: PublicKeys
}

const PublicKeySchema = z.string().regex(/^[\w-]{43}$/)
export const PublicKeysSchema = z.object({ signing: PublicKeySchema, sealing: PublicKeySchema })
export type PublicKeys = z.infer<typeof PublicKeysSchema>

export function newSelf(randomId: (length: number) => string): Self {
  // 50 letters and digits hold 256 random bits.
  return selfOf(createHash('sha256').update(randomId(50)).digest())
}

export function selfOf(secret: Uint8Array): Self {
  const signingKey = privateKey('ed25519', secret)
  const sealingSecret = hkdfSync('sha256', secret, '', 'zelkora sealing key', 32)
  const sealingKey = privateKey('x25519', new Uint8Array(sealingSecret))
  const publicKeys = { signing: publicPart(signingKey), sealing: publicPart(sealingKey) }
  return { node: nodeOfKeys(publicKeys), secret, signingKey, sealingKey, publicKeys }
}

// The name follows from the keys, so nobody can pass off others as those of a device.
export function nodeOfKeys({ signing, sealing }: PublicKeys): string {
  const hash = createHash('sha256').update(`${signing}.${sealing}`).digest('hex')
  return BigInt(`0x${hash}`).toString(36).slice(-NODE_LENGTH)
}

export function privateKey(curve: 'ed25519' | 'x25519', secret: Uint8Array): KeyObject {
  const kind = curve === 'ed25519' ? '70' : '6e'
  const before = Buffer.from(`302e020100300506032b65${kind}04220420`, 'hex')
  return createPrivateKey({
    key: Buffer.concat([before, secret]),
    format: 'der',
    type: 'pkcs8',
  })
}

export function publicPart(key: KeyObject): string {
  // Keys of these curves always have this part.
  return createPublicKey(key).export({ format: 'jwk' }).x as string
}

export function publicKey(curve: 'Ed25519' | 'X25519', part: string): KeyObject {
  return createPublicKey({ key: { kty: 'OKP', crv: curve, x: part }, format: 'jwk' })
}

export function becomeSelf(store: Store, { node, secret }: Self): void {
  store.run(
    `INSERT INTO sync_self (id, node, signing_key) VALUES (1, ?, ?)
     ON CONFLICT (id) DO UPDATE SET node = excluded.node, signing_key = excluded.signing_key`,
    node,
    secret,
  )
}

export function ownNode(store: Store): string {
  return self<{ node: string }>(store, 'node').node
}

export function ownSelf(store: Store): Self {
  return selfOf(self<{ signing_key: Buffer }>(store, 'signing_key').signing_key)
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
  store.run('UPDATE sync_self SET last_stamp = max(last_stamp, ?)', stamp)
}

export function lastMark(store: Store): number {
  return self<{ last_mark: number }>(store, 'last_mark').last_mark
}

function self<Row>(store: Store, column: string): Row {
  const row = store.get<Row>(`SELECT ${column} FROM sync_self`)
  if (!row) throw new Error('Sync is not set up')
  return row
}
