// What the store's master password protects. The password opens one random key, from which a key
// of its own is made for each use.
export interface Protection {
  isProtected(): boolean
  checkPassword(password: string): Promise<boolean>
  // 32 bytes. Null: the store has no password, or it is locked.
  key(use: KeyUse): Buffer | null
  // What opens the key of the page locks on the user's other devices, together with the password
  // alone. Null where there is none.
  lockKeyForOthers(): WrappedLockKey | null
  // The same from another device. Null: that is not its password.
  openLockKey(wrapped: unknown, password: string): Promise<Buffer | null>
}

// JSON, as the keyring makes it.
type WrappedLockKey = Record<string, string | number>

export type KeyUse = 'database' | 'attachments' | 'page locks' | 'letters'

// A store without a password: no page can get a lock, and no password opens one.
export const unprotected: Protection = {
  isProtected: () => false,
  checkPassword: async () => false,
  key: () => null,
  lockKeyForOthers: () => null,
  openLockKey: async () => null,
}
