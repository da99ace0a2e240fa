import type { searchChannels } from '../../shared/channels/search'
import type { HandlersOf } from '../context'
import { UserError } from '../errors'

export const searchHandlers: HandlersOf<typeof searchChannels> = {
  'search:query': () => {
    throw new UserError('Поиск ещё не готов')
  },
  'search:file-matches': () => {
    throw new UserError('Поиск ещё не готов')
  },
}
