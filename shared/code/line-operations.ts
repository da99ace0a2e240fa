// Puts lines in order. A break belongs to its place between two lines, not to either of them.

export type LineOperation = 'sort' | 'dedupe' | 'trimTrailing'

export function applyLineOperation(text: string, operation: LineOperation): string {
  const { lines, breaks, trailing } = splitText(text)
  switch (operation) {
    case 'sort':
      return joinText(lines.toSorted(compareCodePoints), breaks, trailing)
    case 'dedupe':
      return joinText([...new Set(lines)], breaks, trailing)
    case 'trimTrailing':
      return joinText(lines.map(withoutTrailingBlanks), breaks, trailing)
  }
}

function splitText(text: string): { lines: string[]; breaks: string[]; trailing: string } {
  const breaks = text.match(/\r\n|\n|\r/g) ?? []
  const lines = text.split(/\r\n|\n|\r/)
  // What ends with a break has no further, empty line.
  const isEnded = breaks.length > 0 && lines.at(-1) === ''
  return isEnded
    ? { lines: lines.slice(0, -1), breaks, trailing: breaks.pop() ?? '' }
    : { lines, breaks, trailing: '' }
}

function joinText(lines: readonly string[], breaks: readonly string[], trailing: string): string {
  return lines.map((line, at) => (at > 0 ? breaks[at - 1] : '') + line).join('') + trailing
}

function withoutTrailingBlanks(line: string): string {
  let end = line.length
  while (end > 0 && ' \t'.includes(line.charAt(end - 1))) end -= 1
  return line.slice(0, end)
}

// Comparing strings would put signs beyond U+FFFF before U+E000.
function compareCodePoints(a: string, b: string): number {
  const end = Math.min(a.length, b.length)
  let at = 0
  while (at < end && a.charCodeAt(at) === b.charCodeAt(at)) at += 1
  if (at === end) return a.length - b.length
  const isHalf = at > 0 && /[\ud800-\udbff]/.test(a.charAt(at - 1))
  const from = isHalf ? at - 1 : at
  return (a.codePointAt(from) ?? 0) - (b.codePointAt(from) ?? 0)
}
