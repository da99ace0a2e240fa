// A file is searched as it lies on the disk. Each byte is a letter of a latin1 string, called
// `bytes` here: patterns run over it many times quicker than over decoded text, and a place in
// it is a place in the file. Only what is found is decoded.

export type Encoding = 'utf-8' | 'windows-1251' | 'utf-16le' | 'utf-16be'

export function decode(bytes: string, encoding: Encoding): string {
  return new TextDecoder(encoding, { ignoreBOM: true }).decode(Buffer.from(bytes, 'latin1'))
}

// Null: the encoding has no such letter.
function encode(letter: string, encoding: Encoding): string | null {
  if (encoding === 'windows-1251') {
    const byte = cyrillic.indexOf(letter)
    return byte < 0 ? null : String.fromCharCode(byte)
  }
  if (encoding === 'utf-8') return Buffer.from(letter).toString('latin1')
  const wide = Buffer.from(letter, 'utf16le')
  return (encoding === 'utf-16be' ? wide.swap16() : wide).toString('latin1')
}

const cyrillic = decode(
  Array.from({ length: 256 }, (_, byte) => String.fromCharCode(byte)).join(''),
  'windows-1251',
)

// Bytes that every character begins at a multiple of.
export function unitOf(encoding: Encoding): number {
  return encoding.startsWith('utf-16') ? 2 : 1
}

export class Matcher {
  // Behind the last match.
  end = 0
  readonly unit: number
  readonly maxLength: number
  private readonly pattern: RegExp

  constructor(text: string, encoding: Encoding, isCaseSensitive = true) {
    const letters = Array.from(text, letter => {
      const forms = isCaseSensitive
        ? [letter]
        : [letter, letter.toLowerCase(), letter.toUpperCase()]
      // "ß" has a capital form of two letters.
      const own = [...new Set(forms)].filter(form => [...form].length === 1)
      return own.flatMap(form => encode(form, encoding) ?? [])
    })
    this.unit = unitOf(encoding)
    this.maxLength = letters.reduce((sum, forms) => sum + longest(forms), 0)
    this.pattern = new RegExp(letters.map(alternatives).join(''), 'g')
  }

  // The place of the next match, -1 when there is none.
  find(bytes: string, from: number): number {
    this.pattern.lastIndex = from
    for (;;) {
      const match = this.pattern.exec(bytes)
      if (!match) return -1
      if (match.index % this.unit === 0) {
        this.end = this.pattern.lastIndex
        return match.index
      }
      this.pattern.lastIndex = match.index + 1
    }
  }
}

function longest(texts: readonly string[]): number {
  return Math.max(0, ...texts.map(text => text.length))
}

function alternatives(forms: readonly string[]): string {
  if (forms.length === 0) return '(?!)'
  const escaped = forms.map(bytes =>
    Array.from(bytes, byte => `\\x${byte.charCodeAt(0).toString(16).padStart(2, '0')}`).join(''),
  )
  return `(?:${escaped.join('|')})`
}

// No character is longer.
export const MAX_CHARACTER_BYTES = 4

// `count` characters before the place, or where the text begins.
export function charactersBefore(
  bytes: string,
  place: number,
  count: number,
  encoding: Encoding,
): number {
  if (encoding !== 'utf-8') {
    const at = Math.max(0, place - count * unitOf(encoding))
    return isInsidePair(bytes, at, encoding) ? at - 2 : at
  }
  // What is no text can go on without the beginning of any character.
  const least = Math.max(0, place - count * MAX_CHARACTER_BYTES)
  let at = place
  for (let left = count; left > 0 && at > least; ) {
    at -= 1
    if (!isContinued(bytes, at)) left -= 1
  }
  return at
}

export function charactersAfter(
  bytes: string,
  place: number,
  count: number,
  encoding: Encoding,
): number {
  if (encoding !== 'utf-8') {
    const at = Math.min(bytes.length, place + count * unitOf(encoding))
    return isInsidePair(bytes, at, encoding) ? at + 2 : at
  }
  const most = Math.min(bytes.length, place + count * MAX_CHARACTER_BYTES)
  let at = place
  for (let left = count; left > 0 && at < most; left -= 1) {
    at += 1
    while (at < most && isContinued(bytes, at)) at += 1
  }
  return at
}

function isContinued(bytes: string, at: number): boolean {
  return (bytes.charCodeAt(at) & 0xc0) === 0x80
}

// Between the two halves of a character like an emoji.
function isInsidePair(bytes: string, at: number, encoding: Encoding): boolean {
  if (unitOf(encoding) === 1 || at === 0) return false
  const high = bytes.charCodeAt(encoding === 'utf-16le' ? at + 1 : at)
  return high >= 0xdc && high <= 0xdf
}
