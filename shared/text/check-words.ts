import { wordsOf } from './changed-parts'
import { INLINE_TAGS } from './html-tags'
import { Unmergeable } from './merge-lists'

// The last look at what was made of two texts of a page. Of each word there are as many more than before as
// one of the two has written, or both together, and as many fewer as they have deleted. Otherwise something
// would be lost, stand there twice, or say what nobody wrote: better to ask.
// `lineBegins`: by what lines are told apart.
export function checkWords(
  all: readonly [base: string, one: string, other: string, merged: string],
  lineBegins: '<p' | '\n',
): void {
  const texts = wordsApart(all, lineBegins)
  const [before, mine, theirs, now] = texts as [Counts, Counts, Counts, Counts]
  // Of a word that both have mended, or that was half typed, another one was made.
  const isOfBoth = (word: string) => texts.every(words => words === now || !words.has(word))
  const isWrittenOn = (word: string) =>
    [...now.keys()].some(each => isOfBoth(each) || (each.includes(word) && !before.has(each)))
  for (const word of new Set(texts.flatMap(words => [...words.keys()]))) {
    const known = before.get(word) ?? 0
    const moreIn = (words: Counts) => (words.get(word) ?? 0) - known
    const changes = [moreIn(mine), moreIn(theirs)] as const
    const ends = [changes[0] + changes[1], Math.max(...changes)]
    const isTooMuch = moreIn(now) > Math.max(...ends) && !isOfBoth(word)
    const isLost = moreIn(now) < Math.min(...ends) && !(known === 0 && isWrittenOn(word))
    if (isTooMuch || isLost) throw new Unmergeable()
  }
}

type Counts = Map<string, number>

// How often each text says a word, but for the lines that all of them have: most of a page is the same.
function wordsApart(texts: readonly string[], lineBegins: string): Counts[] {
  const lines = new Map<string, number[]>()
  for (const [at, text] of texts.entries()) {
    // The first block can be a picture.
    for (const line of `>${text}`.split(lineBegins)) {
      const counts = lines.get(line) ?? texts.map(() => 0)
      counts[at]! += 1
      lines.set(line, counts)
    }
  }
  const words: Counts[] = texts.map(() => new Map())
  for (const [line, counts] of lines) {
    if (counts.every(count => count === counts[0])) continue
    for (const word of wordsIn(lineBegins + line)) {
      for (const [at, count] of counts.entries()) {
        if (count > 0) words[at]!.set(word, (words[at]!.get(word) ?? 0) + count)
      }
    }
  }
  return words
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
