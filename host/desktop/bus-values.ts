// Values as they travel on a D-Bus, each written by its type: "s" is a text, "as" a list of them,
// "(yv)" a byte with a value that names its own type.

export type Value = string | number | boolean | readonly Value[]

/**
 * A type not listed here aligns to 4, as the length in front of a text or a list does.
 */
const ALIGNMENT: Record<string, number> = { y: 1, g: 1, v: 1, '(': 8, '{': 8 }

/**
 * Padding counts from the first byte this writer holds, so it must begin where the alignment of
 * the message begins.
 */
export class BusWriter {
  private readonly parts: Buffer[] = []
  length = 0

  get bytes(): Buffer {
    return Buffer.concat(this.parts)
  }

  align(size: number): void {
    // The gap to the next multiple of `size`, a power of two: at length 5 and size 8, -5 & 7 gives
    // 3 zero bytes, at length 8 none.
    this.add(Buffer.alloc(-this.length & (size - 1)))
  }

  /**
   * Takes one whole type off the signature for each value. Both must match in count: a value
   * beyond the last type would be written as a number.
   */
  write(signature: string, values: readonly Value[]): void {
    let rest = signature
    for (const value of values) {
      const type = firstType(rest)
      rest = rest.slice(type.length)
      this.one(type, value)
    }
  }

  private one(type: string, value: Value): void {
    this.align(ALIGNMENT[type[0] ?? ''] ?? 4)
    if (type[0] === 'a') this.list(type.slice(1), value as readonly Value[])
    else if (type[0] === '(' || type[0] === '{') {
      this.write(type.slice(1, -1), value as readonly Value[])
    } else if (type === 'v') {
      // ['b', true] becomes the bytes 1, "b", 0, then padding to 4 and the number 1.
      const [inner, content] = value as [string, Value]
      this.one('g', inner)
      this.one(inner, content)
    } else if (type === 'y') this.add(Buffer.of(Number(value)))
    else if (type === 'g')
      this.add(Buffer.from(`${String.fromCharCode(String(value).length)}${value}\0`))
    else if (type === 's' || type === 'o') {
      // The length counts UTF-8 bytes without the closing zero, so a Cyrillic text of 2 letters
      // has length 4.
      const text = Buffer.from(`${value}\0`)
      this.add(number(text.length - 1), text)
    } else this.add(number(Number(value)))
  }

  private list(type: string, values: readonly Value[]): void {
    // The size is known only after the items. `parts` holds this very buffer, so filling it in
    // below still reaches `bytes`.
    const size = number(0)
    this.add(size)
    this.align(ALIGNMENT[type[0] ?? ''] ?? 4)
    // Taken after the padding, which the size must leave out and which is there even for an empty
    // list.
    const start = this.length
    for (const value of values) this.one(type, value)
    size.writeUInt32LE(this.length - start)
  }

  private add(...parts: Buffer[]): void {
    for (const part of parts) {
      this.parts.push(part)
      this.length += part.length
    }
  }
}

// Reads numbers and texts; nobody here needs more.
export class BusReader {
  at = 0

  constructor(private readonly bytes: Buffer) {}

  align(size: number): void {
    this.at += -this.at & (size - 1)
  }

  byte(): number {
    return this.bytes.readUInt8(this.at++)
  }

  signature(): string {
    return this.text(this.byte())
  }

  /**
   * Every type but "g" and "u" is read as a text.
   */
  value(type: string): number | string {
    if (type === 'g') return this.signature()
    this.align(4)
    const found = this.bytes.readUInt32LE(this.at)
    this.at += 4
    return type === 'u' ? found : this.text(found)
  }

  private text(length: number): string {
    const text = this.bytes.toString('utf8', this.at, this.at + length)
    // Steps over the closing zero as well.
    this.at += length + 1
    return text
  }
}

/**
 * "a{sv}i" gives "a{sv}", "(yv)s" gives "(yv)".
 */
function firstType(signature: string): string {
  if (signature[0] === 'a') return `a${firstType(signature.slice(1))}`
  const close = { '(': ')', '{': '}' }[signature[0] ?? '']
  // None here holds another one of its kind.
  return close ? signature.slice(0, signature.indexOf(close) + 1) : (signature[0] ?? '')
}

function number(value: number): Buffer {
  const bytes = Buffer.alloc(4)
  // Folds into signed 32 bits: 4294967295 becomes -1, the same four bytes, where writeInt32LE
  // alone would throw.
  bytes.writeInt32LE(value | 0)
  return bytes
}
