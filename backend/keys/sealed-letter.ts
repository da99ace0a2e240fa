import {
  createPrivateKey,
  createPublicKey,
  diffieHellman,
  hkdfSync,
  type KeyObject,
  randomBytes,
} from 'node:crypto'
import { unwrapKey, type WrappedKey, WrappedKeySchema, wrapKey } from './wrapped-key'

// What can be written while the store is locked, and read only when it is open: whoever has the
// address seals a letter, and takes the key to it along with him.

export const LetterSchema = WrappedKeySchema.extend({ sender: WrappedKeySchema.shape.nonce })
export type Letter = WrappedKey & { sender: string }

const DER = { format: 'der', type: 'spki' } as const

export function addressOf(key: Buffer): string {
  return createPublicKey(privateKey(key)).export(DER).toString('base64')
}

export function sealLetter(text: string, address: string): Letter {
  const to = createPublicKey({ ...DER, key: Buffer.from(address, 'base64') })
  // Node's own pairs can stop the program for ever: their end waits for a key that is being read.
  const once = privateKey(randomBytes(32))
  const sender = createPublicKey(once).export(DER)
  const under = commonKey(once, to, sender)
  return { sender: sender.toString('base64'), ...wrapKey(Buffer.from(text), under) }
}

// Null: it was sealed for another store.
export function openLetter({ sender, ...sealed }: Letter, key: Buffer): string | null {
  const from = Buffer.from(sender, 'base64')
  const under = commonKey(privateKey(key), createPublicKey({ ...DER, key: from }), from)
  return unwrapKey(sealed, under)?.toString() ?? null
}

function commonKey(privateKey: KeyObject, publicKey: KeyObject, sender: Buffer): Buffer {
  const secret = diffieHellman({ privateKey, publicKey })
  return Buffer.from(hkdfSync('sha256', secret, sender, 'zelkora letter', 32))
}

// Any 32 bytes are one. Node takes them in their standard wrapping only.
function privateKey(key: Buffer): KeyObject {
  const start = Buffer.from('302e020100300506032b656e04220420', 'hex')
  return createPrivateKey({ key: Buffer.concat([start, key]), format: 'der', type: 'pkcs8' })
}
