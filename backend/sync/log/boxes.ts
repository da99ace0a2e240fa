import {
  createCipheriv,
  createDecipheriv,
  diffieHellman,
  hkdfSync,
  type KeyObject,
  randomBytes,
} from 'node:crypto'
import { privateKey, publicKey, publicPart } from '../self'

// Small contents, each under a key of its own. `purpose` says what and where it is: a box can't
// stand in another's place.

const SALT_BYTES = 32
const TAG_BYTES = 16
const NONCE = Buffer.alloc(12)

export function lockBox(key: Uint8Array, purpose: string, content: Uint8Array): Buffer {
  return lock(key, randomBytes(SALT_BYTES), purpose, content)
}

// null: another key, another purpose, or not whole.
export function openBox(key: Uint8Array, purpose: string, box: Uint8Array): Buffer | null {
  const salt = box.subarray(0, SALT_BYTES)
  const content = box.subarray(SALT_BYTES, -TAG_BYTES)
  if (box.length < SALT_BYTES + TAG_BYTES) return null
  const decipher = createDecipheriv('aes-256-gcm', boxKey(key, salt, purpose), NONCE)
  decipher.setAuthTag(box.subarray(-TAG_BYTES))
  try {
    return Buffer.concat([decipher.update(content), decipher.final()])
  } catch {
    return null
  }
}

// Only the owner of the key `sealing` can open it.
export function sealFor(sealing: string, purpose: string, content: Uint8Array): Buffer {
  // Node's own pairs can stop the program for ever: their end waits for a key that is being read.
  const once = privateKey('x25519', randomBytes(32))
  const sender = Buffer.from(publicPart(once), 'base64url')
  return lock(agreedKey(once, sealing), sender, purpose, content)
}

export function openSealed(sealingKey: KeyObject, purpose: string, box: Uint8Array): Buffer | null {
  const sender = Buffer.from(box.subarray(0, SALT_BYTES)).toString('base64url')
  try {
    return openBox(agreedKey(sealingKey, sender), purpose, box)
  } catch {
    // The sender's part isn't a key.
    return null
  }
}

// The same for both sides, and for nobody else.
export function agreedKey(own: KeyObject, other: string): Buffer {
  return diffieHellman({ privateKey: own, publicKey: publicKey('X25519', other) })
}

function lock(key: Uint8Array, salt: Uint8Array, purpose: string, content: Uint8Array): Buffer {
  const cipher = createCipheriv('aes-256-gcm', boxKey(key, salt, purpose), NONCE)
  return Buffer.concat([salt, cipher.update(content), cipher.final(), cipher.getAuthTag()])
}

function boxKey(key: Uint8Array, salt: Uint8Array, purpose: string): Uint8Array {
  return new Uint8Array(hkdfSync('sha256', key, salt, purpose, 32))
}
