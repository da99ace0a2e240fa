/*
 * Holds whether a language model is configured, as read from the settings; a failed read sets it
 * to null.
 */
import { create } from 'zustand'
import { isLlmConfigured } from '../../shared/assistant/providers'
import { invoke } from '../ui'

// Null: not known, nothing is refused then.
export const useLlmConfigStore = create<{ configured: boolean | null }>(() => ({
  configured: null,
}))

let newestLoad = 0

export async function loadLlmConfig(): Promise<void> {
  newestLoad += 1
  const load = newestLoad
  const configured = await invoke('settings:get').then(
    ({ llm }) => isLlmConfigured(llm),
    () => null,
  )
  // Loads may overlap: only the one started last writes its answer.
  if (load === newestLoad) useLlmConfigStore.setState({ configured })
}
