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
