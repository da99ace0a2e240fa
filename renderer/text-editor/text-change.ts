import { commonEnds } from '../../shared/text/common-ends'

// What a text that was replaced from outside has in common with the new one keeps its place:
// caret, selection and the steps of the undo history.
export function changedRange(
  before: string,
  after: string,
): { from: number; to: number; insert: string } | null {
  if (before === after) return null
  const { start, end } = commonEnds(before, after)
  return { from: start, to: before.length - end, insert: after.slice(start, after.length - end) }
}

// A file from Windows keeps its line breaks. Where they are mixed, the first edit makes them
// all alike: the editor knows lines, not what ended them.
export function hasWindowsLineBreaks(text: string): boolean {
  return text.includes('\r\n') && !/(?:^|[^\r])\n|\r(?!\n)/.test(text)
}
