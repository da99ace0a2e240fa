import { z } from 'zod'
import { messageOf } from '../shared/messages'
import type { Locale } from '../shared/settings/record'
import { type MessageKey, t } from '../shared/translate'
import { CodedRefusal, isDiskFull, isWriteRefused, UserError } from './errors'

UserError.textOf = (key, params) => t('ru', key, params)

// What a failed request says to the page. Faults of our own are for the log:
// the page then shows its own words.
export function rejectionText(error: unknown, locale: Locale = 'ru'): string {
  if (error instanceof UserError) return t(locale, error.key, error.params)
  if (error instanceof CodedRefusal) return error.message
  if (isWriteRefused(error)) return t(locale, 'refusal.diskRefuses')
  if (isDiskFull(error)) return t(locale, 'refusal.diskFull')
  // The error's own message is a dump of all its issues.
  if (error instanceof z.ZodError) {
    return [...new Set(error.issues.map(({ message }) => payloadText(message, locale)))].join('; ')
  }
  return ''
}

// What users can bring about has a message of the catalogue. The other Russian texts name limits
// that only a page at fault exceeds, and the library's own are for nobody.
function payloadText(message: string, locale: Locale): string {
  if (messageOf('ru', message)) return t(locale, message as MessageKey)
  if (!/[а-яё]/i.test(message)) return ''
  return locale === 'ru' ? message : t(locale, 'refusal.payload')
}
