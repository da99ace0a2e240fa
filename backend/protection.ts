// What the store's master password protects. The password opens one random key, from which a key
// of its own is made for each use.
export interface Protection {
  isProtected(): boolean
  checkPassword(password: string): Promise<boolean>
  // 32 bytes. Null: the store has no password, or it is locked.
  key(use: KeyUse): Buffer | null
}

export type KeyUse = 'database' | 'attachments' | 'page locks'

// A store without a password: no page can get a lock, and no password opens one.
export const unprotected: Protection = {
  isProtected: () => false,
  checkPassword: async () => false,
  key: () => null,
}
