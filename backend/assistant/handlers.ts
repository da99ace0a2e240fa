import type { assistantChannels } from '../../shared/channels/assistant'
import type { HandlersOf } from '../basis'
import { readConfig, savePart } from './config'

export const assistantHandlers: HandlersOf<typeof assistantChannels> = {
  'assistant:get-config': (_payload, context) => readConfig(context),
  'assistant:save-persona': ({ text }, context) => savePart(context, 'persona', text),
  'assistant:save-modes': ({ state }, context) => savePart(context, 'modes', state),
}
