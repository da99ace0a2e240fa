import { normalizeJsonInput, parsesAsJson } from '../../../shared/code/sniffing/json'

export type TextTransformResult = { ok: true; text: string } | { ok: false; error: string }

// Two blanks a level. The whole text must be JSON: of a part alone the rest would be gone.
// Strings and numbers stay as they were written, since the engine would round long numbers.
export function prettyPrintJson(text: string): TextTransformResult {
  if (text.trim() === '') return { ok: true, text: '' }
  const source = [text, normalizeJsonInput(text)].find(parsesAsJson)
  if (source === undefined) return { ok: false, error: 'Некорректный JSON' }
  try {
    return { ok: true, text: new JsonPrinter(source).value('') }
  } catch (error) {
    // Thousands of lists within each other overflow the stack.
    return { ok: false, error: String(error) }
  }
}

const TOKEN = /"[^"\\]*(?:\\.[^"\\]*)*"|[{}[\],:]|[^\s{}[\],:"]+/g

// Reads text that is known to be JSON.
class JsonPrinter {
  private readonly tokens: readonly string[]
  private at = 0

  constructor(source: string) {
    this.tokens = source.match(TOKEN) ?? []
  }

  value(indent: string): string {
    const token = this.next()
    if (token === '[') return this.list(indent, ']', inner => ({ text: this.value(inner) }))
    if (token !== '{') return token
    return this.list(indent, '}', inner => {
      const name = this.next()
      this.next()
      return { text: `${name}: ${this.value(inner)}`, index: indexOf(name) }
    })
  }

  private list(indent: string, end: string, read: (indent: string) => Entry): string {
    const inner = `${indent}  `
    const entries: Entry[] = []
    const start = this.tokens[this.at - 1]
    while (this.tokens[this.at] !== end) {
      entries.push(read(inner))
      if (this.tokens[this.at] === ',') this.at += 1
    }
    this.at += 1
    if (entries.length === 0) return start + end
    // As every engine lists them: names that are numbers come first.
    entries.sort((a, b) => (a.index ?? Infinity) - (b.index ?? Infinity) || 0)
    return `${start}\n${entries.map(entry => inner + entry.text).join(',\n')}\n${indent}${end}`
  }

  private next(): string {
    this.at += 1
    return this.tokens[this.at - 1] ?? ''
  }
}

interface Entry {
  text: string
  index?: number | undefined
}

function indexOf(name: string): number | undefined {
  const index = /^"(0|[1-9]\d{0,9})"$/.exec(name)?.[1]
  return index !== undefined && Number(index) < 2 ** 32 - 1 ? Number(index) : undefined
}
