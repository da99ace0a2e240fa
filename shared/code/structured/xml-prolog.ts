// Put around a fragment with several top-level nodes, so that it parses as one document.
// Never part of a result.
export const XML_FRAGMENT_ROOT = '__zelkora-xml-root__'

// What may stand before the root element, and the start of that element. A tag inside a
// comment or a document type is none. What never ends runs to the end of the text.
const PROLOG_PART = new RegExp(
  [
    '<!--.*?(?:-->|$)',
    String.raw`<\?.*?(?:\?>|$)`,
    String.raw`<!DOCTYPE[^[>]*(?:\[.*?(?:\]\s*>|$)|>|$)`,
    String.raw`(<[\p{L}_:][\p{L}\p{N}_:.-]*(?=\s|/?>))`,
  ].join('|'),
  'gisu',
)

export function splitXmlDocumentPrefix(text: string): { prefix: string; body: string } {
  for (const part of text.matchAll(PROLOG_PART)) {
    if (part[1]) return { prefix: text.slice(0, part.index), body: text.slice(part.index) }
  }
  return { prefix: '', body: text }
}

export function joinXmlParts(prefix: string, body: string): string {
  return [prefix.trimEnd(), body.trim()].filter(part => part !== '').join('\n')
}
