import { longDifferences } from '../lists/long-differences'
import { readLine, textOf } from './line-words'
import { MAX_CELLS } from './merge-sequences'
import type { PagePart } from './page-part'

// What one line says of another one.
export interface Piece {
  line: PagePart
  // Which of its words are which ones there.
  words: readonly (readonly [there: number, here: number])[]
  from: number
  to: number
}

// None: more than half of the line says something else.
export function pieceOf(whole: PagePart, line: PagePart): Piece[] {
  const [there, here] = [whole, line].map(shownWords) as [string[], string[]]
  const differences = longDifferences(there, here, MAX_CELLS)
  if (!differences) return []
  const isWord = (word: string) => /[\p{L}\p{N}]/u.test(word)
  const words: [number, number][] = []
  let [at, next] = [0, 0]
  for (const { from, to, end } of [...differences, { from: there.length, to: 0, end: 0 }]) {
    for (; at < from; at++, next++) if (isWord(there[at]!)) words.push([at, next])
    at = to
    next = end
  }
  const [first, last] = [words[0], words.at(-1)]
  // Two numbers to call have much in common.
  const hasLetters = (word: string | undefined) => /\p{L}/u.test(word ?? '')
  const isTold = words.some(([, at]) => hasLetters(here[at])) || !here.some(hasLetters)
  const isHalf = isTold && words.length * 2 >= here.filter(isWord).length
  return first && last && isHalf ? [{ line, words, from: first[0], to: last[0] + 1 }] : []
}

function shownWords({ content }: PagePart): readonly string[] {
  return (readLine(content) ?? []).map(textOf)
}

// Of a line that was split, in the order in which they stood in it. None: it is whole.
export function piecesOf(whole: PagePart, known: PagePart, others: readonly PagePart[]): Piece[] {
  // Not "Ann" that is "Anna" by now.
  const isElsewhere = (word: string) =>
    !known.wordCounts.has(word) &&
    others.some(({ wordCounts }) => wordCounts.has(word)) &&
    !known.words.some(each => each.startsWith(word))
  if (!whole.words.some(isElsewhere)) return []
  const pieces = pieceOf(whole, known)
  for (const piece of others.flatMap(line => pieceOf(whole, line))) {
    if (pieces.every(({ from, to }) => to <= piece.from || piece.to <= from)) pieces.push(piece)
  }
  return pieces.length > 1 ? pieces.sort((one, other) => one.from - other.from) : []
}
