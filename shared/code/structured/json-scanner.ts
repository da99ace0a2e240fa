// Reads strict JSON and keeps the text of every value. The engine's parser rounds long numbers,
// forgets all but the last of several members with one name, and often doesn't say where an
// error is.

// A string, a number or a word stands as it is written, a string with its quotes.
export type JsonNode = string | JsonNode[] | JsonObject

export interface JsonObject {
  members: JsonMember[]
}

export interface JsonMember {
  name: string
  value: JsonNode
}

// `errorAt` is the first letter that no JSON goes on with.
export type JsonScan = { root: JsonNode } | { errorAt: number }

export function scanJson(text: string): JsonScan {
  const scanner = new Scanner(text)
  const root = scanner.scan()
  return root === null ? { errorAt: scanner.at } : { root }
}

// These match as far as a string or a number is sound, to tell where it breaks off.
const STRING_WITHOUT_END = /"(?:[^"\\\x00-\x1f]+|\\(?:["\\/bfnrt]|u[\da-fA-F]{4}))*/y
const BROKEN_ESCAPE = /(?:\\(?:u[\da-fA-F]{0,3})?)?/y
const NUMBER = /-?(?:0|[1-9]\d*)?(?:(?<=\d)\.\d*)?(?:(?<=\d)[eE][+-]?\d*)?/y

const WORDS = ['true', 'false', 'null']

class Scanner {
  at = 0

  constructor(private readonly text: string) {}

  // Lists within lists need no stack of calls: there may be thousands.
  scan(): JsonNode | null {
    const parents: Exclude<JsonNode, string>[] = []
    for (;;) {
      let value: JsonNode | null
      if (this.take('[')) {
        value = []
        if (!this.take(']')) {
          parents.push(value)
          continue
        }
      } else if (this.take('{')) {
        value = { members: [] }
        if (!this.take('}')) {
          if (!this.startMember(value)) return null
          parents.push(value)
          continue
        }
      } else {
        value = this.scalar()
        if (value === null) return null
      }
      // The value is whole: it may be the last one of its parent, and that of its own.
      for (;;) {
        const parent = parents.at(-1)
        if (!parent) return this.isAtEnd() ? value : null
        const isList = Array.isArray(parent)
        if (isList) parent.push(value)
        else parent.members.at(-1)!.value = value
        if (this.take(',')) {
          if (!isList && !this.startMember(parent)) return null
          break
        }
        if (!this.take(isList ? ']' : '}')) return null
        value = parent
        parents.pop()
      }
    }
  }

  private startMember({ members }: JsonObject): boolean {
    this.skipSpace()
    const name = this.text[this.at] === '"' && this.scalar()
    if (!name || !this.take(':')) return false
    members.push({ name, value: '' })
    return true
  }

  private scalar(): string | null {
    this.skipSpace()
    const { at: start, text } = this
    const first = text[start]
    if (first === '"') {
      this.match(STRING_WITHOUT_END)
      if (text[this.at] !== '"') {
        this.match(BROKEN_ESCAPE)
        return null
      }
      this.at += 1
      return text.slice(start, this.at)
    }
    const word = WORDS.find(each => each[0] === first)
    if (word) {
      while (this.at - start < word.length && text[this.at] === word[this.at - start]) this.at += 1
      return this.at - start === word.length ? word : null
    }
    this.match(NUMBER)
    const number = text.slice(start, this.at)
    return /\d$/.test(number) ? number : null
  }

  private isAtEnd(): boolean {
    this.skipSpace()
    return this.at === this.text.length
  }

  private take(sign: string): boolean {
    this.skipSpace()
    if (this.text[this.at] !== sign) return false
    this.at += 1
    return true
  }

  private skipSpace(): void {
    const { text } = this
    let { at } = this
    let code = text.charCodeAt(at)
    while (code === 32 || code === 10 || code === 13 || code === 9) {
      at += 1
      code = text.charCodeAt(at)
    }
    this.at = at
  }

  private match(pattern: RegExp): void {
    pattern.lastIndex = this.at
    pattern.test(this.text)
    this.at = pattern.lastIndex
  }
}
