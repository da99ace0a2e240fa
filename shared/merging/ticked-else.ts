import { wordsOf } from './changed-parts'
import { hasOtherWords } from './merge-words'

type Entry = Readonly<Record<string, unknown>>

// As in the lists of a page: what one has ticked isn't done where the other has made something else of it.
export function isTickedElse(merged: Entry, one: Entry, other: Entry): boolean {
  if (!merged.done || one.done === other.done) return false
  const [ticked, now] = [one.done ? one : other, merged].map(({ text }) =>
    wordsOf(String(text))
      .slice(0, MAX_WORDS)
      .map(word => `${word}\0`),
  )
  return hasOtherWords(ticked!, now!)
}

// Longer ones take too long to compare.
const MAX_WORDS = 1000
