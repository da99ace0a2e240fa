import { randomBytes } from 'node:crypto'
import { expect, it, vi } from 'vitest'
import { addressOf, openLetter, sealLetter } from '../../keys/sealed-letter'
import { newSelf } from '../self'
import { openSealed, sealFor } from './boxes'

// When such a pair is cleared away while its key is being read, the thread waits for itself.
vi.mock('node:crypto', async original => ({
  ...(await original<typeof import('node:crypto')>()),
  generateKeyPairSync() {
    throw new Error('Node made a pair of keys')
  },
}))

it('seals for others without a pair of keys that Node makes', () => {
  const { publicKeys, sealingKey } = newSelf(length => 'x'.repeat(length))
  const box = sealFor(publicKeys.sealing, 'head', Buffer.from('привет'))
  expect(openSealed(sealingKey, 'head', box)?.toString()).toBe('привет')

  const key = randomBytes(32)
  expect(openLetter(sealLetter('привет', addressOf(key)), key)).toBe('привет')
})
