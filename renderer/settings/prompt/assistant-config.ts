/*
 * Sets up three separately saved texts and settings of the assistant, each with its own write
 * request and failure message. Persona and modes are loaded together here; the prompt is not.
 */
import type { AssistantModesState } from '../../../shared/assistant/modes'
import { loadModes } from '../../assistant'
import { invoke } from '../../ui'
import { createKeptPart } from './kept-part'

export const persona = createKeptPart<string>({
  name: 'assistant-persona',
  write: (text, began) => invoke('assistant:save-persona', { text, began }),
  failure: 'assistantConfig.personaSaveFailed',
})

export const modes = createKeptPart<AssistantModesState>({
  name: 'assistant-modes',
  async write(state, began) {
    await invoke('assistant:save-modes', { state, began })
    // Not awaited: the save counts as done once the modes are stored.
    void loadModes()
  },
  failure: 'assistantConfig.modesSaveFailed',
})

export const prompt = createKeptPart<string>({
  name: 'settings-modal-llm-prompt',
  write: (content, began) => invoke('settings:save-llm-prompt', { content, began }),
  failure: 'settings.promptSaveFailed',
})

export function readAssistantConfig(): void {
  // One request serves both loads. If it fails, each part catches that itself.
  const config = invoke('assistant:get-config')
  // Null marks a part as unreadable, and such a part refuses edits and is never written.
  const readable = <Value>(part: { status: string; value: Value }) =>
    part.status === 'ok' ? part.value : null
  void persona.load(async () => readable((await config).persona))
  void modes.load(async () => readable((await config).modesState))
}
