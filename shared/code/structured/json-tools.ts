import type { Translate } from '../../translate'
import { normalizeJsonInput, parsesAsJson } from '../sniffing/json'
import { type JsonMember, type JsonNode, scanJson } from './json-scanner'

// What formatting, minifying and converting answer. The error is meant for the user.
export type TextTransformResult = { ok: true; text: string } | { ok: false; error: string }

export type JsonValidation = { ok: true } | { ok: false; at: number; line: number; column: number }

export function validateJson(text: string): JsonValidation {
  // The engine is the quicker one, while there is nothing to find.
  if (text.trim() === '' || parsesAsJson(text)) return { ok: true }
  const scan = scanJson(text)
  if ('root' in scan) return { ok: true }
  return { ok: false, at: scan.errorAt, ...positionToLineCol(text, scan.errorAt) }
}

export function describeJsonValidation(validation: JsonValidation, t: Translate): string {
  if (validation.ok) return t('jsonTools.valid')
  const { line, column } = validation
  return t('jsonTools.errorLineCol', { line, column })
}

// Lines and columns count from 1.
function positionToLineCol(text: string, at: number): { line: number; column: number } {
  const before = text.slice(0, at)
  return { line: before.split('\n').length, column: at - before.lastIndexOf('\n') }
}

// Two blanks a level.
export function prettyPrintJson(text: string, t: Translate): TextTransformResult {
  if (text.trim() === '') return { ok: true, text: '' }
  const root = readJson(text)
  return root === null
    ? { ok: false, error: t('jsonTools.invalid') }
    : { ok: true, text: printJson(root, '  ') }
}

export function minifyJson(text: string, t: Translate): TextTransformResult {
  if (text.trim() === '') return { ok: true, text: '' }
  const root = readJson(text)
  return root === null
    ? { ok: false, error: t('jsonTools.invalid') }
    : { ok: true, text: printJson(root, '') }
}

// The whole text must be JSON: of a part alone the rest would be gone. Only a text that is none
// as it stands is mended, at first without a change to its values.
export function readJson(text: string): JsonNode | null {
  for (const mend of [String, mendAroundValues, normalizeJsonInput]) {
    const scan = scanJson(mend(text))
    if ('root' in scan) return scan.root
  }
  return null
}

// JSON copied from a page or a letter has typographic quotes and no-break spaces.
function mendAroundValues(text: string): string {
  const pieces = /("(?:[^"\\]|\\.)*")|[“”]([^“”"]*)[“”]|[\ufeff\u00a0]|\\([[\]])/g
  return text.replace(pieces, (_all, string?: string, quoted?: string, bracket?: string) =>
    quoted === undefined ? (string ?? bracket ?? ' ') : `"${quoted}"`,
  )
}

// Deeper lines begin where these do: a text of nothing but brackets would grow beyond measure.
const INDENTED_LEVELS = 100

// Without an indent all stands in one line.
export function printJson(root: JsonNode, indent: string): string {
  const colon = indent ? ': ' : ':'
  // The lists and objects around the next value, the innermost last.
  const open: { items: readonly (JsonNode | JsonMember)[]; end: string; next: number }[] = []
  const lineStart = () => indent && `\n${indent.repeat(Math.min(open.length, INDENTED_LEVELS))}`
  let text = ''
  let node = root
  for (;;) {
    if (typeof node === 'string') {
      text += readable(node)
    } else if (Array.isArray(node)) {
      text += '['
      open.push({ items: node, end: ']', next: 0 })
    } else {
      text += '{'
      open.push({ items: inEngineOrder(node.members), end: '}', next: 0 })
    }
    let parent = open.at(-1)
    while (parent && parent.next === parent.items.length) {
      open.pop()
      text += (parent.next > 0 ? lineStart() : '') + parent.end
      parent = open.at(-1)
    }
    if (!parent) return text
    const item = parent.items[parent.next]!
    text += (parent.next > 0 ? ',' : '') + lineStart()
    parent.next += 1
    if (typeof item === 'object' && 'name' in item) {
      text += readable(item.name) + colon
      node = item.value
    } else {
      node = item
    }
  }
}

// Some programs write all but English letters as numbers.
function readable(value: string): string {
  return value.includes('\\') ? JSON.stringify(JSON.parse(value)) : value
}

// As every engine lists them: names that are whole numbers come first.
function inEngineOrder(members: readonly JsonMember[]): readonly JsonMember[] {
  const place = ({ name }: JsonMember) => indexOf(name) ?? Infinity
  if (members.every(member => place(member) === Infinity)) return members
  return members.toSorted((a, b) => place(a) - place(b) || 0)
}

function indexOf(name: string): number | undefined {
  const index = /^"(0|[1-9]\d{0,9})"$/.exec(name)?.[1]
  return index !== undefined && Number(index) < 2 ** 32 - 1 ? Number(index) : undefined
}
