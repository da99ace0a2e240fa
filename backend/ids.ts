import { randomBytes } from 'node:crypto'

const LETTERS = 'abcdefghijklmnopqrstuvwxyz0123456789'

// Random lower-case letters and digits: references in texts are compared in
// lower case, so an id never holds anything else.
export function randomId(length: number): string {
  let id = ''
  while (id.length < length) {
    // Bytes from 252 on would make some letters likelier than others.
    const byte = randomByte()
    if (byte < 252) id += LETTERS[byte % LETTERS.length]
  }
  return id
}

// Asking the system for a few at a time costs more than all else about an id.
let bytes = Buffer.alloc(0)
let used = 0

function randomByte(): number {
  if (used === bytes.length) {
    bytes = randomBytes(4096)
    used = 0
  }
  return bytes[used++] as number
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
