import refusals from '../../../shared/messages/refusal.json'
import { type MessageKey, t } from '../../../shared/translate'
import { translateCached } from './translate'

const REFUSAL_KEYS = Object.keys(refusals) as MessageKey[]

// The backend's own words are Russian and meant for the user: those that the catalogue knows
// come in his language. The words of the transport and the system are not for him: the caller's
// text takes their place.
export function localizeIpcError(error: unknown, fallback: string): string {
  if (!(error instanceof Error) || !/[а-яё]/i.test(error.message)) return fallback
  const known = REFUSAL_KEYS.find(key => t('ru', key) === error.message)
  return known ? translateCached(known) : error.message
}
