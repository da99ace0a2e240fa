import type { LlmProvider, LlmSettings } from '../../shared/settings/record'

// The public services of the providers. They all need a key; a server of the
// user's own does not.
const hosts: Partial<Record<LlmProvider, string>> = {
  openai: 'api.openai.com',
  deepseek: 'api.deepseek.com',
  anthropic: 'api.anthropic.com',
  openrouter: 'openrouter.ai',
  gigachat: 'gigachat.devices.sberbank.ru',
  yandexgpt: 'llm.api.cloud.yandex.net',
}

// Whether the assistant can be asked at all with this connection.
export function isLlmConfigured(llm: LlmSettings): boolean {
  if (llm.apiKey?.trim()) return true
  if (llm.useProxy) return !needsKey(llm.proxyEndpoint)
  if (llm.endpoint?.trim()) return !needsKey(llm.endpoint)
  return llm.provider === 'ollama'
}

function needsKey(endpoint = ''): boolean {
  const address = endpoint.trim()
  return URL.canParse(address) && Object.values(hosts).includes(new URL(address).hostname)
}
