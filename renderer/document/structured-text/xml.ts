/*
 * Re-indents XML by parsing it with the browser's DOMParser and walking the tree into lines. A
 * text is tried as a whole document, then as a fragment inside an added root, and, if neither
 * parses, it goes to formatXml as a string. What splitXmlDocumentPrefix cuts off isn't parsed
 * here; it is put back in front of the printed body.
 */
import { containsXmlMarkup } from '../../../shared/code/sniffing/markup'
import { formatXml } from '../../../shared/code/xml-format'
import {
  collectTextContent,
  escapeXmlText,
  hasNonTextContent,
  joinXmlParts,
  serializeAttrs,
  serializeComment,
  splitXmlDocumentPrefix,
  XML_FRAGMENT_ROOT,
} from '../../../shared/code/xml-helpers'
import { translateCached } from '../../ui'
import type { TextTransformResult } from './json'

export function prettyPrintXml(text: string): TextTransformResult {
  if (text.trim() === '') return { ok: true, text: '' }
  const { prefix, body } = splitXmlDocumentPrefix(text.trim())
  try {
    const printed = printBody(body)
    return printed.ok ? { ok: true, text: joinXmlParts(prefix, printed.text) } : printed
  } catch (error) {
    return { ok: false, error: String(error) }
  }
}

function printBody(body: string): TextTransformResult {
  const whole = parseXml(body)
  if (whole.error === null) return { ok: true, text: nodeLines(whole.tree, 0).join('\n') }
  // A text without markup stops here, as wrapping it in a root would make it valid XML. The
  // parser's message may be empty, hence the translated one behind it.
  if (!containsXmlMarkup(body)) {
    return { ok: false, error: whole.error || translateCached('formatXml.invalid') }
  }
  // Two roots such as "<a>1</a><b/>" are no document, but they can be the children of one.
  // Printing starts at the root's children, so the added root doesn't show.
  const fragment = parseXml(`<${XML_FRAGMENT_ROOT}>${body}</${XML_FRAGMENT_ROOT}>`)
  const root = fragment.tree.documentElement
  const isReadable = fragment.error === null && root.nodeName === XML_FRAGMENT_ROOT
  return { ok: true, text: isReadable ? nodeLines(root, 0).join('\n') : formatXml(body) }
}

/**
 * DOMParser doesn't throw on malformed XML but puts a parsererror element into the tree. An empty
 * string is still an error, so callers must compare with null.
 */
function parseXml(text: string): { tree: Document; error: string | null } {
  const tree = new DOMParser().parseFromString(text, 'text/xml')
  const error = tree.getElementsByTagName('parsererror')[0]
  return { tree, error: error ? (error.textContent ?? '').replace(/\s+/g, ' ').trim() : null }
}

function nodeLines(parent: Node, depth: number): string[] {
  const indent = '  '.repeat(depth)
  return [...parent.childNodes].flatMap(node => {
    const text = node.nodeValue ?? ''
    switch (node.nodeType) {
      case Node.ELEMENT_NODE:
        return elementLines(node as Element, depth)
      case Node.COMMENT_NODE:
        return serializeComment(node, depth)
      case Node.CDATA_SECTION_NODE:
        return `${indent}<![CDATA[${text}]]>`
      case Node.PROCESSING_INSTRUCTION_NODE:
        return `${indent}<?${node.nodeName}${text && ` ${text}`}?>`
      case Node.TEXT_NODE:
        // The parser has decoded the text, so "&amp;" is "&" by now and has to be escaped again.
        // Blank text gives no line, or the old indentation would add empty ones.
        return text.trim() ? indent + escapeXmlText(text.trim()) : []
      default:
        return []
    }
  })
}

function elementLines(element: Element, depth: number): string[] {
  const indent = '  '.repeat(depth)
  const start = `${indent}<${element.nodeName}${serializeAttrs(element)}`
  const end = `</${element.nodeName}>`
  // Only text, or nothing, inside keeps the element on one line; other content puts the children
  // one level deeper.
  if (hasNonTextContent(element.childNodes)) {
    return [`${start}>`, ...nodeLines(element, depth + 1), indent + end]
  }
  const text = collectTextContent(element.childNodes)
  return [text ? `${start}>${escapeXmlText(text)}${end}` : `${start} />`]
}
