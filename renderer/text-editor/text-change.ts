import { changedParts } from '../../shared/text/changed-parts'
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

// The same with what lies between changed lines.
export function changedRanges(before: string, after: string): TextChange[] {
  const [old, now] = [before, after].map(text => text.split(/(?<=\n)/)) as [string[], string[]]
  const differences = changedParts(old, now, MAX_CELLS)
  const whole = [{ from: 0, to: old.length, start: 0, end: now.length }]
  let [at, line] = [0, 0]
  return (differences ?? whole).flatMap(({ from, to, start, end }) => {
    at += old.slice(line, from).join('').length
    line = from
    const change = changedRange(old.slice(from, to).join(''), now.slice(start, end).join(''))
    return change ? { ...change, from: at + change.from, to: at + change.to } : []
  })
}

const MAX_CELLS = 1_000_000

// A file from Windows keeps its line breaks. Where they are mixed, the first edit makes them
// all alike: the editor knows lines, not what ended them.
export function hasWindowsLineBreaks(text: string): boolean {
  return text.includes('\r\n') && !/(?:^|[^\r])\n|\r(?!\n)/.test(text)
}
