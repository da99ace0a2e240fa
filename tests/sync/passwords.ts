/*
 * Makes a Protection out of plain strings: the key is the SHA-256 of a name, and a lock key for
 * others is that name with a hash made from it and the password.
 */
import { createHash } from 'node:crypto'
import type { Protection } from '../../backend/keys/protection'

// A store with this password. Its key goes by `name`, and stays when the password changes.
export function protectedBy(password: string, name = password): Protection {
  const hashOf = (text: string) => createHash('sha256').update(text).digest()
  const keyOf = (name: string) => hashOf(`key ${name}`)
  const checkOf = (given: string, name: string) => hashOf(`${name} ${given}`).toString('hex')
  return {
    isProtected: () => true,
    checkPassword: async given => given === password,
    key: () => keyOf(name),
    lockKeyForOthers: () => ({ name, check: checkOf(password, name) }),
    openLockKey: async (wrapped, given) => {
      // Takes the name out of the wrapped value, not this store's own.
      const { check, name } = wrapped as { check: string; name: string }
      return check === checkOf(given, name) ? keyOf(name) : null
    },
  }
}
