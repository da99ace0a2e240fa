import { type MessageKey, messageOf } from './messages'
import type { Locale } from './settings/record'

export type { MessageKey } from './messages'
export type MessageParams = Readonly<Record<string, string | number>>

// The way components and plain code are handed a translation.
export type Translate = (key: MessageKey, params?: MessageParams) => string

// A gap in the catalogue is shown, never thrown: first the Russian text, then
// the key itself. A placeholder without a parameter stays as it is. One with forms, as in
// "{count} {count|день|дня|дней}", becomes the one that fits the number.
export function t(locale: Locale, key: MessageKey, params?: MessageParams): string {
  const template = messageOf(locale, key) ?? messageOf('ru', key) ?? key
  if (!params || !template.includes('{')) return template
  return template.replace(PLACEHOLDER_RE, (whole, quote: string, name: string, forms?: string) => {
    if (!Object.hasOwn(params, name)) return whole
    if (forms !== undefined) return quote + formFor(locale, Number(params[name]), forms)
    return quote + inQuotes(String(params[name]), quote)
  })
}

const PLACEHOLDER_RE = /([«“"]?)\{(\w+)(?:\|([^}]*))?\}/g

// A name that has quotes of its own takes the other kind inside of a text's quotes.
const INNER_QUOTES: Record<string, Record<string, string>> = {
  '«': { '«': '„', '»': '“' },
  '“': { '“': '‘', '”': '’' },
  '"': { '"': "'" },
}

function inQuotes(text: string, quote: string): string {
  const inner = INNER_QUOTES[quote]
  return inner ? text.replace(/[«»“”"]/g, sign => inner[sign] ?? sign) : text
}

// By which numbers are written.
export function localeTag(locale: Locale): string {
  return locale === 'en' ? 'en-US' : 'ru-RU'
}

// By which dates are: "5 May 2026". The day comes first everywhere, also in English.
export function dateTag(locale: Locale): string {
  return locale === 'en' ? 'en-GB' : 'ru-RU'
}

// `forms` are the forms of one noun, separated by "|": "день|дня|дней", "day|days".
export function countNoun(locale: Locale, n: number, forms: string): string {
  return `${n} ${formFor(locale, n, forms)}`
}

function formFor(locale: Locale, n: number, forms: string): string {
  const all = forms.split('|')
  return all[Math.min(pluralIndex(locale, n), all.length - 1)] ?? ''
}

function pluralIndex(locale: Locale, n: number): 0 | 1 | 2 {
  if (locale === 'en') return n === 1 ? 0 : 2
  const tens = n % 100
  if (tens >= 11 && tens <= 14) return 2
  const ones = n % 10
  if (ones === 1) return 0
  return ones >= 2 && ones <= 4 ? 1 : 2
}
