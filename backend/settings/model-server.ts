import { modelServer } from '../../shared/assistant/providers'
import type { LlmSettings } from '../../shared/settings/record'

// The server can stand in the open, where others can change it: it never gets the key of another one.
export function withKeyOfServer(
  llm: LlmSettings,
  { apiKey, keys }: Pick<LlmSettings, 'apiKey' | 'keys'>,
): LlmSettings {
  const own = keys ? keys[modelServer(llm)] : apiKey
  return { ...(own && { apiKey: own }), ...(keys && { keys }), ...llm }
}
