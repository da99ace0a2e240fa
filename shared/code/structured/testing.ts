// Random JSON as pieces, white space apart.
export function randomJson(random: () => number): string[] {
  const below = (end: number) => Math.floor(random() * end)
  const pick = <T>(of: readonly T[]): T => of[below(of.length)]!
  const many = (make: () => string) => Array.from({ length: below(6) }, make).join('')
  const string = () => `"${many(() => pick(LETTERS))}"`
  const digits = () => String(below(10)) + many(() => String(below(1e9)))
  const number = () =>
    pick(['', '-']) +
    digits().replace(/^0+(?=\d)/, '') +
    pick(['', '', `.${digits()}`]) +
    pick(['', '', `${pick(['e', 'E+', 'e-'])}${digits()}`])
  const list = (start: string, end: string, item: () => string[]) => {
    const items = Array.from({ length: below(4) }, item)
    return [start, ...items.flatMap((each, place) => (place > 0 ? [',', ...each] : each)), end]
  }
  const value = (depth: number): string[] => {
    const kind = below(depth > 4 ? 3 : 6)
    if (kind === 0) return [string()]
    if (kind === 1) return [number()]
    if (kind === 2) return [pick(['true', 'false', 'null'])]
    const inner = () => value(depth + 1)
    return kind < 5 ? list('[', ']', inner) : list('{', '}', () => [string(), ':', ...inner()])
  }
  return value(0)
}

const LETTERS = [
  ...'aЖ ,:{}[]/',
  ...'’“”«\u00a0\u2028\ufeff\u007f😀',
  // What means something to YAML, and a line that is long enough to be folded.
  ...['null', '~', '- ', '# ', '---', '...', '.5', '0x1', '1e3', '&a', '*a', '!', '%', '|', '? '],
  'слово '.repeat(15),
  ...['\\"', '\\\\', '\\/', '\\n', '\\u0000', '\\ud83d', '\\u00E9', '  '],
]
