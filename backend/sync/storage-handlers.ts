import { homedir } from 'node:os'
import { isAbsolute, relative } from 'node:path'
import type { SyncBackendDescriptor, syncChannels } from '../../shared/channels/sync'
import { t } from '../../shared/translate'
import type { HandlersOf } from '../context'
import { refusal } from '../storage/refusal'
import { manifestStop } from './cycle'
import { detectClouds } from './detect-clouds'
import { probeFolder, probeNetwork } from './probe-storage'
import { fleetIdOf } from './roster/knowledge'
import { changeAccess, chosenStorage } from './service/chosen-storage'
import { refusalKeys } from './service/words'

// Looking for a storage and checking it, and signing in to it anew.
export const storageHandlers: Pick<
  HandlersOf<typeof syncChannels>,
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
    const folderPath = await host.dialogs.openFolder()
    return folderPath === null ? {} : { folderPath }
  },

  'sync:probe-folder': ({ folderPath }, context) => {
    const inside = relative(context.home.root, folderPath)
    if (!inside.startsWith('..') && !isAbsolute(inside)) {
      throw refusal(context, 'syncStorage.ownFolder')
    }
    return probeFolder(folderPath)
  },

  'sync:test-connection': ({ descriptor }, { settings }) =>
    probeNetwork(descriptor, settings.onDevice().uiLocale),

  'sync:access': (_payload, { store }) => {
    const descriptor = chosenStorage(store)?.choice.descriptor
    if (!descriptor) return null
    const login = descriptor.type === 's3' ? descriptor.accessKeyId : descriptor.username
    return { type: descriptor.type, login: login ?? '' }
  },

  'sync:renew-access': async (access, context) => {
    const { store, sync } = context
    const present = chosenStorage(store)?.choice
    if (!present?.descriptor) throw refusal(context, 'syncTrouble.notSetUp')
    const choice = { ...present, descriptor: withAccess(present.descriptor, access) }
    // Another login can lead to another place.
    const stop = await manifestStop(sync.reach(choice).storage, fleetIdOf(store))
    if (stop) throw refusal(context, refusalKeys[stop])
    await sync.change(async () => changeAccess(store, choice))
    return sync.success
  },
}

function withAccess(
  descriptor: SyncBackendDescriptor,
  { login, secret }: { login: string; secret: string },
): SyncBackendDescriptor {
  return descriptor.type === 's3'
    ? { ...descriptor, accessKeyId: login.trim(), secretAccessKey: secret }
    : { ...descriptor, username: login.trim(), password: secret }
}
