import { shareOfEnds } from '../text/common-ends'
import { textOf } from './line-words'
import type { Change, Parts } from './merge-sequences'

// A price, a day or a name can be several words. Where each of two people has put another one beside that
// of the other, or one has written another line, nobody has written what would stand there.
export function isOneSaying(old: Parts, one: readonly Change[], other: readonly Change[]): boolean {
  const [mine, theirs] = [one, other].map(changes => changes.filter(each => isReplaced(old, each)))
  const isBeside = (before: Change, after: Change) =>
    before.to <= after.from &&
    after.from - before.to <= MAX_BETWEEN &&
    /^(?:[\s()]|&nbsp;)*$/.test(textIn(old.slice(before.to, after.from)))
  if (mine!.some(a => theirs!.some(b => isBeside(a, b) || isBeside(b, a)))) return true
  // The unit behind another number says nothing.
  const isWhole = ({ from, to }: Change) =>
    !hasWords(old.slice(0, from)) &&
    !/[\p{L}\p{N}]/u.test(textIn(old.slice(to)).replace(/^\p{L}{1,3}(?!\p{L})/u, ''))
  const isWritten = ({ from, parts, to }: Change) => textIn(old.slice(from, to)) !== textIn(parts)
  return (
    (mine!.some(isWhole) && other.some(isWritten)) || (theirs!.some(isWhole) && one.some(isWritten))
  )
}

// Blanks and brackets.
const MAX_BETWEEN = 4

// Not when a letter was mended.
export function isReplaced(old: Parts, { from, parts, to }: Change): boolean {
  const gone = old.slice(from, to)
  if (!hasWords(gone) || !hasWords(parts)) return false
  const [before, after] = [textIn(gone), textIn(parts)]
  const [isWord, isWordNow] = [before, after].map(text => /^\p{L}+$/u.test(text))
  // "B" that is "Boris, Clara" by now was half typed.
  const isMended =
    isWord &&
    (after.startsWith(before) ||
      (isWordNow && (after.endsWith(before) || shareOfEnds(before, after) > 3 / 5)))
  return before !== after && !isMended
}

function textIn(words: Parts): string {
  return words.map(textOf).join('')
}

function hasWords(words: Parts): boolean {
  return words.some(word => /[\p{L}\p{N}]/u.test(textOf(word)))
}
