/*
 * Answers the requests with which the user finds a sync folder or server, has it checked, and
 * replaces the login of the storage in use. Both probes go through forMembers, which adds whether
 * this device already belongs to the fleet found there and closes the storage afterwards. Renewing
 * access tries the new login on the storage first and changes the stored choice only when nothing
 * speaks against it.
 */
import { readdir } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, isAbsolute, join, relative } from 'node:path'
import type {
  FolderProbe,
  NetworkProbe,
  SyncBackendDescriptor,
  syncChannels,
} from '../../shared/channels/sync'
import { t } from '../../shared/translate'
import type { Basis, HandlersOf } from '../basis'
import { answersSoon } from '../disk/answers'
import { realPath } from '../disk/own-files'
import { UserError } from '../errors'
import type { Keyring } from '../keys/keyring'
import { manifestStop } from './cycle'
import { MANIFEST } from './log/manifest'
import { fleetIdOf } from './roster/knowledge'
import { changeAccess, chosenStorage } from './service/chosen-storage'
import type { Sync } from './service/sync'
import { refusalKeys } from './service/words'
import { detectClouds, OWN_FOLDER } from './storages/detect-clouds'
import { StorageFailure } from './storages/failure'
import { isHome } from './storages/home-storage'
import { openFolder, openNetwork } from './storages/open-storage'
import { probeFolder, probeNetwork } from './storages/probe-storage'
import type { SyncStorage } from './storages/storage'

// Looking for a storage and checking it, and signing in to it anew.
export const storageHandlers: Pick<
  HandlersOf<typeof syncChannels, Basis & { keyring: Keyring; sync: Sync }>,
  | 'sync:detect-clouds'
  | 'sync:pick-folder'
  | 'sync:probe-folder'
  | 'sync:test-connection'
  | 'sync:access'
  | 'sync:renew-access'
> = {
  'sync:detect-clouds': async (_payload, { settings }) => {
    const machine = { platform: process.platform, home: homedir(), env: process.env }
    const warning = t(settings.onDevice().uiLocale, 'cloudVendor.gdriveWarning')
    const clouds = await detectClouds(machine)
    return clouds.map(cloud => (cloud.vendor === 'gdrive' ? { ...cloud, warning } : cloud))
  },

  'sync:pick-folder': async (_payload, { host }) => {
    // A dialog closed without a choice gives null, which becomes an empty object rather than an
    // error.
    const folderPath = await host.dialogs.openFolder()
    return folderPath === null ? {} : { folderPath: await placeIn(folderPath) }
  },

  'sync:probe-folder': async ({ folderPath }, context) => {
    // This comes before realPath and the probe, so a folder that doesn't answer ends here with an
    // error instead of holding them up.
    if (!(await answersSoon(folderPath))) {
      throw new StorageFailure('syncStorage.folderUnreadable', { folder: folderPath })
    }
    // With a root of /a, the folder /a/b gives "b" and /a itself gives an empty string, and both
    // are refused; /c gives "../c" and passes. On Windows a folder on another drive gives an
    // absolute path, hence the second test.
    const inside = relative(context.home.root, realPath(folderPath))
    if (!inside.startsWith('..') && !isAbsolute(inside)) {
      throw new UserError('syncStorage.ownFolder')
    }
    return forMembers(context, openFolder(folderPath), probeFolder(folderPath))
  },

  'sync:test-connection': ({ descriptor }, context) => {
    const probe = probeNetwork(descriptor, context.settings.onDevice().uiLocale)
    return forMembers(context, openNetwork(descriptor), probe)
  },

  'sync:access': (_payload, context) => {
    const descriptor = chosenStorage(context)?.choice.descriptor
    if (!descriptor) return null
    // Only the login goes back to the caller, never the secret key or password.
    const login = descriptor.type === 's3' ? descriptor.accessKeyId : descriptor.username
    return { type: descriptor.type, login: login ?? '' }
  },

  'sync:renew-access': async (access, context) => {
    const { keyring, store, sync } = context
    keyring.requireOwner()
    const present = chosenStorage(context)?.choice
    if (!present?.descriptor) throw new UserError('syncTrouble.notSetUp')
    // Everything but the login and secret is carried over from the present choice, so the check
    // below runs on the same storage with the new access.
    const choice = { ...present, descriptor: withAccess(present.descriptor, access) }
    // Another login can lead to another place.
    const stop = await manifestStop(sync.reach(choice).storage, fleetIdOf(store))
    if (stop) throw new UserError(refusalKeys[stop])
    await sync.change(async () => changeAccess(context, choice))
    return sync.success
  },
}

// Among other files ours get a folder of their own, where the other computers look for it too.
async function placeIn(folder: string): Promise<string> {
  // A folder that can't be read counts as empty and is returned as it is. Hidden files and
  // desktop.ini don't count as content either, while a single photo.jpg turns the folder into
  // folder/Zelkora.
  const names = await readdir(folder).catch((): string[] => [])
  const isOurs = names.includes(MANIFEST) || basename(folder) === OWN_FOLDER
  const isFree = names.every(name => /^\.|^desktop\.ini$/i.test(name))
  return isOurs || isFree ? folder : join(folder, OWN_FOLDER)
}

// A device that belongs to the fleet there, and has left it or moved its folder, needs no key.
async function forMembers<Probe extends FolderProbe | NetworkProbe>(
  context: Basis,
  storage: SyncStorage,
  probing: Promise<Probe>,
): Promise<Probe> {
  // The probe is already running when it gets here. The storage is closed whether it succeeds or
  // throws, and only after isHome, which still needs it, has answered.
  try {
    const probe = await probing
    // Membership matters only where a manifest exists and its key isn't open; otherwise the probe
    // goes back unchanged, without isMember.
    if (!probe.manifestExists || probe.hasOpenKey) return probe
    return { ...probe, isMember: await isHome(context, storage) }
  } finally {
    storage.close?.()
  }
}

/**
 * Returns a copy with the two access fields replaced. Spaces around a login are dropped, but the
 * secret is kept exactly as typed, since a space may belong to it.
 */
function withAccess(
  descriptor: SyncBackendDescriptor,
  { login, secret }: { login: string; secret: string },
): SyncBackendDescriptor {
  return descriptor.type === 's3'
    ? { ...descriptor, accessKeyId: login.trim(), secretAccessKey: secret }
    : { ...descriptor, username: login.trim(), password: secret }
}
