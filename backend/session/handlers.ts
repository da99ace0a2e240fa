/*
 * Answers the session channels by handing each request to the tab layouts, which need the sender
 * to tell windows apart, or to the places in the store, where one key is shared by all windows.
 */
import type { sessionChannels } from '../../shared/channels/session'
import type { Basis, HandlersOf } from '../basis'
import { keepPlace, readPlaces } from './places'
import type { SessionTabs } from './tabs'

export const sessionHandlers: HandlersOf<
  typeof sessionChannels,
  Basis & { sessionTabs: SessionTabs }
> = {
  'session:tabs-save': (snapshot, { sessionTabs }, sender) => sessionTabs.save(snapshot, sender),
  'session:places': (_payload, { store }) => readPlaces(store),
  'session:keep-place': (place, { store }) => keepPlace(store, place),
  'session:tabs-take': ({ loadId }, { sessionTabs }, sender) => sessionTabs.take(loadId, sender),
  'session:tabs-coming': ({ isDone }, { sessionTabs }, sender) =>
    sessionTabs.coming(isDone, sender),
}
