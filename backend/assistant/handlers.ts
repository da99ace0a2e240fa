import type { assistantChannels } from '../../shared/channels/assistant'
import type { HandlersOf } from '../context'
import { UserError } from '../errors'

function notYet(): never {
  throw new UserError('Ассистент ещё не готов')
}

export const assistantHandlers: HandlersOf<typeof assistantChannels> = {
  'assistant:get-config': () => ({
    persona: { status: 'ok', value: '' },
    modesState: { status: 'ok', value: { overrides: {}, custom: [] } },
  }),
  'assistant:save-persona': notYet,
  'assistant:save-modes': notYet,
}
