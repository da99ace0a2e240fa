import { type Home, openHome } from '../backend/home'
import type { Keyring } from '../backend/keys/keyring'
import { openAtStart } from '../backend/protection/open-at-start'
import type { Store } from '../backend/store/store'
import type { Arguments } from './arguments'
import { keyStore } from './desktop/key-store'
import { type LocalPort, openPort } from './server/port'
import { claimInstance, type Instance } from './single-instance'

// What is the program's alone while it runs.
export interface Opened {
  home: Home
  instance: Instance
  store: Store
  keyring: Keyring
  place: LocalPort
}

// Null when the program runs already and took over what this start asks for.
export async function open(wanted: Arguments): Promise<Opened | null> {
  const home = openHome(wanted.home)
  const instance = await claimInstance(home.root, wanted)
  if (!instance) return null
  return { home, instance, ...(await openAtStart(home, keyStore)), place: await openPort() }
}
