import { createHash } from 'node:crypto'
import type { Protection } from '../../backend/protection'

// A store with this password. Each has a key of its own; `name` tells them apart.
export function protectedBy(password: string, name = ''): Protection {
  const hashOf = (text: string) => createHash('sha256').update(text).digest()
  const keyOf = (given: string, name: string) => hashOf(`${name} ${given}`)
  const checkOf = (given: string, name: string) => hashOf(`${name} ${given}!`).toString('hex')
  return {
    isProtected: () => true,
    checkPassword: async given => given === password,
    key: () => keyOf(password, name),
    lockKeyForOthers: () => ({ name, check: checkOf(password, name) }),
    openLockKey: async (wrapped, given) => {
      const { check, name } = wrapped as { check: string; name: string }
      return check === checkOf(given, name) ? keyOf(given, name) : null
    },
  }
}
