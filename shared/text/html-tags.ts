// Reading stored HTML as text, in one pass and without patterns over the whole: bodies are
// megabytes long, and a tag that never ends must not cost more than its length.

// Tags that can stand inside a word.
export const INLINE_TAGS: ReadonlySet<string> = new Set(
  'a abbr b big code del em font i ins kbd mark s small span strike strong sub sup u'.split(' '),
)

// Tags without an end tag.
export const VOID_TAGS: ReadonlySet<string> = new Set('br col hr img input source wbr'.split(' '))

// Behind the tag that begins at `open`; a ">" inside quotes doesn't end it. -1: it has no end.
export function endOfTag(html: string, open: number): number {
  if (html.startsWith('<!--', open)) {
    const close = html.indexOf('-->', open + 4)
    return close < 0 ? -1 : close + 3
  }
  for (let at = open + 1; at < html.length; at++) {
    const letter = html[at]
    if (letter === '>') return at + 1
    if (letter !== '"' && letter !== "'") continue
    at = html.indexOf(letter, at + 1)
    if (at < 0) return -1
  }
  return -1
}

// Asked of each opening tag of a page, so it doesn't cut out their names.
export function hasEndTag(html: string, open: number): boolean {
  WITHOUT_END.lastIndex = open + 1
  return !WITHOUT_END.test(html)
}

const WITHOUT_END = new RegExp(`[^a-z]|(?:${[...VOID_TAGS].join('|')})(?![a-z0-9])`, 'iy')

export function nameOfTag(html: string, open: number): string | undefined {
  return /^<\/?([a-z][a-z0-9]*)/i.exec(html.slice(open, open + 12))?.[1]?.toLowerCase()
}
