import type { Home } from '../home'
import { isEncrypted } from '../keys/key-file'
import { Keyring } from '../keys/keyring'
import { forgetAddress, knownAddress } from '../keys/known-address'
import type { KeyStorePort } from '../ports'
import { lockedStore, openStore, StoreError } from '../store/open'
import type { Store } from '../store/store'
import { removeFormerForms } from './former-forms'

// Locked, when the store has a password and this device isn't trusted. `mayBePlain`: whether the user
// knows why it has none any more. Somebody else could have put another one in its place.
export async function openAtStart(
  home: Home,
  keyStore: KeyStorePort,
  mayBePlain: () => Promise<boolean> = async () => false,
): Promise<{ store: Store; keyring: Keyring }> {
  if (knownAddress(home) !== null && !isEncrypted(home.database)) {
    if (!(await mayBePlain())) throw new StoreError('exposed', home.machine.letters)
    forgetAddress(home)
  }
  const keyring = new Keyring(home, keyStore)
  const isOpen = !keyring.isProtected() || (await keyring.openByDevice())
  const store = isOpen ? openStore(home.database, keyring.key('database')) : lockedStore()
  // The program may have ended just after the password came or went.
  removeFormerForms(home, keyring.isProtected())
  return { store, keyring }
}
