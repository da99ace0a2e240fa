import { isAscii } from 'node:buffer'
import { decode, type Encoding, Matcher } from './encodings'

const MARKS = [
  ['\xef\xbb\xbf', 'utf-8'],
  ['\xff\xfe', 'utf-16le'],
  ['\xfe\xff', 'utf-16be'],
] as const

// What a file says of itself at its very beginning.
export function byteOrderMark(bytes: string): { length: number; encoding: Encoding | null } {
  const found = MARKS.find(([mark]) => bytes.startsWith(mark))
  return { length: found?.[0].length ?? 0, encoding: found?.[1] ?? null }
}

// The encoding is told by the letters outside of ASCII. Some stray bytes don't make another one of
// a long log, as they would of a text in which hardly any letter can be read.
export class EncodingGuess {
  private readonly decoder = new TextDecoder('utf-8')
  private read = 0
  private broken = 0

  constructor(private readonly marked: Encoding | null) {}

  push(buffer: Uint8Array): void {
    if (this.marked || this.read + this.broken >= ENOUGH_LETTERS || isAscii(buffer)) return
    const text = this.decoder.decode(buffer, { stream: true })
    for (let at = 0; at < text.length; at++) {
      const code = text.charCodeAt(at)
      if (code === 0xfffd) this.broken += 1
      else if (code > 0x7f) this.read += 1
    }
  }

  get encoding(): Encoding {
    return this.marked ?? (this.broken > this.read ? 'windows-1251' : 'utf-8')
  }
}

const ENOUGH_LETTERS = 100_000

// Counts a text in a file that comes in pieces, each with the end of the one before.
export class Counter {
  count = 0
  private countedTo = 0
  private readonly matcher: Matcher

  constructor(
    readonly token: string,
    encoding: Encoding,
  ) {
    this.matcher = new Matcher(token, encoding)
  }

  push(bytes: string, base: number): void {
    let from = Math.max(0, this.countedTo - base)
    while (this.matcher.find(bytes, from) >= 0) {
      this.count += 1
      from = this.matcher.end
    }
    this.countedTo = base + from
  }
}

const SAMPLE_BYTES = 1024 * 1024
const MIN_RECORDS = 3

// Texts that may begin a record, by the beginning of the file, best first.
export function recordTokens(bytes: string, encoding: Encoding): string[] {
  const text = decode(bytes.slice(0, SAMPLE_BYTES), encoding).trimStart()
  const token = text.startsWith('<') ? markupToken(text) : (jsonToken(text) ?? dividerToken(text))
  return token ? [token] : []
}

interface Opening {
  name: string
  depth: number
  count: number
  // What stands behind the name.
  ends: Set<string>
}

// The outermost element that repeats. An opening that goes on with attributes ends in a space,
// so that it isn't found in longer names.
function markupToken(text: string): string | null {
  const openings = new Map<string, Opening>()
  let depth = 0
  const tags = /<(\/?)([^\s<>/!?][^\s<>/]{0,99})(\s?)[^<>]*>/g
  for (const [tag, isClosing, name = '', space] of text.matchAll(tags)) {
    if (isClosing) {
      depth -= 1
      continue
    }
    const key = `${depth} ${name}`
    const opening = openings.get(key) ?? { name, depth, count: 0, ends: new Set() }
    opening.count += 1
    opening.ends.add(space || (tag.endsWith('/>') ? '' : '>'))
    openings.set(key, opening)
    if (!tag.endsWith('/>')) depth += 1
  }
  const repeated = [...openings.values()].filter(({ count }) => count >= MIN_RECORDS)
  const outermost = Math.min(...repeated.map(each => each.depth))
  const [best] = repeated
    .filter(each => each.depth === outermost)
    .sort((one, other) => other.count - one.count)
  if (!best) return null
  const [end = ''] = best.ends
  return `<${best.name}${best.ends.size === 1 && /^[ >]$/.test(end) ? end : ''}`
}

// The first key of the objects of a list, or of one object a line.
function jsonToken(text: string): string | null {
  return /^(?:\[|\{\s*"[^"\n]*"\s*:\s*\[)?\s*(\{ *"[^"\n]{0,99}")/.exec(text)?.[1] ?? null
}

// A line of signs alone that comes again and again.
function dividerToken(text: string): string | null {
  const lines = new Map<string, number>()
  for (const [line] of text.matchAll(/^[^\p{L}\p{N}\s]{3,99}(?=\r?$)/gmu)) {
    lines.set(line, (lines.get(line) ?? 0) + 1)
  }
  const [best] = [...lines].sort(([, one], [, other]) => other - one)
  return best && best[1] >= MIN_RECORDS ? best[0] : null
}

export function enoughRecords({ count }: Counter): boolean {
  return count >= MIN_RECORDS
}
