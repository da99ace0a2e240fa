import { MAX_URL_CHARS } from '../limits'
import type { LlmProvider, LlmSettings } from '../settings/record'

// The services that the assistant can talk to, and what an address of one means. A custom
// service has only the address that the user gives it.

interface Provider {
  // A brand, the same in every language.
  label: string
  endpoint: string
  isKeyless?: true
  // The best first. Without any, the first model that the service offers is taken.
  recommendedModels: readonly string[]
}

type BuiltinProvider = Exclude<LlmProvider, 'custom'>

export const LLM_PROVIDERS: Readonly<Record<BuiltinProvider, Provider>> = {
  openai: {
    label: 'OpenAI',
    endpoint: 'https://api.openai.com/v1',
    recommendedModels: ['gpt-5-mini', 'gpt-5', 'gpt-4.1-mini', 'gpt-4o-mini'],
  },
  deepseek: {
    label: 'DeepSeek',
    endpoint: 'https://api.deepseek.com/v1',
    recommendedModels: ['deepseek-chat'],
  },
  anthropic: {
    label: 'Anthropic',
    endpoint: 'https://api.anthropic.com/v1',
    recommendedModels: [],
  },
  openrouter: {
    label: 'OpenRouter',
    endpoint: 'https://openrouter.ai/api/v1',
    recommendedModels: [],
  },
  ollama: {
    label: 'Ollama',
    endpoint: 'http://localhost:11434/v1',
    isKeyless: true,
    recommendedModels: [],
  },
  gigachat: {
    label: 'GigaChat',
    endpoint: 'https://gigachat.devices.sberbank.ru/api/v1',
    recommendedModels: ['GigaChat-2', 'GigaChat-2-Pro', 'GigaChat-2-Max', 'GigaChat'],
  },
  yandexgpt: {
    label: 'YandexGPT',
    endpoint: 'https://llm.api.cloud.yandex.net/v1',
    recommendedModels: [
      'yandexgpt-5-lite',
      'aliceai-llm-flash',
      'yandexgpt-5.1',
      'yandexgpt-5-pro',
    ],
  },
}

// Where GigaChat gives a short-lived token for the key.
export const GIGACHAT_OAUTH_URL = 'https://ngw.devices.sberbank.ru:9443/api/v2/oauth'

// Where the requests go while the proxy is on and has no address of its own.
export const DEFAULT_PROXY_ENDPOINT = 'http://127.0.0.1:11964/v1'

// How the address of a server of the user's own may look. LM Studio has this one.
export const DEFAULT_CUSTOM_ENDPOINT = 'http://localhost:1234/v1'

export function providerEndpoint(provider: LlmProvider): string | undefined {
  return provider === 'custom' ? undefined : LLM_PROVIDERS[provider].endpoint
}

const KEY_REQUIRED_HOSTS = new Set(
  Object.values(LLM_PROVIDERS)
    .filter(provider => !provider.isKeyless)
    .map(provider => new URL(provider.endpoint).hostname),
)

function isKeyRequiredHost(endpoint: string): boolean {
  if (!URL.canParse(endpoint)) return false
  return KEY_REQUIRED_HOSTS.has(new URL(endpoint).hostname.replace(/\.+$/, ''))
}

// Yandex puts the folder of the account before the name.
function matchesRecommended(
  provider: LlmProvider,
  offeredId: string,
  recommended: string,
): boolean {
  if (offeredId === recommended) return true
  return provider === 'yandexgpt' && offeredId.endsWith(`/${recommended}`)
}

// Undefined: the chosen one stays.
export function pickDefaultModel(
  chosen: string,
  offered: readonly string[],
  provider: LlmProvider,
): string | undefined {
  if (offered.includes(chosen.trim())) return undefined
  const recommended = provider === 'custom' ? [] : LLM_PROVIDERS[provider].recommendedModels
  if (recommended.length === 0) return offered.find(id => id.trim() !== '')
  for (const name of recommended) {
    const found = offered.find(id => matchesRecommended(provider, id, name))
    if (found) return found
  }
  return undefined
}

type Connection = Pick<
  LlmSettings,
  'provider' | 'endpoint' | 'apiKey' | 'useProxy' | 'proxyEndpoint'
>

// Whether the assistant can be asked at all. Only the hosted services demand a key.
export function isLlmConfigured(llm: Connection): boolean {
  if (llm.apiKey?.trim()) return true
  const target = llmTarget(llm)
  return target !== undefined && !isKeyRequiredHost(target)
}

// Where requests go, without a slash at the end. A custom service without an address: nowhere.
export function llmTarget(llm: Connection): string | undefined {
  if (llm.useProxy) return withoutSlashes(llm.proxyEndpoint) || DEFAULT_PROXY_ENDPOINT
  return withoutSlashes(llm.endpoint) || providerEndpoint(llm.provider)
}

export const NO_SERVER = ''

// A key belongs to one server.
export function modelServer(llm: Connection): string {
  const target = llmTarget(llm)
  return target && URL.canParse(target) ? new URL(target).origin : NO_SERVER
}

export type LlmEndpoint =
  { kind: 'invalid' } | { kind: 'loopback' | 'known' | 'custom'; origin: string; href: string }

const LOOPBACK_HOSTNAMES: ReadonlySet<string> = new Set(['127.0.0.1', '[::1]', 'localhost'])
const KNOWN_ORIGINS = new Set(
  Object.values(LLM_PROVIDERS).map(provider => new URL(provider.endpoint).origin),
)

export function classifyLlmEndpoint(raw: string): LlmEndpoint {
  const text = raw.trim()
  if (/[#?]/.test(text) || !URL.canParse(text)) return { kind: 'invalid' }
  const url = new URL(text)
  const isWeb = url.protocol === 'http:' || url.protocol === 'https:'
  if (!isWeb || url.href.length > MAX_URL_CHARS || url.username || url.password) {
    return { kind: 'invalid' }
  }
  const { origin } = url
  const kind = LOOPBACK_HOSTNAMES.has(url.hostname)
    ? 'loopback'
    : KNOWN_ORIGINS.has(origin)
      ? 'known'
      : 'custom'
  return { kind, origin, href: withoutSlashes(origin + url.pathname) }
}

function withoutSlashes(address = ''): string {
  return address.trim().replace(/\/+$/, '')
}
