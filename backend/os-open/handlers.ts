import type { osOpenChannels } from '../../shared/channels/os-open'
import type { HandlersOf } from '../context'

export const osOpenHandlers: HandlersOf<typeof osOpenChannels> = {
  'osOpen:take-next': (_payload, { openQueue, store }) =>
    // They wait for the unlocking.
    store.isLocked ? null : openQueue.takeNext(),
}
