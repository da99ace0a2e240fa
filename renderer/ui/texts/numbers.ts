import { DEFAULT_LOCALE } from '../../../shared/settings/record'
import { localeTag } from '../../../shared/translate'
import { readCachedLocale } from './locale'

// Rounded to so many digits behind the comma, which is a point in English.
export function decimalText(value: number, digits: number): string {
  return value.toLocaleString(localeTag(readCachedLocale() ?? DEFAULT_LOCALE), {
    minimumFractionDigits: digits,
    maximumFractionDigits: digits,
  })
}
