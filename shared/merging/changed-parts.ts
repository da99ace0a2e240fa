import type { Difference } from '../lists/common-order'
import { longDifferences } from '../lists/long-differences'
import { commonEnds } from '../text/common-ends'

// How the parts of a text changed: elements of HTML, lines, or words. Neighbours that were all
// changed are told apart by what was made of each. Null: it would take too long.
export function changedParts(
  old: readonly string[],
  now: readonly string[],
  maxCells: number,
): Difference[] | null {
  const differences = longDifferences(old, now, maxCells)
  if (!differences) return null
  return acrossBlanks(old, now, differences).flatMap(difference => apart(old, now, difference))
}

// An empty line is like any other: it tells nothing when a line seems to be gone before it, and
// written on behind it.
function acrossBlanks(
  old: readonly string[],
  now: readonly string[],
  differences: readonly Difference[],
): Difference[] {
  const joined: Difference[] = []
  for (const next of differences) {
    const last = joined.at(-1)
    const whole = last && { from: last.from, to: next.to, start: last.start, end: next.end }
    if (whole && old.slice(last.to, next.from).every(isBlank) && isMoved(old, now, last, next)) {
      joined[joined.length - 1] = whole
    } else joined.push(next)
  }
  return joined
}

function isMoved(
  old: readonly string[],
  now: readonly string[],
  ...[one, other]: [Difference, Difference]
): boolean {
  const isHeirIn = (gone: Difference, come: Difference) => {
    const parts = old.slice(gone.from, gone.to)
    const [here, there] = [gone, come].map(({ end, start }) => now.slice(start, end))
    if (isTooMuch(parts, [...here!, ...there!])) return false
    return parts.some(
      part => !isBlank(part) && heirAmong(part, here!) === null && heirAmong(part, there!) !== null,
    )
  }
  return isHeirIn(one, other) || isHeirIn(other, one)
}

function isBlank(part: string): boolean {
  return part === '<p><br></p>' || part === '\n'
}

const MAX_PAIRS = 2500
const MAX_LETTERS = 5_000_000

function apart(
  old: readonly string[],
  now: readonly string[],
  { from, to, start, end }: Difference,
): Difference[] {
  const isOne = to - from < 1 || end - start < 1 || (to - from === 1 && end - start === 1)
  const [gone, come] = [old.slice(from, to), now.slice(start, end)]
  if (isOne || isTooMuch(gone, come) || !come.some(isWhole)) return [{ from, to, start, end }]
  const found: Difference[] = []
  let [at, next] = [from, start]
  const untilHere = (i: number, j: number) => {
    if (i > at || j > next) found.push({ from: at, to: i, start: next, end: j })
  }
  for (const [i, j] of heirsOf(gone, come)) {
    untilHere(from + i, start + j)
    at = from + i + 1
    next = start + j + 1
    if (old[at - 1] !== now[next - 1]) {
      found.push({ from: at - 1, to: at, start: next - 1, end: next })
    }
  }
  untilHere(to, end)
  return found
}

// To look for the heirs of each.
export function isTooMuch(old: readonly string[], now: readonly string[]): boolean {
  const letters = now.reduce((sum, part) => sum + part.length, 0)
  return old.length * now.length > MAX_PAIRS || old.length * letters > MAX_LETTERS
}

// Whether none of them was made of any of the old ones.
export function isWrittenAnew(old: readonly string[], now: readonly string[]): boolean {
  return !isTooMuch(old, now) && old.every(part => heirAmong(part, now) === null)
}

// What was made of which, in the same order: so that as much as possible was kept. A short part can
// be like many others.
function heirsOf(old: readonly string[], now: readonly string[]): [number, number][] {
  const alike = old.map(part => now.map(each => lettersKept(part, each) || Number(part === each)))
  // Of the parts from each two on.
  const kept = Array.from({ length: old.length + 1 }, () => new Array(now.length + 1).fill(0))
  const keptFrom = (i: number, j: number): number => kept[i]?.[j] ?? 0
  const both = (i: number, j: number) => (alike[i]?.[j] ?? 0) + keptFrom(i + 1, j + 1)
  for (let i = old.length - 1; i >= 0; i--) {
    for (let j = now.length - 1; j >= 0; j--) {
      kept[i]![j] = Math.max(both(i, j), keptFrom(i + 1, j), keptFrom(i, j + 1))
    }
  }
  const heirs: [number, number][] = []
  for (let [i, j] = [0, 0]; keptFrom(i, j) > 0; ) {
    if (alike[i]?.[j] && keptFrom(i, j) === both(i, j)) heirs.push([i++, j++])
    else if (keptFrom(i, j) === keptFrom(i + 1, j)) i++
    else j++
  }
  return heirs
}

// Two words with the same blank before them are two words.
function isWhole(part: string): boolean {
  return part.startsWith('<') || part.endsWith('\n')
}

// Which of them was made of it.
export function heirAmong(part: string, parts: readonly string[]): number | null {
  const alike = parts.map(each => lettersKept(part, each))
  const most = Math.max(...alike)
  return most > 0 ? alike.indexOf(most) : null
}

// Where something has to be made of it.
export function nearestHeir(part: string, parts: readonly string[]): number {
  return parts.length > 1 ? (heirAmong(part, parts) ?? 0) : 0
}

// 0: too few to say that one was made of the other.
function lettersKept(one: string, other: string): number {
  const [old, now] = [one, other].map(plainText) as [string, string]
  const { start, end } = commonEnds(old, now)
  const words = new Set(wordsOf(now))
  const known = wordsOf(old).filter(word => words.has(word) && /\S/.test(word))
  const letters = Math.max(start + end, known.join('').length)
  return letters > old.length / 3 ? letters : 0
}

// What stands in two cells or entries is two words.
export function plainText(part: string): string {
  return part
    .replace(/<\/?(?:p|h\d|li|t[dhr]|div)\b[^<>]*>/g, ' ')
    .replace(/<[^<>]*>/g, '')
    .trim()
}

// An hour, a day, a price or a number to call is one.
export function wordsOf(text: string): string[] {
  return text.match(/&#?\w+;|\p{N}+(?:[.,:/-]\p{N}+)+|[\p{L}\p{N}]+|\s+|./gu) ?? []
}
