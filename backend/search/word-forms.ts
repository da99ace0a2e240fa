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
    if (WITHOUT_SPACES.test(word)) {
      const longer = INDEXES.flatMap(index => wordsAround(store, index, word))
      if (longer.length > 0) found.set(word, [...new Set(longer)])
      continue
    }
    // Of "бизнес-план" the last part has forms, of "Ростов-на-Дону" the first, of "купля-продажа" both.
    // Nothing that ends as "русско-" has any, but "Римского-" has.
    const [, first = '', between = '', last = ''] =
      /^(?:(\S{4,}(?<=[^о]|[ео]го)(?= )|)(.* ))?(\S+)$/.exec(word) ?? []
    const heads = [first, ...formsIn(store, first)]
    const ends = [last, ...formsIn(store, last, first ? undefined : last)]
    const [, ...forms] = heads.flatMap(head => ends.map(end => head + between + end))
    if (forms.length > 0) found.set(word, forms)
  }
  return found
}

// Those with the beginning `known` are found already.
function formsIn(store: Store, word: string, known?: string): string[] {
  const isNew = (each: string) => known === undefined || !each.startsWith(known)
  const stems = stemsOf(word)
  const starts = startsOf(stems).filter(isNew)
  const begun = starts.flatMap(each => INDEXES.flatMap(index => wordsFrom(store, index, each)))
  return [...new Set(begun)].filter(each => each !== word && isNew(each) && isForm(stems, each))
}

// Whether a name has the word in any form.
export function hasForm(name: string, word: string): boolean {
  const parts = searchedWords(name).flatMap(each => each.split(' '))
  return word
    .split(' ')
    .every(part => parts.some(each => each === part || isForm(stemsOf(part), each)))
}

interface Stems {
  // As two rules cut them. None: it is no word of one of the two languages.
  cut: readonly string[]
  // Those of its other forms, if no ending follows in this one.
  shorter: readonly string[]
}

function isForm(stems: Stems, word: string): boolean {
  const others = stemsOf(word)
  return (
    stems.cut.some(stem => others.cut.includes(stem) || others.shorter.includes(stem)) ||
    others.cut.some(stem => stems.shorter.includes(stem))
  )
}

const MIN_CHARS = 3

// The stem of a Russian name can differ from case to case, as that of a verb is sought in it, too: "Елена"
// has "ел", "Еленой" has "елен". So a second one lacks the endings of nouns alone.
function stemsOf(word: string): Stems {
  if (word.length < MIN_CHARS || !/^(?:[а-я]+|[a-z]+)$/.test(word)) return { cut: [], shorter: [] }
  if (word < 'а') return { cut: [englishStem(word)], shorter: [] }
  const whole = word.replace(SHORT_START, start => SHORT_STEMS.get(start) ?? start)
  const cut = [russianStem(whole), whole.replace(NOUN_ENDING, '')]
  return { cut, shorter: withoutEnding(whole) }
}

const NOUN_ENDING = /(?<=...)(?:[ая]ми|(?<=[дртъ])ьми|[ая]х|[ая]м|[оеы]м|о[йю]|[аеийоуыьюя])$/

// What looks like an ending can belong to the stem: "систем" has "систем" and "герой" has "геро". And only
// where no ending follows has a stem a vowel before its last letter that other forms lack: "окон" has "окн",
// "писем" has "письм" and "строек" has "стройк". It never stands before "г" or "д": "Олег" isn't "Ольга".
function withoutEnding(word: string): string[] {
  const stem = word.replace(/ью?$|(?<=о)[йю]$/, '')
  return [stem, ...PASSING_VOWELS.map(([vowel, sign]) => stem.replace(vowel, sign))]
}

const AFTER_CONSONANT = /(?<=[аеиоуыэюя].*[б-джзк-нп-тф-щ])[ео](?=[бвжзк-нп-тф-щ]$)/
const PASSING_VOWELS: [RegExp, sign: string][] = [
  [AFTER_CONSONANT, ''],
  [AFTER_CONSONANT, 'ь'],
  [/(?<=[аеиоуыэюя])[еия](?=[бвжзк-нп-тф-щ]$)/, 'й'],
]

function withVowel(stem: string): string[] {
  return PLACE_OF_VOWEL.test(stem)
    ? [...'еоия'].map(vowel => stem.replace(PLACE_OF_VOWEL, vowel))
    : []
}

const PLACE_OF_VOWEL = /(?:(?<=[аеиоуыэюя])й|(?<=[б-джзк-нп-тф-щ])ь?)(?=[б-джзк-нп-тф-щ]$)/

// The only vowel of a word can go, too: no rule tells "дня" of "день" from "для". And some grow: the "ъ",
// which no other stem has, keeps "имени" apart from "именно" and "матери" from "материя".
const SHORT_STEMS = new Map(
  `дн ден, пн пен, сн сон, рт рот, лб лоб, льд лед, льв лев, льн лен, пс пес, мх мох, рв ров, шв шов,
   рж рож, лж лож, денег деньг, серег серьг,
   имя имъ, имен имъ, время времъ, времен времъ, племя племъ, племен племъ, знамя знамъ, знамен знамъ,
   пламя пламъ, пламен пламъ, семя семъ, семен семъ, семян семъ, бремя бремъ, бремен бремъ,
   мать матъ, матер матъ, дочь дочъ, дочер дочъ`
    .split(',')
    .map(pair => pair.trim().split(' ') as [string, string]),
)
// "дно" isn't "день", and "Семенов" isn't "семя".
const SHORT_START = new RegExp(
  `^(?!дн[аоу]|.+е[нр]ов$)(?:${[...SHORT_STEMS.keys()].join('|')})(?=(?:[аеиоуыюя]|[аеоя][вймх]и?|ью?|ьми)?$)`,
)

// What the forms begin with.
function startsOf({ cut, shorter }: Stems): string[] {
  const short = [...SHORT_STEMS].flatMap(([start, stem]) => (cut.includes(stem) ? start : []))
  // In English the last letter of a stem can be another one: "happy" has "happi".
  const starts = cut.map(stem => stem.replace(/[eiy]$/, ''))
  const all = [...starts, ...shorter, ...cut.flatMap(withVowel), ...short]
  return all.filter(
    (each, at) =>
      all.indexOf(each) === at && !all.some(other => other !== each && each.startsWith(other)),
  )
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
