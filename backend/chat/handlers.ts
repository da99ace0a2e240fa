/*
 * Answers the chat's channels without an assistant: loading gives an empty history, and the other
 * channels throw one and the same `UserError`.
 */
import type { chatChannels } from '../../shared/channels/chat'
import type { HandlersOf } from '../context'
import { UserError } from '../errors'

/**
 * Returning `never` lets it stand for handlers with different answers.
 */
function notYet(): never {
  throw new UserError('Ассистент ещё не готов')
}

export const chatHandlers: HandlersOf<typeof chatChannels> = {
  'chat:history-load': () => ({ empty: true, messagesByProject: {}, modeByProject: {} }),
  'chat:history-append': notYet,
  'chat:history-truncate': notYet,
  'chat:pending-action-remove': notYet,
  'chat:mode-set': notYet,
  'chat:history-import': notYet,
}
