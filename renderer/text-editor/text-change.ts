import { longDifferences } from '../../shared/lists/long-differences'
import { changedParts, wordsOf } from '../../shared/merging/changed-parts'
import { commonEnds } from '../../shared/text/common-ends'

export interface TextChange {
  from: number
  to: number
  insert: string
}

// What a text that was replaced from outside has in common with the new one keeps its place:
// caret, selection and the steps of the undo history.
export function changedRange(before: string, after: string): TextChange | null {
  if (before === after) return null
  const { start, end } = commonEnds(before, after)
  return { from: start, to: before.length - end, insert: after.slice(start, after.length - end) }
}

// The same with what lies between changed lines, and between changed words. Of a word that changed
// no part stays: an undo of somebody's typing would leave it behind.
export function changedRanges(before: string, after: string): TextChange[] {
  const all = { from: 0, to: before.length, insert: after }
  const lines = changesBetween(linesIn(before), linesIn(after), changedParts) ?? [all]
  return lines.flatMap(({ from, to, insert }) => {
    const old = before.slice(from, to)
    const isShort = old.length + insert.length < WORDS_MAX_CHARS
    const words = isShort && changesBetween(wordsOf(old), wordsOf(insert), longDifferences)
    const changes = words || [changedRange(old, insert) ?? []].flat()
    return changes.map(change => ({ ...change, from: from + change.from, to: from + change.to }))
  })
}

const MAX_CELLS = 1_000_000
const WORDS_MAX_CHARS = 50_000

const linesIn = (text: string) => text.split(/(?<=\n)/)

// Null: it would take too long.
function changesBetween(
  old: readonly string[],
  now: readonly string[],
  compare: typeof longDifferences,
): TextChange[] | null {
  let [at, part] = [0, 0]
  const differences = compare(old, now, MAX_CELLS)
  return (
    differences?.map(({ from, to, start, end }) => {
      at += old.slice(part, from).join('').length
      part = from
      const { length } = old.slice(from, to).join('')
      return { from: at, to: at + length, insert: now.slice(start, end).join('') }
    }) ?? null
  )
}

// A file from Windows keeps its line breaks. Where they are mixed, the first edit makes them
// all alike: the editor knows lines, not what ended them.
export function hasWindowsLineBreaks(text: string): boolean {
  return text.includes('\r\n') && !/(?:^|[^\r])\n|\r(?!\n)/.test(text)
}
