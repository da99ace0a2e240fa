import { createHash, randomBytes, timingSafeEqual } from 'node:crypto'
import type { IncomingMessage } from 'node:http'

export function newToken(): string {
  return randomBytes(32).toString('base64url')
}

export function hashOf(text: string): string {
  return createHash('sha256').update(text).digest('hex')
}

// Whether the request brings the token of this hash. It takes the same time whatever it brings.
export function bringsToken({ headers }: IncomingMessage, tokenHash: string | undefined): boolean {
  const given = /^Bearer +(\S+)$/i.exec(headers.authorization ?? '')?.[1] ?? ''
  const isSame = timingSafeEqual(Buffer.from(hashOf(given)), Buffer.from(tokenHash ?? hashOf('')))
  return isSame && given !== '' && tokenHash !== undefined
}
