import { homedir } from 'node:os'
import { isAbsolute, relative } from 'node:path'
import type { syncChannels } from '../../shared/channels/sync'
import { t } from '../../shared/translate'
import type { HandlersOf } from '../context'
import { refusal } from '../storage/refusal'
import { detectClouds } from './detect-clouds'
import { probeFolder, probeNetwork } from './probe-storage'

// Looking for a storage and checking it, before anything is set up.
export const storageHandlers: Pick<
  HandlersOf<typeof syncChannels>,
  'sync:detect-clouds' | 'sync:pick-folder' | 'sync:probe-folder' | 'sync:test-connection'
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
}
