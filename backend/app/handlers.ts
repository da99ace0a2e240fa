import type { appChannels } from '../../shared/channels/app'
import type { Basis, HandlersOf } from '../basis'
import type { SavedBeside } from '../files/saved-beside'
import { shownFolder } from '../home'
import type { Navigation } from '../navigate/navigation'
import type { SessionTabs } from '../session/tabs'
import { readDiagnostics } from './diagnostics'
import type { ExitFlush } from './exit-flush'
import type { Updates } from './updates'

type Needs = Basis & {
  exitFlush: ExitFlush
  navigation: Navigation
  savedBeside: SavedBeside
  sessionTabs: SessionTabs
  updates: Updates
}

export const appHandlers: HandlersOf<typeof appChannels, Needs> = {
  'app:about': (_, { home, host }) => ({
    ...host.build,
    dataFolder: shownFolder(home.name),
    reports: host.reports && {
      email: host.reports.email,
      canSend: host.reports.service !== undefined,
    },
  }),
  'app:diagnostics': (_, context) => readDiagnostics(context),
  'app:flush-complete': ({ id, ok }, { exitFlush, sessionTabs }, sender) => {
    // Whoever saves has not stopped answering. One that goes on can do so yet, while its tabs come:
    // the first backup of a start asks it then.
    if (exitFlush.goesOn(id)) sessionTabs.answers(sender)
    else sessionTabs.coming(true, sender)
    exitFlush.complete(id, ok, sender.id)
  },

  // A window that was made hidden is shown with its first painted view.
  'app:ui-ready': async (_, { host, log }, sender) => {
    if (sender.page !== 'main') return
    await host.window.show().catch(error => log.error('app:ui-ready', error))
  },

  // Pages ask for it in the same moment in which they begin to listen to events.
  'app:update-state': (_, { updates, navigation, savedBeside }, sender) => {
    if (sender.page === 'main') {
      navigation.pageListens(sender)
      savedBeside.pageListens()
    }
    return updates.current()
  },

  'app:check-for-update': (_, { updates }) => updates.check(),
  'app:download-update': (_, { updates }) => updates.refuse(),
  'app:install-update': (_, { updates }) => updates.refuse(),
  'app:install-update-on-quit': (_, { updates }) => updates.refuse(),
}
