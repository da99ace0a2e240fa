import { foldCase, markedForms } from '../../shared/text/fold-letters'
import { INLINE_TAGS } from '../../shared/text/html-tags'
import { LETTER } from '../../shared/text/place-of-word'
import { asTyped, textOfHtml } from '../texts/body-text'
import { noForms, type WordForms } from './word-forms'
import { searchedWords, withEndings } from './words'

const BEFORE_CHARS = 60
const EXCERPT_CHARS = 200
// Of a longer word only this much is marked.
const MAX_WORD_CHARS = 100

const endsInLetter = new RegExp(`${LETTER}$`, 'u')
const letters = new RegExp(`${LETTER}{1,${MAX_WORD_CHARS}}`, 'uy')
const lettersOfLine = new RegExp(`${LETTER}(?:.*${LETTER})?`, 'gu')
const gap = /[^\p{L}\p{N}\p{M}\p{Co}]+/uy
const gapInLine = /[^\p{L}\p{N}\p{M}\p{Co}\n]+/uy
// The same where the text is still HTML: "<b>first</b>&nbsp;second" is one phrase.
const gapInHtml = new RegExp(
  `(?:[^\\p{L}\\p{N}\\p{M}\\p{Co}<>&]|&#?\\w+;|</?(?:${[...INLINE_TAGS].join('|')})(?:\\s[^<>]*)?>)+`,
  'uy',
)
const gapInHtmlOverLines = /(?:[^\p{L}\p{N}\p{M}\p{Co}<>&]|&#?\w+;|<[^<>]*>)+/uy
// Tags speak of notes and texts, too, and "&amp;" of "amp".
const restOfMarkup = /(?<=&\w+);|[^<>]*>/y

interface Match {
  start: number
  end: number
}

// The text around the first match, with each match between "[[" and "]]". Null: there is none. The first
// place of all that was typed, if it stands there whole, comes before others.
export function excerptOf(
  whole: string,
  words: readonly string[],
  forms: WordForms = noForms,
  phrase = '',
): string | null {
  const text = asTyped(whole)
  const others = [...forms.values()].flat()
  const first =
    phraseIn(text, phrase) ??
    firstPlace(text, words, gap, () => firstOf(foldCase(text), 0, [], others))
  if (!first) return null
  // The page looks for what is marked as it stands there.
  const written = slicerOf(whole, text)

  const start = wordStart(text, first.start - BEFORE_CHARS, first.start)
  const end = wordEnd(text, start + EXCERPT_CHARS, first.end)
  const folded = foldCase(text.slice(0, end))
  let marked = start > 0 ? '…' : ''
  let at = start
  for (let match: Match | null = first; match && match.end <= end; ) {
    marked += `${written(at, match.start)}${OPEN}${written(match.start, match.end)}${CLOSE}`
    at = match.end
    match = firstOf(folded, at, words, others)
  }
  marked += written(at, end) + (end < text.length ? '…' : '')
  // Blanks of a match stay apart: the page looks for it with them.
  const joined = marked.replace(MATCHES_OR_BLANKS, part =>
    part.startsWith(OPEN) ? part.replace(/[^\S\t]/g, ' ') : ' ',
  )
  return withoutBrackets(joined.trim())
}

// By places in the text as it is typed, which are asked for in their order.
function slicerOf(whole: string, typed: string): (start: number, end: number) => string {
  if (typed === whole) return (start, end) => whole.slice(start, end)
  const letters = whole.matchAll(LETTERS_WITH_SIGNS)
  let next = letters.next()
  let signs = 0
  const placeOf = (place: number) => {
    for (; !next.done; next = letters.next()) {
      const { 0: letter, index } = next.value
      const typedLength = asTyped(letter).length
      if (index - signs + typedLength > place) break
      signs += letter.length - typedLength
    }
    return place + signs
  }
  return (start, end) => whole.slice(placeOf(start), placeOf(end))
}

const LETTERS_WITH_SIGNS = /[\s\S]?[\u0300-\u036f\u00ad\u200b\u2060\ufeff]+/g

// Of a long page only what stands around the word is taken apart: the whole would cost many times
// more than looking for it.
export function excerptOfHtml(
  html: string,
  words: readonly string[],
  forms: WordForms,
  phrase = '',
): string | null {
  const excerptOfWhole = () => excerptOf(textOfHtml(html), words, forms, phrase)
  if (html.length < LONG_HTML_CHARS) return excerptOfWhole()
  const typed = asTyped(html)
  const others = [...forms.values()].flat()
  const hasPhrase = phrase.includes(' ') && nearestOf(typed, [phrase], gapInHtmlOverLines) !== null
  const place = hasPhrase
    ? nearestOf(typed, [phrase], gapInHtml)
    : firstPlace(typed, words, gapInHtml, () => placeInHtml(typed, others))
  if (!place) return hasPhrase ? excerptOfWhole() : null
  const start = html.lastIndexOf('<', Math.max(0, place.start - AROUND_CHARS))
  const end = html.indexOf('<', place.start + AROUND_CHARS)
  const around = html.slice(Math.max(0, start), end < 0 ? undefined : end)
  // The piece can begin inside a tag.
  return excerptOf(textOfHtml(around), words, forms, phrase) ?? excerptOfWhole()
}

// The page looks for it in one line. Where it stands over several, one of them leads there.
function phraseIn(text: string, phrase: string): Match | null {
  const place = phrase.includes(' ') ? nearestOf(text, [phrase], gap) : null
  return place && (nearestOf(text, [phrase], gapInLine) ?? leadingLine(text, place))
}

// The longest that doesn't stand in the text before.
function leadingLine(text: string, { start, end }: Match): Match {
  const lines = [...text.slice(start, end).matchAll(lettersOfLine)]
    .map(({ 0: line, index }) => ({ start: start + index, end: start + index + line.length }))
    .sort((a, b) => b.end - b.start - (a.end - a.start))
  const isFirst = (line: Match) => {
    const words = searchedWords(text.slice(line.start, line.end)).join(' ')
    return nearestOf(text, [words], gapInLine)?.start === line.start
  }
  return lines.find(isFirst) ?? lines[0] ?? { start, end }
}

// There the page will open: at what was typed rather than at another form of it, and no "в" or "по"
// shall lead to it.
function firstPlace(
  text: string,
  words: readonly string[],
  between: RegExp,
  findOthers: () => Match | null,
): Match | null {
  const least = Math.min(LONG_CHARS, Math.max(...words.map(({ length }) => length)))
  const longOnes = words.filter(({ length }) => length >= least)
  const shortOnes = words.filter(({ length }) => length < least)
  return nearestOf(text, longOnes, between) ?? findOthers() ?? nearestOf(text, shortOnes, between)
}

// As items are ranked: the word itself, else one with an ending, else a longer one that begins so. A pattern
// reads a long page much faster than its letters could be folded.
function nearestOf(text: string, words: readonly string[], between: RegExp): Match | null {
  if (words.length === 0) return null
  // Somebody can paste a whole file into the search: its beginning will do.
  const starts = words.map(word => word.slice(0, MAX_WORD_CHARS)).join('|')
  const pattern = starts.replace(/[^|]/gu, sign =>
    sign === ' ' ? between.source : `[${sign}${markedForms(sign)}]`,
  )
  const next = new RegExp(pattern, 'giu')
  const ended = new Set(words.flatMap(withEndings))
  const isHtml = between === gapInHtml || between === gapInHtmlOverLines
  const byRank: Match[] = []
  for (let found = next.exec(text); found && !byRank[0]; found = next.exec(text)) {
    const start = found.index
    const end = endOfMatch(text, start, found[0], [], between)
    if (end < 0) continue
    const isWhole = end === next.lastIndex
    const rank = isWhole ? 0 : ended.has(foldCase(text.slice(start, end))) ? 1 : 2
    if (byRank[rank]) continue
    restOfMarkup.lastIndex = end
    if (isHtml && restOfMarkup.test(text)) next.lastIndex = restOfMarkup.lastIndex
    else byRank[rank] = { start, end }
  }
  return byRank.find(Boolean) ?? null
}

const LONG_CHARS = 4
const LONG_HTML_CHARS = 20_000
const AROUND_CHARS = 2000
const PIECE_CHARS = 50_000

function placeInHtml(html: string, others: readonly string[]): Match | null {
  if (others.length === 0) return null

  // The pieces overlap, for a word can lie across their border.
  for (let at = 0; at < html.length; at += PIECE_CHARS - AROUND_CHARS) {
    const piece = foldCase(html.slice(at, at + PIECE_CHARS))
    const match = firstOf(piece, 0, [], others, gapInHtml)
    if (match) return { start: at + match.start, end: at + match.end }
  }
  return null
}

export function hasWords(text: string, words: readonly string[], forms: WordForms): boolean {
  const folded = foldCase(asTyped(text))
  return words.every(word => firstOf(folded, 0, [word], forms.get(word) ?? []))
}

// The next place where the word stands, or one that it begins.
export function findWord(
  folded: string,
  word: string,
  from = 0,
  isWhole = false,
  between = gap,
): Match | null {
  const [head = '', ...others] = word.split(' ')
  for (let start = folded.indexOf(head, from); start >= 0; ) {
    const end = endOfMatch(folded, start, head, others, between)
    if (end >= 0 && !(isWhole && end > start + word.length)) return { start, end }
    start = folded.indexOf(head, start + 1)
  }
  return null
}

// The others are whole words.
function firstOf(
  folded: string,
  from: number,
  words: readonly string[],
  others: readonly string[],
  between = gap,
): Match | null {
  let first: Match | null = null
  const take = (match: Match | null) => {
    if (match && (!first || match.start < first.start)) first = match
  }
  for (const word of words) take(findWord(folded, word, from, false, between))
  for (const word of others) take(findWord(folded, word, from, true, between))
  return first
}

function endOfMatch(
  text: string,
  start: number,
  head: string,
  others: string[],
  between: RegExp,
): number {
  if (endsInLetter.test(text.slice(Math.max(0, start - 2), start))) return -1
  let end = start + head.length
  for (const part of others) {
    between.lastIndex = end
    if (!between.test(text) || !text.startsWith(part, between.lastIndex)) return -1
    end = between.lastIndex + part.length
  }
  letters.lastIndex = end
  return letters.test(text) ? letters.lastIndex : end
}

function wordStart(text: string, wished: number, latest: number): number {
  if (wished <= 0) return 0
  const space = text.slice(wished, latest).search(/\s/)
  return space < 0 ? wished : wished + space + 1
}

function wordEnd(text: string, wished: number, earliest: number): number {
  if (wished >= text.length) return text.length
  const cut = /\s\S*$/.exec(text.slice(earliest, wished))
  return cut ? earliest + cut.index : Math.max(earliest, wished)
}

const OPEN = '\u0001'
const CLOSE = '\u0002'
const MATCHES_OR_BLANKS = /\u0001[^\u0002]*|\s+/g

// Those of the text itself would be taken for marks.
function withoutBrackets(marked: string): string {
  return marked
    .replace(/\[{2,}|\]{2,}|\[+(?=\u0001)|(?<=\u0002)\]+/g, '')
    .replaceAll(OPEN, '[[')
    .replaceAll(CLOSE, ']]')
}
