import { z } from 'zod'
import { type AssistantModesState, AssistantModesStateSchema } from '../assistant/modes'
import { cappedText } from '../payload-caps'
import { request } from './channel'

// What can't be read is never taken for an empty value: it would be written over.
interface ConfigPart<Value> {
  status: 'ok' | 'unreadable'
  value: Value
}

export interface AssistantConfig {
  persona: ConfigPart<string>
  modesState: ConfigPart<AssistantModesState>
}

const persona = cappedText(1_000_000, 'персона длиннее допустимого')

// Each write replaces its whole part. `began`: what the user has changed, so that what another window
// wrote there stays.
export const assistantChannels = {
  'assistant:get-config': request().answers<AssistantConfig>(),
  'assistant:save-persona': request(
    z.object({ text: persona, began: persona.optional() }),
  ).answers<void>(),
  'assistant:save-modes': request(
    z.object({ state: AssistantModesStateSchema, began: AssistantModesStateSchema.optional() }),
  ).answers<void>(),
}
