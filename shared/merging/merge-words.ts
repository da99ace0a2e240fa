import type { Difference } from '../lists/common-order'
import { longDifferences } from '../lists/long-differences'
import { commonEnds } from '../text/common-ends'
import { nearestHeir } from './changed-parts'
import { beyond, commonIn, takerOf } from './earlier-parts'
import { isPlainlySet, looksOf, textOf } from './line-words'
import { type Change, MAX_CELLS, mergeSequences, type Parts, Unmergeable } from './merge-sequences'
import { isOneSaying, isReplaced } from './one-saying'

// One line, in which both wrote or marked something.
export function mergeWords(old: Parts, one: Parts, other: Parts): string[] {
  const [mine, theirs] = [writingIn(old, one), writingIn(old, other)]
  if (isOneSaying(old, mine.changes, theirs.changes)) throw new Unmergeable()
  const words = mergeSequences(old, [marked(old, mine, theirs), marked(old, theirs, mine)], {
    isEnough: isPhrase,
    // Half typed on one side.
    canPart: (one, other) => longerOf(one, other) !== null,
    different,
  })
  const known = new Set([old, one, other].flatMap(text => text.map((_, at) => besideIn(text, at))))
  return words.flatMap((word, at) => {
    const isGlued = /[\p{L}\p{N}]$/u.test(textOf(words[at - 1] ?? '\0')) && BEGINS_WORD.test(word)
    // Nobody has written the one behind the other.
    return isGlued && !known.has(besideIn(words, at)) ? [' \0', word] : [word]
  })
}

// `base` with the words that the older line has more than that, and both lines still have.
export function withStandingWords(older: Parts, base: Parts, one: Parts, other: Parts): Parts {
  const differences = longDifferences(older.map(textOf), base.map(textOf), MAX_CELLS)
  if (!differences) return base
  // A comma can stand there in any case.
  const [mine, theirs] = [one, other].map(words => beyond(words.map(textOf), base.map(textOf)))
  const takes = takerOf(commonIn(mine!, theirs!))
  const isStanding = (word: string) => takes(textOf(word))
  return differences.reduceRight((now, { end, from, start, to }) => {
    const standing = older.slice(from, to).filter(isStanding)
    return now.toSpliced(from, to - from, ...standing, ...base.slice(start, end))
  }, older)
}

// One of them says something else there, not only "2л" for "2 л" or "10.00" for "10:00".
export function hasOtherWords(old: Parts, now: Parts): boolean {
  const sayingOf = (words: Parts) => {
    const text = words.map(textOf).join('').toLowerCase()
    return text.replace(/(?<=\d)[.,:](?=\d)/g, '.').replace(/[^\p{L}\p{N}.]|\.(?!\d)/gu, '')
  }
  return writingIn(old, now).changes.some(
    change =>
      isReplaced(old, change) &&
      sayingOf(old.slice(change.from, change.to)) !== sayingOf(change.parts),
  )
}

function besideIn(words: Parts, at: number): string {
  return `${textOf(words[at - 1] ?? '\0')}\0${textOf(words[at] ?? '\0')}`
}

const BEGINS_WORD = /^[\p{L}\p{N}]/u

interface Writing {
  changes: Change[]
  // Of the old words that still stand.
  looks: (string | undefined)[]
}

function writingIn(old: Parts, now: Parts): Writing {
  const differences = longDifferences(old.map(textOf), now.map(textOf), MAX_CELLS)
  if (!differences) throw new Unmergeable()
  const writing: Writing = { changes: [], looks: [] }
  let [at, next] = [0, 0]
  const untilHere = (from: number) => {
    for (; at < from; at++, next++) {
      const word = now[next] as string
      writing.looks[at] = looksOf(word)
      if (word !== old[at]) writing.changes.push({ from: at, to: at + 1, parts: [word] })
    }
  }
  for (const { from, to, start, end } of acrossBlanks(old, now, differences)) {
    untilHere(from)
    writing.changes.push({ from, to, parts: now.slice(start, end) })
    at = to
    next = end
  }
  untilHere(old.length)
  return writing
}

// Neighbours that were both changed are one place: the blank between them says nothing. It can be the
// one behind the first of several words that somebody wrote instead of one.
function acrossBlanks(old: Parts, now: Parts, differences: readonly Difference[]): Difference[] {
  const textAt = (words: Parts, at: number) => textOf(words[at] ?? '\0')
  const joined: Difference[] = []
  for (const next of differences) {
    const { from, to, end } = next
    const last = joined.at(-1)
    const isBeside = last && last.from < last.to && last.to === from - 1
    if (isBeside && /^\s+$/.test(textAt(old, last.to))) {
      const alike = textAt(old, to - 1) === textAt(now, end - 1) ? 1 : 0
      joined[joined.length - 1] = { ...last, to: to - alike, end: end - alike }
    } else joined.push(next)
  }
  return joined
}

// Words that were written into a sentence look as the other has made that look.
function marked(old: Parts, { changes }: Writing, { looks }: Writing): Change[] {
  return changes.map(change => {
    const { from, to, parts } = change
    const [before, after] = [old[from - 1], old[to]]
    const [newLooks, oldLooks] = [looks[from - 1], before && looksOf(before)]
    if (!before || !after || newLooks === undefined || newLooks.includes('\0')) return change
    if (newLooks !== looks[to] || looksOf(after) !== oldLooks) return change
    const isNew = (word: string) => from === to && looksOf(word) === oldLooks
    return {
      from,
      to,
      parts: parts.map(word => (isNew(word) ? `${textOf(word)}\0${newLooks}` : word)),
    }
  })
}

// Two lists that go on with "and" are two lists.
function isPhrase(alike: Parts): boolean {
  return alike.filter(word => BEGINS_WORD.test(word)).length > 1
}

function different(old: Parts, one: Parts, other: Parts): Parts {
  // Whoever wrote on in it didn't know that it was deleted.
  if (one.length === 0 || other.length === 0) return [...one, ...other]
  const [word, ...more] = old
  if (word === undefined) return both(one, other)
  // An address that each window has turned into a title, say.
  if (one.join('') === other.join('')) return one
  if (more.length > 0 && old.length === one.length && old.length === other.length) {
    return old.map((each, at) => mergeWord(each, one[at] as string, other[at] as string))
  }
  const isKept = [one, other].some(words => words.some(each => textOf(each) === textOf(word)))
  if (more.length > 0 || (!isKept && one.length + other.length > 2)) {
    // Half typed on one side.
    const longer = longerOf(one, other)
    if (!longer) throw new Unmergeable()
    return longer
  }
  // Words were added before and after it.
  const heirIn = (words: Parts) => nearestHeir(textOf(word), words.map(textOf))
  const [mine, theirs] = [heirIn(one), heirIn(other)]
  return [
    ...both(one.slice(0, mine), other.slice(0, theirs)),
    mergeWord(word, one[mine] as string, other[theirs] as string),
    ...both(one.slice(mine + 1), other.slice(theirs + 1)),
  ]
}

function both(one: Parts, other: Parts): Parts {
  if (holds(one, other)) return one
  if (holds(other, one)) return other
  return longerOf(one, other) ?? inOrder(one, other).flat()
}

// All that the other has put there, and more.
function holds(words: Parts, others: Parts): boolean {
  const [text, part] = [words, others].map(each => ` ${each.map(textOf).join('').trim()} `)
  return text!.includes(part!) && text !== part
}

// Null: neither goes on from the other.
function longerOf(one: Parts, other: Parts): Parts | null {
  const [first, last] = inOrder(one, other)
  const [text, longer] = [first, last].map(words => words.map(textOf).join('')) as [string, string]
  if (goesOn(text, longer)) return last
  return goesOn(longer, text) ? first : null
}

function inOrder(one: Parts, other: Parts): [Parts, Parts] {
  return one.join('') < other.join('') ? [one, other] : [other, one]
}

// The same, written on. Another digit makes another number.
function goesOn(text: string, longer: string): boolean {
  return longer.startsWith(text) && (text === longer || !/\d$/.test(text))
}

function mergeWord(base: string, one: string, other: string): string {
  const texts = [base, one, other].map(textOf) as [string, string, string]
  const looks = [base, one, other].map(looksOf) as [string, string, string]
  const text = held(...texts) ?? mergeLetters(...texts)
  const isSameText = texts.every(each => each === text)
  if (!isSameText && ![base, one, other].every(isPlainlySet)) throw new Unmergeable()
  const look = held(...looks)
  if (look === null) throw new Unmergeable()
  return `${text}\0${look}`
}

// Null: both changed it.
function held(base: string, one: string, other: string): string | null {
  if (one === other || other === base) return one
  return one === base ? other : null
}

function mergeLetters(base: string, one: string, other: string): string {
  if (![base, one, other].every(word => /^\p{L}+$/u.test(word))) throw new Unmergeable()
  // Half typed on one side.
  if (one.startsWith(other)) return one
  if (other.startsWith(one)) return other
  const [first, last] = [one, other]
    .map(word => {
      const { start, end } = commonEnds(base, word)
      if (start + end < Math.max(base.length, word.length) / 2) throw new Unmergeable()
      return { start, to: base.length - end, letters: word.slice(start, word.length - end) }
    })
    .sort((mine, theirs) => mine.start - theirs.start || mine.to - theirs.to)
  if (!first || !last || last.start < first.to || last.start === first.start)
    throw new Unmergeable()
  return [
    base.slice(0, first.start) + first.letters,
    base.slice(first.to, last.start) + last.letters,
    base.slice(last.to),
  ].join('')
}
