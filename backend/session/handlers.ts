import type { sessionChannels } from '../../shared/channels/session'
import type { HandlersOf } from '../context'

export const sessionHandlers: HandlersOf<typeof sessionChannels> = {
  'session:tabs-save': (snapshot, { sessionTabs }, sender) => sessionTabs.save(snapshot, sender.id),
  'session:tabs-take': ({ loadId }, { sessionTabs }, sender) => sessionTabs.take(loadId, sender.id),
}
