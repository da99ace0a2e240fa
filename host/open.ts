import { homedir } from 'node:os'
import { join } from 'node:path'
import { existsSync, readdirSync, requireOwn, rmSync, statSync } from '../backend/disk/own-files'
import { type Home, openHome } from '../backend/home'
import type { Keyring } from '../backend/keys/keyring'
import { takeBackLog } from '../backend/protection/former-forms'
import { openAtStart } from '../backend/protection/open-at-start'
import { StoreError } from '../backend/store/open'
import type { Store } from '../backend/store/store'
import type { Arguments } from './arguments'
import { keyStore } from './desktop/key-store'
import { type LocalPort, openPort } from './server/port'
import { claimInstance, type Instance } from './single-instance'
import type { WindowLook } from './trouble-window'

// What is the program's alone while it runs.
export interface Opened {
  home: Home
  instance: Instance
  store: Store
  keyring: Keyring
  place: LocalPort
}

// Null when the program runs already and took over what this start asks for.
export async function open(
  wanted: Arguments,
  browser: string | null,
  look: WindowLook,
): Promise<Opened | null> {
  const home = openHome(wanted.home, browser?.startsWith('/snap/') ? SNAP_FOLDER : undefined)
  const instance = await claimInstance(home.name, wanted)
  if (!instance) {
    if (wanted.restore) throw new StoreError('busy', home.name)
    return null
  }
  takeBackLog(home)
  if (wanted.restore) {
    const { bringBackAndTell } = await import('./program')
    await bringBackAndTell(home, wanted.restore)
  }
  requireOwn(home.database, 'file')
  // Better than a store without its pictures, or without backups.
  for (const folder of [home.attachments, home.backups]) requireOwn(folder, 'folder')
  if (isLost(home)) {
    const { settleLoss } = await import('./program')
    await settleLoss(home, browser, look)
  }
  // There the browser once kept what was typed.
  for (const name of ['browser', 'browser-paper']) {
    rmSync(join(home.root, name), { recursive: true, force: true })
  }
  const opened = await openAtStart(home, keyStore, async () => {
    const { mayBePlain } = await import('./program')
    return mayBePlain()
  })
  return { home, instance, ...opened, place: await openPort() }
}

// The file of the store is gone, and what belongs to it lies there still.
function isLost({ backups, backupState, database, keys, tabs }: Home): boolean {
  if (statSync(database, { throwIfNoEntry: false })?.size) return false
  return [backupState, keys, tabs].some(existsSync) || (existsSync(backups) && !isEmpty(backups))
}

const isEmpty = (folder: string) => readdirSync(folder).length === 0

// All that a browser in a snap can read of hidden folders and their like.
const SNAP_FOLDER = join(homedir(), 'snap/chromium/common/zelkora')
