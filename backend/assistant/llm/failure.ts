import { UserError } from '../../errors'
import { connectionTrouble } from '../../net/connection-trouble'

// Why a language model gave no answer, or not all of it, in words for the user. It never holds a
// key or what was sent.
export class LlmFailure extends UserError {}

// A failure of the connection itself.
export function connectionFailure(error: unknown, address: URL): LlmFailure {
  if (error instanceof LlmFailure) return error
  return new LlmFailure(connectionTrouble(error), { host: address.host })
}

export interface Refusal {
  status: number
  // What the service says itself. It can be anything.
  text: string
}

// An answer that says no.
export function refusalFailure(
  { status, text }: Refusal,
  { address, key, model }: { address: URL; key: string | undefined; model: string },
): LlmFailure {
  const { host } = address
  // The refusal of a country has nothing to do with the key.
  if (/\b(country|territory)\b/i.test(text)) {
    return new LlmFailure('llmTrouble.country', { host })
  }
  if (status === 401 || status === 403) {
    return new LlmFailure(key ? 'llmTrouble.keyRefused' : 'llmTrouble.keyWanted', { host })
  }
  if (status === 402 || /insufficient_quota|billing/i.test(text)) {
    return new LlmFailure('llmTrouble.noMoney', { host })
  }
  if (status === 429) {
    return new LlmFailure('llmTrouble.limit', { host })
  }
  if (status === 413 || /context.{0,20}(length|window|size)|too many tokens/i.test(text)) {
    return new LlmFailure('llmTrouble.tooLong', { model })
  }
  if (status === 404 || /model.{0,80}(not (found|exist)|does not exist|unknown)/i.test(text)) {
    return new LlmFailure('llmTrouble.noModel', { host, model })
  }
  if (status >= 300 && status < 400) {
    return new LlmFailure('llmTrouble.redirect', { host })
  }
  if (status >= 500) return new LlmFailure('llmTrouble.down', { host, status })
  const reason = shownReason(text, key)
  return new LlmFailure('llmTrouble.refused', { host, status, reason: reason && `: ${reason}` })
}

const REASON_MAX_CHARS = 200

// Services like to repeat the key that they refuse.
export function shownReason(text: string, key: string | undefined): string {
  const clean = (key ? text.replaceAll(key, '…') : text)
    .replace(/\b(?:sk|key|Bearer)[-_ ][\w*.-]{6,}/gi, '…')
    .replace(/\s+/g, ' ')
    .trim()
  return clean.length > REASON_MAX_CHARS ? `${clean.slice(0, REASON_MAX_CHARS)}…` : clean
}
