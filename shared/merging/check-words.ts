import { INLINE_TAGS } from '../text/html-tags'
import { heirAmong, isTooMuch, wordsOf } from './changed-parts'
import { Unmergeable } from './merge-sequences'

// The last look at what was made of two texts of a page. Of each word there are no more than stood there before
// and the two have written, and no fewer than one has written and both have left: each can have written the same,
// and what one deleted can stay for the sake of the other. Otherwise something would be lost, stand there twice,
// or say what nobody wrote: better to ask.
export function checkWords(
  all: readonly [base: string, one: string, other: string, merged: string],
  format: 'html' | 'text',
): void {
  const lines = linesApart(all, LINE_BEGINS[format])
  const texts = all.map((_, at) => countWords(lines, at))
  const [before, mine, theirs, now] = texts as [Counts, Counts, Counts, Counts]
  const gone = [deletedWords(lines, 1), deletedWords(lines, 2)] as const
  // Of a word that both have mended, or that was half typed, another one was made.
  const isOfBoth = (word: string) => texts.every(words => words === now || !words.has(word))
  const isWrittenOn = (word: string) =>
    [...now.keys()].some(each => isOfBoth(each) || (each.includes(word) && !before.has(each)))
  for (const word of new Set(texts.flatMap(words => [...words.keys()]))) {
    const known = before.get(word) ?? 0
    const moreIn = (words: Counts) => (words.get(word) ?? 0) - known
    const [goneHere, goneThere] = gone.map(words => words.get(word) ?? 0) as [number, number]
    const written = [moreIn(mine) + goneHere, moreIn(theirs) + goneThere] as const
    const isDoubled = moreIn(now) > written[0] + written[1] && !isOfBoth(word)
    const isLost = moreIn(now) < Math.max(...written) - goneHere - goneThere
    if (isDoubled || (isLost && !(known === 0 && isWrittenOn(word)))) throw new Unmergeable()
  }
}

// What is said below a picture is a line, too.
const LINE_BEGINS = { html: /(?=<(?:p|h\d|figure)\b)/, text: /(?=\n)/ }

type Counts = Map<string, number>

interface Line {
  html: string
  // How often it stands in each of the texts.
  counts: readonly number[]
}

// But for those that all texts have: most of a page is the same.
function linesApart(texts: readonly string[], lineBegins: RegExp): Line[] {
  const lines = new Map<string, number[]>()
  for (const [at, text] of texts.entries()) {
    for (const line of text.split(lineBegins)) {
      const counts = lines.get(line) ?? texts.map(() => 0)
      counts[at]! += 1
      lines.set(line, counts)
    }
  }
  return [...lines]
    .filter(([, counts]) => counts.some(count => count !== counts[0]))
    .map(([html, counts]) => ({ html, counts }))
}

function countWords(lines: readonly Line[], text: number): Counts {
  const words: Counts = new Map()
  for (const { counts, html } of lines) {
    const count = counts[text]!
    if (count === 0) continue
    for (const word of wordsIn(html)) words.set(word, (words.get(word) ?? 0) + count)
  }
  return words
}

// Also those that were written elsewhere meanwhile, but not what stands in the line that was made of theirs, or in
// two where it was split.
function deletedWords(lines: readonly Line[], text: number): Counts {
  const changeOf = ({ counts }: Line) => counts[text]! - counts[0]!
  const gone = lines.filter(line => changeOf(line) < 0)
  const come = lines.filter(line => changeOf(line) > 0).map(({ html }) => html)
  const isLong = isTooMuch(
    gone.map(({ html }) => html),
    come,
  )
  const left = isLong ? [] : come.map(html => countsOf(wordsIn(html)))
  const deleted = gone.flatMap(line => {
    const words = Array.from({ length: -changeOf(line) }, () => wordsIn(line.html)).flat()
    const heir = isLong ? null : heirAmong(line.html, come)
    const rest = heir === null ? words : takeFrom(left[heir]!, words)
    const end = left.find(each => rest.every(word => each.get(word)))
    if (end) return takeFrom(end, rest)
    // Of all that it said a word can be left, or an end in which somebody has written.
    return left.reduce((gone, each) => (isMostlyOf(each, gone) ? takeFrom(each, gone) : gone), rest)
  })
  return countsOf(deleted)
}

function countsOf(words: readonly string[]): Counts {
  const counts: Counts = new Map()
  for (const word of words) counts.set(word, (counts.get(word) ?? 0) + 1)
  return counts
}

function isMostlyOf(counts: Counts, words: readonly string[]): boolean {
  const known = countsOf(words)
  let [all, kept] = [0, 0]
  for (const [word, count] of counts) {
    all += count
    kept += Math.min(count, known.get(word) ?? 0)
  }
  return kept * 2 > all
}

// Answers those that aren't there.
function takeFrom(counts: Counts, words: readonly string[]): string[] {
  return words.filter(word => {
    const count = counts.get(word) ?? 0
    if (count > 0) counts.set(word, count - 1)
    return count === 0
  })
}

function wordsIn(line: string): string[] {
  const text = line.replace(CODE, '')
  const said = text.replace(TAGS, (_, name: string) => (INLINE_TAGS.has(name) ? '' : ' '))
  const words = [...wordsOf(said), ...(text.match(FILES) ?? [])]
  return words.filter(word => /[\p{L}\p{N}]/u.test(word))
}

// Its lines are joined as programmers know it.
const CODE = /(?<=class="note-code-source-store"[^<>]*>)[^<]+/g
const TAGS = /<\/?(\w+)[^<>]*>/g
const FILES = /(?<= (?:src|data-[a-z]+-id)=")[^"]+/g
