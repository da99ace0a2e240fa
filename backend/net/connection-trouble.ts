/*
 * Turns a failed connection into the key of a text for the user, by the error's code alone.
 */
import type { MessageKey } from '../../shared/translate'

// Why a server can't be reached. The text names its {host}.
export function connectionTrouble(error: unknown): MessageKey {
  const code = error instanceof Error && 'code' in error ? String(error.code) : ''
  if (code === 'ENOTFOUND' || code === 'EAI_AGAIN') return 'serverTrouble.unknownHost'
  if (code === 'ECONNREFUSED') return 'serverTrouble.nobodyAnswers'
  return isDistrusted(error) ? 'serverTrouble.untrusted' : 'serverTrouble.noConnection'
}

export function isDistrusted(error: unknown): boolean {
  const code = error instanceof Error && 'code' in error ? String(error.code) : ''
  // Matches parts of codes, so both CERT_HAS_EXPIRED and UNABLE_TO_VERIFY_LEAF_SIGNATURE count.
  return /CERT|SIGNATURE|ISSUER/.test(code)
}
