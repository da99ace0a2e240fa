import type { chatChannels } from '../../shared/channels/chat'
import type { HandlersOf } from '../context'

export const chatHandlers: HandlersOf<typeof chatChannels> = {
  // There is no assistant yet, so nobody has talked to it.
  'chat:history-load': () => ({ empty: true, messagesByProject: {}, modeByProject: {} }),
}
