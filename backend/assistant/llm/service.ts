/*
 * Turns the stored model settings into a service with an address, a key and a patience, and builds
 * the URL and headers that its requests need. serviceOf comes first, as addressOf and headersOf
 * work on its result. headersOf is asynchronous because one provider takes no key directly: there
 * the key is first exchanged over the network for an access token, which a map in this module
 * keeps for later requests.
 */
import { randomUUID } from 'node:crypto'
import {
  classifyLlmEndpoint,
  GIGACHAT_OAUTH_URL,
  llmTarget,
  providerEndpoint,
} from '../../../shared/assistant/providers'
import type { LlmSettings } from '../../../shared/settings/record'
import { LlmFailure, refusalFailure } from './failure'
import { readText, send } from './send'

// The language model that the user chose, as requests reach it.
export interface Service {
  // Without a slash at the end.
  target: string
  model: string
  key: string | undefined
  patienceMs: number
}

/**
 * Throws when the settings lead to no address. With a patience of 30 s a loopback address gets 90
 * s, and any other keeps the 30 s.
 */
export function serviceOf(llm: LlmSettings, patienceMs: number): Service {
  const target = llmTarget(llm)
  if (!target) {
    throw new LlmFailure('llmTrouble.noAddress')
  }
  return {
    target,
    model: llm.model.trim(),
    key: llm.apiKey?.trim() || undefined,
    // A model on this machine takes minutes to read a long question.
    patienceMs: classifyLlmEndpoint(target).kind === 'loopback' ? 3 * patienceMs : patienceMs,
  }
}

export function addressOf({ target }: Service, path: string): URL {
  return new URL(`${target}/${path}`)
}

export async function headersOf(
  service: Service,
  signal: AbortSignal,
): Promise<Record<string, string>> {
  const headers = {
    'Content-Type': 'application/json',
    Accept: 'application/json, text/event-stream',
  }
  const { key, target } = service
  if (!key) return headers
  // Only visible ASCII signs without spaces pass. Node refuses a header value with a line break or
  // a Cyrillic letter, so such a key gets a failure of its own here, before a request is built.
  if (!/^[\x21-\x7e]+$/.test(key)) {
    throw new LlmFailure('llmTrouble.keySigns')
  }
  if (isAt(target, 'gigachat')) {
    return { ...headers, Authorization: `Bearer ${await gigachatToken(service, key, signal)}` }
  }
  // The list of models of this provider knows only this form.
  const own = isAt(target, 'anthropic') && { 'x-api-key': key, 'anthropic-version': '2023-06-01' }
  return { ...headers, Authorization: `Bearer ${key}`, ...own }
}

/**
 * Compares scheme, host and port alone, so another path on the same host still counts as this
 * provider.
 */
function isAt(target: string, provider: 'anthropic' | 'gigachat'): boolean {
  return new URL(target).origin === new URL(providerEndpoint(provider) ?? '').origin
}

// Access tokens last half an hour.
const tokens = new Map<string, { token: string; until: number }>()
const SPARE_MS = 60_000

async function gigachatToken(service: Service, key: string, signal: AbortSignal): Promise<string> {
  const known = tokens.get(key)
  // A token that ends in 50 s is fetched anew, one that ends in 70 s is still used: it must not
  // expire on the way.
  if (known && known.until > Date.now() + SPARE_MS) return known.token
  const address = new URL(GIGACHAT_OAUTH_URL)
  const answer = await send({
    address,
    headers: {
      Authorization: `Basic ${key}`,
      RqUID: randomUUID(),
      Accept: 'application/json',
      'Content-Type': 'application/x-www-form-urlencoded',
    },
    body: 'scope=GIGACHAT_API_PERS',
    signal,
    patienceMs: service.patienceMs,
  })
  const text = await readText(answer)
  const status = answer.statusCode ?? 0
  if (status !== 200) {
    // This server refuses a malformed key as a malformed request.
    const refusal = { status: status === 400 ? 401 : status, text }
    throw refusalFailure(refusal, { ...service, address })
  }
  const token = readToken(text)
  if (!token) throw new LlmFailure('llmTrouble.unclear', { host: address.host })
  // Only the token fetched last is kept, so a change of key leaves no old one behind.
  tokens.clear()
  tokens.set(key, token)
  return token.token
}

function readToken(text: string): { token: string; until: number } | null {
  try {
    const { access_token, expires_at } = JSON.parse(text)
    if (typeof access_token !== 'string') return null
    // Without a usable expires_at the token counts as expired at once: it serves this request, and
    // the next one fetches another.
    return { token: access_token, until: Number(expires_at) || 0 }
  } catch {
    return null
  }
}
