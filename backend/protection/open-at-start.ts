import type { Home } from '../home'
import { Keyring } from '../keys/keyring'
import type { KeyStorePort } from '../ports'
import { lockedStore, openStore } from '../store/open'
import type { Store } from '../store/store'
import { removeFormerForms } from './former-forms'

// Locked, when the store has a password and this device isn't trusted.
export async function openAtStart(
  home: Home,
  keyStore: KeyStorePort,
): Promise<{ store: Store; keyring: Keyring }> {
  const keyring = new Keyring(home, keyStore)
  const isOpen = !keyring.isProtected() || (await keyring.openByDevice())
  const store = isOpen ? openStore(home.database, keyring.key('database')) : lockedStore()
  // The program may have ended just after the password came or went.
  removeFormerForms(home)
  return { store, keyring }
}
