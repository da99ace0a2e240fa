import { MIN_FTS_TOKEN_LEN } from '../../shared/search/query'
import { LETTER } from '../../shared/text/place-of-word'
import { indexedText } from '../texts/body-text'
import type { WordForms } from './word-forms'

// Somebody can paste a whole page into the search.
const MAX_WORDS = 50
// Without them "C++" and "F#" would be single letters.
const NAME_WITH_SIGNS = /^\p{L}(\+\+|#)$/u
// Up to this length a word begins many others that have nothing to do with it.
const SHORT_CHARS = 5

// Words as they are looked for. One with signs inside is a phrase of several, with a space
// between them: "ivan@mail.ru" is "ivan mail ru".
export function searchedWords(typed: string): string[] {
  const words = typed.split(/\s+/).map(word => {
    const folded = indexedText(word).toLowerCase()
    if (NAME_WITH_SIGNS.test(folded)) return folded
    return folded.match(new RegExp(`${LETTER}+`, 'gu'))?.join(' ') ?? ''
  })
  return words.filter(Boolean).slice(0, MAX_WORDS)
}

// Single letters tell something only where nothing else does. "1/2" is two beside each other.
export function tellingWords(words: readonly string[]): string[] {
  return words.filter(word => word.length >= MIN_FTS_TOKEN_LEN)
}

// These are in the language of the index, which nothing that was typed can reach: a word holds
// no quotes, and stands in them.
export function matchOf(
  words: readonly string[],
  {
    forms,
    shortOnes = 'begun',
  }: { forms?: WordForms; shortOnes?: 'whole' | 'ended' | 'begun' } = {},
): string {
  return words
    .map(word => {
      const isBegun = shortOnes === 'begun' || word.length > SHORT_CHARS
      const ended = shortOnes === 'ended' ? withEndings(word) : [word]
      const begun = isBegun ? [`"${word}" *`] : ended.map(form => `"${form}"`)
      const typed = NAME_WITH_SIGNS.test(word) ? [`"${word}"`] : begun
      const others = (forms?.get(word) ?? []).map(form => `"${form}"`)
      return `(${[...typed, ...others].join(' OR ')})`
    })
    .join(' AND ')
}

// "столом" has to do with "стол", "столько" hasn't.
export function withEndings(word: string): string[] {
  const isNoun = /..[б-джзк-нп-тф-щ]$/.test(word)
  const endings = isNoun ? ENDINGS : /..[a-z]$/.test(word) ? ['s'] : []
  return [word, ...endings.map(ending => word + ending)]
}

const ENDINGS = 'а у ом е ы и ов ей ам ами ах'.split(' ')

// Texts that begin with all the words, in their order.
export function startOf(words: readonly string[]): string {
  return `^ "${words.join(' ')}"`
}
