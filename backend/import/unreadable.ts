import type { Locale } from '../../shared/settings/record'
import { t } from '../../shared/translate'
import { isDiskFull } from '../errors'

// One note that can't be taken apart keeps no other from coming.
export function unreadable(path: string, error: unknown, locale: Locale) {
  if (isDiskFull(error)) throw error
  return { path, skipped: t(locale, 'import.unreadable') }
}
