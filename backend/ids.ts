import { randomBytes } from 'node:crypto'

const LETTERS = 'abcdefghijklmnopqrstuvwxyz0123456789'

// Random lower-case letters and digits: references in texts are compared in
// lower case, so an id never holds anything else.
export function randomId(length: number): string {
  let id = ''
  while (id.length < length) {
    for (const byte of randomBytes(length)) {
      // Bytes from 252 on would make some letters likelier than others.
      if (byte < 252 && id.length < length) id += LETTERS[byte % LETTERS.length]
    }
  }
  return id
}

// The letters and digits of a name, for an address that people can read. Empty when it has none.
export function readableId(name: string, maxChars: number): string {
  return (
    name
      // A name may be megabytes long; only its beginning counts.
      .slice(0, 400)
      .normalize('NFC')
      .toLowerCase()
      .replace(/[^\p{L}\p{N}]+/gu, '-')
      .slice(0, maxChars)
      // Half a character at the cut is none.
      .replace(/[\uD800-\uDBFF]$/, '')
      .replace(/^-+|-+$/g, '')
  )
}
