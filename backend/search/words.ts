import { MIN_FTS_TOKEN_LEN } from '../../shared/search/query'
import { foldLetters } from './body-text'

// Letters and digits, as the index parts texts into words.
export const LETTERS = '[\\p{L}\\p{N}\\p{M}\\p{Co}]+'

// Somebody can paste a whole page into the search.
const MAX_WORDS = 50
// Such a word begins many others that have nothing to do with it.
const SHORT_CHARS = 3

// Words as they are looked for. One with signs inside is a phrase of several, with a space
// between them: "ivan@mail.ru" is "ivan mail ru".
export function wordsOf(typed: string): string[] {
  const words = typed.split(/\s+/).map(word => {
    const parts = foldLetters(word).toLowerCase().match(new RegExp(LETTERS, 'gu'))
    return parts?.join(' ') ?? ''
  })
  return words.filter(Boolean).slice(0, MAX_WORDS)
}

// Single letters tell something only where nothing else does.
export function tellingWords(words: readonly string[]): string[] {
  return words.filter(word => word.split(' ').some(part => part.length >= MIN_FTS_TOKEN_LEN))
}

export function isShort(word: string): boolean {
  return word.length <= SHORT_CHARS
}

// These are in the language of the index, which nothing that was typed can reach: a word holds
// nothing but letters, digits and spaces, and stands in quotes.
export function matchOf(words: readonly string[], shortOnesWhole = false): string {
  return words
    .map(word => (shortOnesWhole && isShort(word) ? `"${word}"` : `"${word}" *`))
    .join(' AND ')
}

// Texts that begin with all the words, in their order.
export function startOf(words: readonly string[]): string {
  return `^ "${words.join(' ')}"`
}
