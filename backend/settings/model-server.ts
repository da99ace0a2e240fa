import { llmTarget } from '../../shared/assistant/providers'
import type { LlmSettings } from '../../shared/settings/record'

export const NO_SERVER = ''

// Where requests to the language model go. A key belongs to one server.
export function modelServer(llm: LlmSettings): string {
  const target = llmTarget(llm)
  return target && URL.canParse(target) ? new URL(target).origin : NO_SERVER
}

// The server can stand in the open, where others can change it: it never gets the key of another one.
export function withKeyOfServer(
  llm: LlmSettings,
  { apiKey, keys }: Pick<LlmSettings, 'apiKey' | 'keys'>,
): LlmSettings {
  const own = keys ? keys[modelServer(llm)] : apiKey
  return { ...(own && { apiKey: own }), ...(keys && { keys }), ...llm }
}
