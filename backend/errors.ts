import { z } from 'zod'
import { messageOf } from '../shared/messages'
import type { Locale } from '../shared/settings/record'
import { type MessageKey, type MessageParams, t } from '../shared/translate'

// A refusal that the user should read. Who asked gets it in the language of his window.
export class UserError extends Error {
  override readonly name: string = 'UserError'

  constructor(
    readonly key: MessageKey,
    readonly params?: MessageParams,
    options?: ErrorOptions,
  ) {
    super(t('ru', key, params), options)
  }
}

// One by a code, for which the page has its words.
export class CodedRefusal extends Error {}

// What a failed request says to the page. Faults of our own are for the log:
// the page then shows its own words.
export function rejectionText(error: unknown, locale: Locale = 'ru'): string {
  if (error instanceof UserError) return t(locale, error.key, error.params)
  if (error instanceof CodedRefusal) return error.message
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

// SQLite names a full disk in three ways, by what it was about to write.
export function isDiskFull(error: unknown): boolean {
  const code = error instanceof Error && 'code' in error ? String(error.code) : ''
  return diskFullCodes.has(code)
}

const diskFullCodes = new Set([
  'ENOSPC',
  'EDQUOT',
  'SQLITE_FULL',
  'SQLITE_IOERR_WRITE',
  'SQLITE_IOERR_SHMSIZE',
])
