// The small parts that XML is printed with. The nodes come from a parser that the caller
// has; these are the fields of theirs that count.

export interface XmlNode {
  readonly nodeType: number
  readonly nodeValue: string | null
}
export interface XmlElement {
  readonly attributes: ArrayLike<{ readonly name: string; readonly value: string }>
}

const ELEMENT = 1
const TEXT = 3
const CDATA_SECTION = 4
const PROCESSING_INSTRUCTION = 7
const COMMENT = 8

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

export function hasNonTextContent(nodes: ArrayLike<XmlNode>): boolean {
  const kinds = [ELEMENT, CDATA_SECTION, PROCESSING_INSTRUCTION, COMMENT]
  return Array.from(nodes).some(node => kinds.includes(node.nodeType))
}

export function collectTextContent(nodes: ArrayLike<XmlNode>): string {
  return Array.from(nodes, node => (node.nodeType === TEXT ? (node.nodeValue ?? '').trim() : ''))
    .filter(text => text !== '')
    .join(' ')
}

export function serializeComment(comment: XmlNode, depth: number): string {
  return `${'  '.repeat(depth)}<!--${comment.nodeValue ?? ''}-->`
}

export function serializeAttrs(element: XmlElement): string {
  return Array.from(
    element.attributes,
    ({ name, value }) => ` ${name}="${escapeAttr(value)}"`,
  ).join('')
}

// Written raw, line breaks and tabs would be blanks for the next reader.
export function escapeAttr(value: string): string {
  return value
    .replaceAll('&', '&amp;')
    .replaceAll('"', '&quot;')
    .replaceAll('<', '&lt;')
    .replaceAll('\t', '&#9;')
    .replaceAll('\n', '&#10;')
    .replaceAll('\r', '&#13;')
}

export function escapeXmlText(value: string): string {
  return value.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
}
