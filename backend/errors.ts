import { z } from 'zod'
import type { Locale } from '../shared/settings/record'
import { type MessageKey, type MessageParams, t } from '../shared/translate'

// A refusal that the user should read as it stands.
export class UserError extends Error {
  override readonly name = 'UserError'
}

// One that arises where the user's language isn't known.
export class TranslatedError extends UserError {
  constructor(
    readonly key: MessageKey,
    readonly params?: MessageParams,
    options?: ErrorOptions,
  ) {
    super(t('ru', key, params), options)
  }
}

// What a failed request says to the page. Faults of our own are for the log:
// the page then shows its own words.
export function rejectionText(error: unknown, locale: Locale = 'ru'): string {
  if (error instanceof TranslatedError) return t(locale, error.key, error.params)
  if (error instanceof UserError) return error.message
  if (isDiskFull(error)) return 'На диске нет места — изменения не сохранены'
  // The error's own message is a dump of all its issues. Those without words of ours are a fault of
  // the page.
  if (error instanceof z.ZodError) {
    const words = error.issues.map(issue => issue.message).filter(text => /[а-яё]/i.test(text))
    return words.join('; ')
  }
  return ''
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
