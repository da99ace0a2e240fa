import type { assistantChannels } from '../../shared/channels/assistant'
import type { HandlersOf } from '../context'

export const assistantHandlers: HandlersOf<typeof assistantChannels> = {
  // Nothing can be set up yet.
  'assistant:get-config': () => ({
    persona: { status: 'ok', value: '' },
    modesState: { status: 'ok', value: { overrides: {}, custom: [] } },
  }),
}
