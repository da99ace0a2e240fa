import { commonEnds } from './common-ends'
import type { Difference } from './common-order'
import { longDifferences } from './long-differences'

// How the parts of a text changed: elements of HTML, lines, or words. Neighbours that were all
// changed are told apart by what was made of each. Null: it would take too long.
export function changedParts(
  old: readonly string[],
  now: readonly string[],
  maxCells: number,
): Difference[] | null {
  const differences = longDifferences(old, now, maxCells)
  return differences?.flatMap(difference => apart(old, now, difference)) ?? null
}

const MAX_PAIRS = 2500
const MAX_LETTERS = 5_000_000

function apart(
  old: readonly string[],
  now: readonly string[],
  { from, to, start, end }: Difference,
): Difference[] {
  const isOne = to - from < 1 || end - start < 1 || (to - from === 1 && end - start === 1)
  const letters = now.slice(start, end).reduce((sum, part) => sum + part.length, 0)
  const isLong = (to - from) * (end - start) > MAX_PAIRS || (to - from) * letters > MAX_LETTERS
  if (isOne || isLong || !now.slice(start, end).some(isWhole)) return [{ from, to, start, end }]
  const found: Difference[] = []
  let [at, next] = [from, start]
  const untilHere = (i: number, j: number) => {
    if (i > at || j > next) found.push({ from: at, to: i, start: next, end: j })
  }
  for (let i = from; i < to; i++) {
    const heir = heirOf(old[i] as string, now.slice(next, end))
    if (heir === null) continue
    const j = next + heir
    untilHere(i, j)
    found.push({ from: i, to: i + 1, start: j, end: j + 1 })
    at = i + 1
    next = j + 1
  }
  untilHere(to, end)
  return found
}

// Two words with the same blank before them are two words.
function isWhole(part: string): boolean {
  return part.startsWith('<') || part.endsWith('\n')
}

// Which of them was made of it.
export function heirOf(part: string, parts: readonly string[]): number | null {
  const likenesses = parts.map(each => likeness(part, each))
  const greatest = Math.max(...likenesses)
  return greatest > 1 / 3 ? likenesses.indexOf(greatest) : null
}

// Where something has to be made of it.
export function nearestHeir(part: string, parts: readonly string[]): number {
  return parts.length > 1 ? (heirOf(part, parts) ?? 0) : 0
}

function likeness(one: string, other: string): number {
  const [old, now] = [one, other].map(part => part.replace(/<[^<>]*>/g, '')) as [string, string]
  const { start, end } = commonEnds(old, now)
  const words = new Set(wordsOf(now))
  const known = wordsOf(old).filter(word => words.has(word) && /\S/.test(word))
  return Math.max(start + end, known.join('').length) / Math.max(old.length, 1)
}

export function wordsOf(text: string): string[] {
  return text.match(/&#?\w+;|[\p{L}\p{N}]+|\s+|./gu) ?? []
}
