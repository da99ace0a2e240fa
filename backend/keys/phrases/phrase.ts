import { randomInt } from 'node:crypto'
import type { Locale } from '../../../shared/settings/record'
import { phraseWords } from '../../../shared/text/phrase-words'
import { ENGLISH_WORDS } from './english-words'
import { RUSSIAN_WORDS } from './russian-words'

// Words that a person writes down and that open a key. Each stands for 11 random bits.
export function makePhrase(words: number, locale: Locale): string {
  const list = locale === 'ru' ? RUSSIAN_WORDS : ENGLISH_WORDS
  return Array.from({ length: words }, () => list[randomInt(list.length)]).join(' ')
}

// What a typed phrase means: the same however it is typed.
export function phraseText(typed: string): string {
  return phraseWords(typed).join(' ')
}
