import { stemmer as englishStem } from '@orama/stemmers/english'
import { stemmer as russianStem } from '@orama/stemmers/russian'
import type { Store } from '../store/store'
import { wordsOf } from './words'

// The other forms of a word that stand in the texts: "договор" for "договора", and the sentences around
// it where no spaces part the words. Those that begin with the word are found by it already.

// By the word.
export type WordForms = ReadonlyMap<string, readonly string[]>
export const noForms: WordForms = new Map()

export function formsOf(store: Store, words: readonly string[]): WordForms {
  const found = new Map<string, readonly string[]>()
  for (const word of words) {
    // Of "бизнес-план" the last part has forms.
    const [, head = '', last = ''] = /^(.* |)(.*)$/.exec(word) ?? []
    if (WITHOUT_SPACES.test(word)) {
      const longer = INDEXES.flatMap(index => wordsAround(store, index, word))
      if (longer.length > 0) found.set(word, [...new Set(longer)])
      continue
    }
    const stem = stemOf(last)
    const start = stem && startOfForms(stem)
    if (!start || last === start) continue
    const forms = [...new Set(INDEXES.flatMap(index => wordsFrom(store, index, start)))].filter(
      each => !each.startsWith(last) && stemOf(each) === stem,
    )
    if (forms.length > 0) {
      found.set(
        word,
        forms.map(form => head + form),
      )
    }
  }
  return found
}

// Whether a name has the word in any form.
export function hasForm(name: string, word: string): boolean {
  const stem = stemOf(word)
  return stem !== null && wordsOf(name).some(each => stemOf(each) === stem)
}

const MIN_CHARS = 3

// Null: it is no word of one of the two languages.
function stemOf(word: string): string | null {
  if (word.length < MIN_CHARS) return null
  if (/^[а-я]+$/.test(word)) return russianStem(word)
  return /^[a-z]+$/.test(word) ? englishStem(word) : null
}

// In English the last letter of a stem can be another one: "happy" has "happi".
function startOfForms(stem: string): string {
  return stem.replace(/[eiy]$/, '')
}

// Japanese and Chinese. A whole sentence is one word of the index there.
const WITHOUT_SPACES = /^[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}ー]+$/u
const FIRST_SUCH_LETTER = '\u3005'
const MOST_SENTENCES = 1000

function wordsAround(store: Store, index: (typeof INDEXES)[number], word: string): string[] {
  const words = `all_words_of_${index}`
  store.run(
    `CREATE VIRTUAL TABLE IF NOT EXISTS temp.${words} USING fts5vocab (main, ${index}, row)`,
  )
  return store
    .all<{ term: string }>(
      `SELECT term FROM ${words} WHERE term >= :first AND instr(term, :word) > 1 LIMIT ${MOST_SENTENCES}`,
      { first: FIRST_SUCH_LETTER, word },
    )
    .map(({ term }) => term)
}

const INDEXES = ['search_index', 'file_index'] as const

// The words of the index that begin so. It is asked for one after the other: reading them in a row
// would touch each place where they stand.
function wordsFrom(store: Store, index: (typeof INDEXES)[number], start: string): string[] {
  const words = `words_of_${index}`
  store.run(
    `CREATE VIRTUAL TABLE IF NOT EXISTS temp.${words} USING fts5vocab (main, ${index}, instance)`,
  )
  // No word holds the sign after which the next one is looked for.
  const next = (from: string) => `(SELECT term FROM ${words} WHERE term >= ${from} LIMIT 1)`
  return store
    .all<{ term: string }>(
      `WITH RECURSIVE found (term) AS (
         SELECT ${next(':start')}
         UNION ALL SELECT ${next('found.term || char(1)')} FROM found WHERE found.term < :end)
       SELECT term FROM found WHERE term < :end LIMIT ${MOST_WORDS}`,
      { start, end: `${start}\u{10ffff}` },
    )
    .map(({ term }) => term)
}

const MOST_WORDS = 5000
