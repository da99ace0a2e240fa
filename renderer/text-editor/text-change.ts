// What a text that was replaced from outside has in common with the new one keeps its place:
// caret, selection and the steps of the undo history.
export function changedRange(
  before: string,
  after: string,
): { from: number; to: number; insert: string } | null {
  if (before === after) return null
  const shorter = Math.min(before.length, after.length)
  let from = 0
  while (from < shorter && before[from] === after[from]) from += 1
  let tail = 0
  while (
    tail < shorter - from &&
    before[before.length - 1 - tail] === after[after.length - 1 - tail]
  ) {
    tail += 1
  }
  return { from, to: before.length - tail, insert: after.slice(from, after.length - tail) }
}

// A file from Windows keeps its line breaks. Where they are mixed, the first edit makes them
// all alike: the editor knows lines, not what ended them.
export function hasWindowsLineBreaks(text: string): boolean {
  return text.includes('\r\n') && !/(?:^|[^\r])\n|\r(?!\n)/.test(text)
}
