import { llmTarget } from '../../shared/assistant/providers'
import type { LlmSettings } from '../../shared/settings/record'

export const NO_SERVER = ''

// Where requests to the language model go. A key belongs to one server.
export function modelServer(llm: LlmSettings): string {
  const target = llmTarget(llm)
  return target && URL.canParse(target) ? new URL(target).origin : NO_SERVER
}
