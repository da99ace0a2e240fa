import type { llmChannels } from '../../shared/channels/llm'
import type { HandlersOf } from '../context'
import { UserError } from '../errors'

function notYet(): never {
  throw new UserError('Ассистент ещё не готов')
}

export const llmHandlers: HandlersOf<typeof llmChannels> = {
  'llm:chat': notYet,
  'llm:stop': notYet,
  'llm:apply-action': notYet,
  'llm:apply-actions': notYet,
  'llm:cancel-action': notYet,
  'llm:undo-actions': notYet,
  'llm:set-endpoint': notYet,
}
