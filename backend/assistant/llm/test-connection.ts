/*
 * Checks a connection draft by really using it: it merges the draft with the stored settings, asks
 * the service for its models and then has one of them answer a tiny question. One time limit
 * covers all these requests together. Failures on the way become a translated text in the reply,
 * and nothing is saved. With listOnly the question is left out, and a failing list fails the whole
 * test.
 */
import { z } from 'zod'
import { pickDefaultModel } from '../../../shared/assistant/providers'
import type { ParsedPayloadOf } from '../../../shared/channels/channel'
import type { LlmTestReply, settingsChannels } from '../../../shared/channels/settings'
import { t } from '../../../shared/translate'
import type { Basis } from '../../basis'
import { rejectionText } from '../../rejection-text'
import { complete } from './completion'
import { changedConnection, isKeyOfOther } from './connection'
import { LlmFailure, refusalFailure } from './failure'
import { readText, send } from './send'
import { addressOf, headersOf, type Service, serviceOf } from './service'

type Wish = ParsedPayloadOf<(typeof settingsChannels)['settings:test-llm']>

const PATIENCE_MS = 30_000
/**
 * With the full 30 s of patience a test gets 90 s in all. At a loopback address serviceOf has
 * already tripled the patience, so there it gets 270 s.
 */
const SILENCES = 3

// Tries the connection as the user is about to store it, at the address that is stored.
export async function testConnection(
  { llmPatienceMs, log, settings }: Basis & { llmPatienceMs: number },
  { listOnly, llm: { apiKey, ...draft } }: Wish,
): Promise<LlmTestReply> {
  let signal: AbortSignal | undefined
  try {
    const { llm } = settings.onDevice()
    const connection = changedConnection(llm, draft)
    // The typed key was taken out of the draft, so that it replaces the stored one only if
    // isKeyOfOther doesn't object to it for this connection.
    const isGiven = apiKey !== undefined && !isKeyOfOther(connection, apiKey)
    const service = serviceOf(
      isGiven ? changedConnection(connection, { apiKey }) : connection,
      Math.min(PATIENCE_MS, llmPatienceMs),
    )
    // The user can't stop a test, so it ends by itself.
    const limit = AbortSignal.timeout(SILENCES * service.patienceMs)
    // Kept outside the try, so that the catch can tell an expired limit from other errors.
    signal = limit
    if (listOnly) {
      return { ok: true, endpoint: service.target, models: await listModels(service, limit) }
    }
    // Some services have no list.
    const models = await listModels(service, limit).catch(() => [])
    // Many services know more names than they list.
    const modelUsed = await tryModel(service, limit).catch(error => {
      // The second try runs under the same limit. If no other model is offered, the error of the
      // first try is the one reported.
      const other = pickDefaultModel(service.model, models, connection.provider)
      if (!other) throw error
      return tryModel({ ...service, model: other }, limit)
    })
    return { ok: true, endpoint: service.target, models, modelUsed }
  } catch (error) {
    const { uiLocale } = settings.onDevice()
    // This check comes first, as a known failure says more than the limit. When the limit ends a
    // request, send passes on the plain abort error, which falls through to the next line.
    if (error instanceof LlmFailure) return { ok: false, error: rejectionText(error, uiLocale) }
    if (signal?.aborted) return { ok: false, error: t(uiLocale, 'llmTrouble.slow') }
    log.error('settings:test-llm', error)
    return { ok: false, error: t(uiLocale, 'llmTrouble.notTested') }
  }
}

/**
 * The words of the answer don't matter: the model counts as working if complete doesn't throw.
 */
async function tryModel(service: Service, signal: AbortSignal): Promise<string> {
  await complete(service, {
    messages: [{ role: 'user', content: 'Ответь одним словом: да' }],
    tools: [],
    signal,
    onText() {},
  })
  return service.model
}

const ModelsSchema = z.object({ data: z.array(z.object({ id: z.string() })).max(10_000) })

async function listModels(service: Service, signal: AbortSignal): Promise<string[]> {
  const address = addressOf(service, 'models')
  const headers = await headersOf(service, signal)
  const answer = await send({ address, headers, signal, patienceMs: service.patienceMs })
  const text = await readText(answer)
  if (answer.statusCode !== 200) {
    throw refusalFailure({ status: answer.statusCode ?? 0, text }, { ...service, address })
  }
  const models = ModelsSchema.safeParse(parse(text))
  if (!models.success) {
    throw new LlmFailure('llmTrouble.noModels', { host: address.host })
  }
  return models.data.data.map(({ id }) => id)
}

/**
 * Undefined doesn't fit ModelsSchema, so an answer that isn't JSON ends as the same failure as one
 * of the wrong shape.
 */
function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
