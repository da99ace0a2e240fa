import { stemmer as englishStem } from '@orama/stemmers/english'
import { stemmer as russianStem } from '@orama/stemmers/russian'
import type { Store } from '../store/store'
import { searchedWords } from './words'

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
    const stems = stemsOf(last)
    const [start] = stems.map(startOfForms).sort((a, b) => a.length - b.length)
    const starts = start ? [start, ...withPassingVowel(start)].filter(each => each !== last) : []
    const begun = starts.flatMap(each => INDEXES.flatMap(index => wordsFrom(store, index, each)))
    const forms = [...new Set(begun)].filter(each => !each.startsWith(last) && isForm(stems, each))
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
  const stems = stemsOf(word)
  return searchedWords(name).some(each => isForm(stems, each))
}

function isForm(stems: readonly string[], word: string): boolean {
  return stemsOf(word).some((stem, at) => stem === stems[at])
}

const MIN_CHARS = 3

// None: it is no word of one of the two languages. The stem of a Russian name can differ from case to
// case, as that of a verb is sought in it, too: "Елена" has "ел", "Еленой" has "елен". So a second one
// lacks the endings of nouns alone.
function stemsOf(word: string): string[] {
  if (word.length < MIN_CHARS) return []
  if (/^[а-я]+$/.test(word)) {
    const stem = russianStem(word)
    return [stem, word.replace(NOUN_ENDING, ''), stem.replace(PASSING_VOWEL, '')]
  }
  return /^[a-z]+$/.test(word) ? [englishStem(word)] : []
}

const NOUN_ENDING = /(?<=...)(?:[ая]ми|[ая]х|[ая]м|[оеы]м|о[йю]|[аеийоуыьюя])$/

const PASSING_VOWEL = /(?<=..[^аеиоуыэюя])(?:[ое](?=к$)|е(?=[цнл]$))/

// In English the last letter of a stem can be another one: "happy" has "happi".
function startOfForms(stem: string): string {
  return stem.replace(/[eiy]$/, '')
}

// "списк" stands in "список", too. What both begin with would be the beginning of thousands of others:
// "полн" has "пол".
function withPassingVowel(stem: string): string[] {
  const [, start, end = ''] = /^(..+[^аеиоуыэюя])([кцнл])$/.exec(stem) ?? []
  return start ? ['е', 'о'].map(vowel => start + vowel + end) : []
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
