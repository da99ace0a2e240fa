import {
  containsXmlMarkup,
  extractJsonCandidate,
  isValidJson,
  looksLikeXmlDocument,
  normalizeJsonInput,
  parsesAsJson,
} from '../sniffing'

export type StructuredLanguage = 'json' | 'xml'

export function detectStructuredLanguageFromText(text: string): StructuredLanguage | null {
  const trimmed = text.trim()
  if (trimmed === '') return null
  if (looksLikeXmlDocument(trimmed)) return 'xml'
  return looksLikeJson(trimmed) ? 'json' : null
}

function looksLikeJson(text: string): boolean {
  if (containsXmlMarkup(text)) return false
  const trimmed = text.trim()
  return /^[{[]/.test(trimmed) ? isValidJson(trimmed) : extractJsonCandidate(trimmed) !== null
}

// Whether the text ends in JSON that begins a line of its own or is the value of a key:
// `"settings": {…}`. A word in a sentence before it would make it prose.
export function jsonFillsTail(text: string): boolean {
  const normalized = normalizeJsonInput(text).trim()
  const start = normalized.search(/[{[]/)
  if (start < 0 || !parsesAsJson(normalized.slice(start))) return false
  const lineBefore = normalized.slice(normalized.lastIndexOf('\n', start) + 1, start)
  return lineBefore.trim() === '' || /^[ \t]*"[^"]*"[ \t]*:[ \t]*$/.test(lineBefore)
}
