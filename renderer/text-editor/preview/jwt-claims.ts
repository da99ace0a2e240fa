import { format } from 'date-fns'
import { enUS, ru } from 'date-fns/locale'
import type { MessageKey } from '../../../shared/messages'
import { readCachedLocale, translateCached } from '../../ui'

export interface JwtTimeClaim {
  name: string
  label: string
  // The moment as a text.
  human: string
  // Only of the claim that says when the token ends.
  expired?: boolean
}

const TIME_CLAIMS: readonly (readonly [name: string, label: MessageKey])[] = [
  ['iat', 'jwt.claimIat'],
  ['nbf', 'jwt.claimNbf'],
  ['exp', 'jwt.claimExp'],
]

// What the payload of a token says of its own time.
export function jwtTimeClaims(payloadJson: string, now = new Date()): JwtTimeClaim[] {
  const payload = parsedObject(payloadJson)
  const locale = readCachedLocale() === 'en' ? enUS : ru
  return TIME_CLAIMS.flatMap(([name, label]) => {
    const seconds = payload[name]
    if (typeof seconds !== 'number') return []
    const moment = new Date(seconds * 1000)
    if (Number.isNaN(moment.getTime())) return []
    const human = format(moment, 'd MMMM yyyy, HH:mm:ss', { locale })
    const claim = { name, label: translateCached(label), human }
    return [name === 'exp' ? { ...claim, expired: moment < now } : claim]
  })
}

function parsedObject(json: string): Readonly<Record<string, unknown>> {
  try {
    const value: unknown = JSON.parse(json)
    if (typeof value === 'object' && value !== null) return { ...value }
  } catch {
    // A token can hold anything.
  }
  return {}
}
