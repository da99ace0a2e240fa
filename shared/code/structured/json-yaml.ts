import {
  Document,
  isScalar,
  Pair,
  parseAllDocuments,
  parseDocument,
  Scalar,
  visit,
  YAMLMap,
  YAMLSeq,
} from 'yaml'
import type { JsonNode } from './json-scanner'
import { printJson, readJson, type TextTransformResult } from './json-tools'

// Between JSON and YAML. Numbers keep their digits: as numbers of the engine long ones would be
// rounded. An error is what the reader says of it, or nothing.

export function jsonToYaml(text: string): TextTransformResult {
  if (text.trim() === '') return { ok: true, text: '' }
  const root = readJson(text)
  if (root === null) return { ok: false, error: '' }
  try {
    const document = new Document(null, {
      customTags: tags => [numberTag, ...tags],
      // To older readers "no" is false, "22:22" a number and "2027-01-05" a day.
      compat: 'yaml-1.1',
    })
    document.contents = yamlNode(root)
    return { ok: true, text: document.toString() }
  } catch (error) {
    return { ok: false, error: yamlErrorText(error) }
  }
}

export function yamlToJson(text: string): TextTransformResult {
  try {
    const document = parseDocument(text, { merge: true })
    if (document.errors[0]) throw document.errors[0]
    if (document.contents === null) return { ok: true, text: '' }
    visit(document, {
      Scalar(role, node) {
        if (typeof node.value !== 'number') return
        node.value = role === 'key' ? nameOf(node) : new NumberText(numberOf(node))
      },
      Map: (_role, { items }) => refuseTwins(items),
    })
    return { ok: true, text: printJson(jsonNode(document.toJS()), '  ') }
  } catch (error) {
    return { ok: false, error: yamlErrorText(error) }
  }
}

// Names that differ in YAML only ("1" and 1) are one in JSON, and a value would be gone.
function refuseTwins(items: readonly Pair[]): void {
  const names = new Set<string>()
  for (const { key } of items) {
    if (!isScalar(key)) continue
    const name = nameOf(key)
    if (names.has(name)) throw new Error(`Map keys must be unique: ${name}`)
    names.add(name)
  }
}

export interface YamlError {
  from: number
  to: number
  reason: string
}

// Those of every document in the text.
export function findYamlErrors(text: string): YamlError[] {
  return [parseAllDocuments(text)].flat().flatMap(({ errors }) =>
    errors.map(error => {
      const from = Math.min(error.pos[0], text.length - 1)
      const to = Math.min(Math.max(error.pos[1], from + 1), text.length)
      return { from, to, reason: yamlErrorText(error) }
    }),
  )
}

// The reader adds the place in the text, as a drawing on lines of its own.
function yamlErrorText(error: unknown): string {
  const message = error instanceof Error ? error.message : ''
  return message.replace(/:?\n[\s\S]*/, '')
}

class NumberText {
  constructor(readonly text: string) {}
}

const numberTag = {
  tag: 'tag:yaml.org,2002:float',
  default: true,
  identify: (value: unknown) => value instanceof NumberText,
  // Never read by it.
  resolve: (text: string) => text,
  test: /(?!)/,
  stringify: ({ value }: { value: unknown }) => (value as NumberText).text,
}

function yamlNode(node: JsonNode): Scalar | YAMLSeq | YAMLMap {
  if (typeof node === 'string') {
    return /^[-\d]/.test(node) ? new Scalar(new NumberText(node)) : yamlScalar(JSON.parse(node))
  }
  if (Array.isArray(node)) {
    const list = new YAMLSeq()
    list.items = node.map(yamlNode)
    return list
  }
  const names = new Set<string>()
  const map = new YAMLMap()
  map.items = node.members.map(({ name, value }) => {
    const key: string = JSON.parse(name)
    // YAML has no place for the second one, and neither may get lost.
    if (names.has(key)) throw new Error(`Map keys must be unique: ${name}`)
    names.add(key)
    return new Pair(yamlScalar(key), yamlNode(value))
  })
  return map
}

function yamlScalar(value: unknown): Scalar {
  const scalar = new Scalar(value)
  // Without quotes the reader would lose the mark of an encoding, and blanks where several
  // lines begin.
  if (/^(?:\ufeff|(?=\s)[\s\S]*\n)/.test(String(value))) scalar.type = Scalar.QUOTE_DOUBLE
  return scalar
}

function jsonNode(value: unknown): JsonNode {
  if (value instanceof NumberText) return value.text
  if (Array.isArray(value)) return value.map(jsonNode)
  if (typeof value !== 'object' || value === null) return JSON.stringify(value ?? null)
  const members = Object.entries(value).map(([name, value]) => ({
    name: JSON.stringify(name),
    value: jsonNode(value),
  }))
  return { members }
}

function nameOf(key: Scalar): string {
  if (typeof key.value !== 'number') return String(key.value ?? '')
  const number = numberOf(key)
  return number.startsWith('"') ? JSON.parse(number) : number
}

function numberOf({ source, value }: Scalar): string {
  return jsonNumber(source ?? String(value))
}

// YAML writes numbers in more ways than JSON. For infinity JSON has none: it stays a word. So does
// "0644", which older readers take for an octal number.
function jsonNumber(source: string): string {
  if (/^[-+]?0\d+$/.test(source)) return JSON.stringify(source)
  if (/^0[xo]/.test(source)) return String(BigInt(source))
  const number = source
    .replace(/^\+/, '')
    .replace(/^(-?)0+(?=\d)/, '$1')
    .replace(/^(-?)(?=\.\d)/, '$10')
    .replace(/\.(?!\d)/, '')
  return /\d/.test(number) ? number : JSON.stringify(source)
}
