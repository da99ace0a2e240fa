// The store's master password, which also opens pages with a lock.
export interface Protection {
  isProtected(): boolean
  checkPassword(password: string): Promise<boolean>
}

// A store without a password: no page can get a lock, and no password opens one.
export const unprotected: Protection = {
  isProtected: () => false,
  checkPassword: async () => false,
}
