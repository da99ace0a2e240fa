import { createCipheriv, createDecipheriv, randomBytes, scrypt } from 'node:crypto'
import { promisify } from 'node:util'
import { z } from 'zod'

// A key that lies in a file, under another key or under words that somebody knows.

const bytes = z.base64()

export const WrappedKeySchema = z.object({ nonce: bytes, sealed: bytes })
export type WrappedKey = z.infer<typeof WrappedKeySchema>

export const SecretWrapSchema = WrappedKeySchema.extend({
  salt: bytes,
  // What a single guess costs: 128 bytes * cost * blockSize of memory.
  // The file can come with a backup from elsewhere, hence the limits.
  cost: z
    .int()
    .positive()
    .max(2 ** 20),
  blockSize: z.int().positive().max(8),
})
export type SecretWrap = z.infer<typeof SecretWrapSchema>

// 128 MB, and a third of a second.
export const GUESS_COST = 2 ** 17
const BLOCK_SIZE = 8
const KEY_BYTES = 32
const NONCE_BYTES = 12
const TAG_BYTES = 16

export function wrapKey(key: Buffer, under: Buffer): WrappedKey {
  const nonce = randomBytes(NONCE_BYTES)
  const cipher = createCipheriv('aes-256-gcm', under, nonce)
  const sealed = Buffer.concat([cipher.update(key), cipher.final(), cipher.getAuthTag()])
  return { nonce: nonce.toString('base64'), sealed: sealed.toString('base64') }
}

// Null: it lies under another one.
export function unwrapKey({ nonce, sealed }: WrappedKey, under: Buffer): Buffer | null {
  const content = Buffer.from(sealed, 'base64')
  try {
    const decipher = createDecipheriv('aes-256-gcm', under, Buffer.from(nonce, 'base64'), {
      authTagLength: TAG_BYTES,
    })
    decipher.setAuthTag(content.subarray(-TAG_BYTES))
    return Buffer.concat([decipher.update(content.subarray(0, -TAG_BYTES)), decipher.final()])
  } catch {
    return null
  }
}

export async function wrapBySecret(key: Buffer, secret: string, cost: number): Promise<SecretWrap> {
  const stretching = {
    salt: randomBytes(16).toString('base64'),
    cost,
    blockSize: BLOCK_SIZE,
  }
  return { ...stretching, ...wrapKey(key, await stretch(secret.normalize(), stretching)) }
}

// Some systems write "й" and "ё" as two signs. Earlier versions took a secret as it was given.
export async function unwrapBySecret(wrap: SecretWrap, secret: string): Promise<Buffer | null> {
  for (const form of new Set([secret.normalize(), secret, secret.normalize('NFD')])) {
    const key = unwrapKey(wrap, await stretch(form, wrap))
    if (key) return key
  }
  return null
}

const scryptAsync = promisify<string, Buffer, number, object, Buffer>(scrypt)

function stretch(
  secret: string,
  { salt, cost, blockSize }: Pick<SecretWrap, 'salt' | 'cost' | 'blockSize'>,
): Promise<Buffer> {
  return scryptAsync(secret, Buffer.from(salt, 'base64'), KEY_BYTES, {
    cost,
    blockSize,
    maxmem: 256 * blockSize * (cost + 8),
  })
}
