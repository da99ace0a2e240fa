// A document keeps no blank at the beginning of a line and only one elsewhere.
export function withBlanks(line: string): string {
  return line
    .trimEnd()
    .replaceAll('\t', '    ')
    .replace(/^ | (?= )/g, '\u00a0')
}
