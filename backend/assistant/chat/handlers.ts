import type { chatChannels } from '../../../shared/channels/chat'
import type { Basis, HandlersOf } from '../../basis'
import {
  appendMessage,
  hasMessages,
  readHistory,
  removePendingAction,
  setMode,
  truncateHistory,
  waitingProposals,
} from './history'
import type { Masking } from './masking'
import { hiddenAnswers } from './masking'

// None of them waits for anything: what pages send is applied in its order of arrival.
export const chatHandlers: HandlersOf<typeof chatChannels, Basis & { masking: Masking }> = {
  'chat:history-load': (payload, { store }) => ({
    empty: !hasMessages(store),
    ...readHistory(store, payload?.projectKey),
  }),

  'chat:waiting-proposals': (_payload, { store }) => waitingProposals(store),

  'chat:history-append': ({ projectKey, message }, { emit, masking, store }) => {
    // Changes of items are told a moment later: by then they would seem to hide this message, too.
    masking.check()
    const row = store.write(() => appendMessage(store, projectKey, message))
    // A page got its lock while the answer was made from it: the answer stands on the screen.
    if (hiddenAnswers(store, [row]).size > 0) emit('chat:masking-changed', undefined)
  },

  'chat:history-truncate': ({ projectKey, keep, after, last }, context) => {
    context.masking.check()
    truncateHistory(context, projectKey, keep, after, last)
  },

  'chat:pending-action-remove': ({ projectKey, actionId }, { store }) =>
    removePendingAction(store, projectKey, actionId),

  'chat:mode-set': ({ projectKey, mode }, { store }) => setMode(store, projectKey, mode),

  'chat:history-import': ({ messagesByProject, modeByProject }, { store }) => {
    store.write(() => {
      if (hasMessages(store)) return
      for (const [key, messages] of Object.entries(messagesByProject)) {
        for (const message of messages) appendMessage(store, key, message)
      }
      for (const [key, mode] of Object.entries(modeByProject)) {
        store.run('INSERT OR IGNORE INTO chat_modes (chat_key, mode) VALUES (?, ?)', key, mode)
      }
    })
  },
}
