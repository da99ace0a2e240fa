/*
 * Settles which address a provider starts with, how much of the address field to show, and which
 * offered model to take. The results follow from the arguments and the shared provider table, with
 * no state and no requests.
 */
import {
  classifyLlmEndpoint,
  LLM_PROVIDERS,
  matchesRecommended,
  providerEndpoint,
} from '../../../shared/assistant/providers'
import type { LlmProvider } from '../../../shared/settings/record'

export const CUSTOM_ENDPOINT_HINT = 'http://localhost:11964/v1'

export function defaultEndpoint(provider: LlmProvider): string {
  return providerEndpoint(provider) ?? CUSTOM_ENDPOINT_HINT
}

// "collapsed": the provider's own address, which hardly anybody changes.
export type EndpointFieldMode = 'required' | 'visible' | 'collapsed'

export function endpointFieldMode(provider: LlmProvider, saved = ''): EndpointFieldMode {
  const preset = providerEndpoint(provider)
  if (!preset) return 'required'
  if (classifyLlmEndpoint(preset).kind === 'loopback') return 'visible'
  // Outer spaces and trailing slashes don't count, so the preset with two slashes after it still
  // collapses.
  const address = saved.trim().replace(/\/+$/, '')
  return address === '' || address === preset ? 'collapsed' : 'visible'
}

// The model to go on with, of those that the service offers. Null: none of them for sure.
export function pickDefaultModel(
  saved: string,
  offered: readonly string[],
  provider: LlmProvider,
): string | null {
  if (offered.includes(saved.trim())) return saved
  const recommended = provider === 'custom' ? [] : LLM_PROVIDERS[provider].recommendedModels
  // Without recommendations the first offered id that isn't blank will do: of '' and 'a' it is
  // 'a'.
  if (recommended.length === 0) return offered.find(id => id.trim() !== '') ?? null
  // The order of the recommendations wins over that of the service: with A before B recommended
  // and B, A offered, A is taken.
  for (const name of recommended) {
    const model = offered.find(id => matchesRecommended(provider, id, name))
    if (model) return model
  }
  return null
}
