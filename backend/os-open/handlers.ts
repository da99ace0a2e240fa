import type { osOpenChannels } from '../../shared/channels/os-open'
import type { Basis, HandlersOf } from '../basis'
import type { OpenQueue } from './queue'

export const osOpenHandlers: HandlersOf<typeof osOpenChannels, Basis & { openQueue: OpenQueue }> = {
  'osOpen:take-next': (_payload, { openQueue, store }) =>
    // Files that the system asked for wait for the unlocking.
    store.isLocked ? null : openQueue.takeNext(),
}
