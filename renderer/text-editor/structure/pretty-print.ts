/*
 * Lays out JSON or XML for reading and returns either the new text or an error. JSON goes straight
 * to its printer. XML is parsed first, and the outcome picks between a printer for sound markup
 * and one that copes with broken markup. Only a text that does not parse and has no markup in its
 * body is refused.
 */
import type { StructuredLanguage } from '../../../shared/code/detection/json-like'
import { containsXmlMarkup } from '../../../shared/code/sniffing/markup'
import {
  prettyPrintJson,
  type TextTransformResult,
} from '../../../shared/code/structured/json-tools'
import {
  joinXmlParts,
  splitXmlDocumentPrefix,
  XML_FRAGMENT_ROOT,
} from '../../../shared/code/structured/xml-prolog'
import { trimXml } from '../../../shared/code/structured/xml-tokens'
import { formatXml, formatXmlTidily } from '../../../shared/code/structured/xml-tools'
import { translateCached } from '../../ui'

export function prettyPrintStructured(
  text: string,
  language: StructuredLanguage,
): TextTransformResult {
  return language === 'json' ? prettyPrintJson(text, translateCached) : prettyPrintXml(text)
}

// What stands before the root element stays as it is.
function prettyPrintXml(text: string): TextTransformResult {
  const trimmed = trimXml(text)
  if (trimmed === '') return { ok: true, text: '' }
  const { prefix, body } = splitXmlDocumentPrefix(trimmed)
  // The whole text is parsed, prefix included: an entity such as `&b;` is unknown without the
  // document type that declares it.
  const error = xmlErrorOf(trimmed)
  if (error !== null && !containsXmlMarkup(body)) {
    // The parser's error can be blank, so `||` rather than `??` leads to the general message.
    return { ok: false, error: error || translateCached('formatXml.invalid') }
  }
  const isSound =
    error === null || xmlErrorOf(`<${XML_FRAGMENT_ROOT}>${body}</${XML_FRAGMENT_ROOT}>`) === null
  return { ok: true, text: joinXmlParts(prefix, isSound ? formatXmlTidily(body) : formatXml(body)) }
}

/**
 * Null means that the text parsed. An empty string is still an error, so compare with null.
 */
function xmlErrorOf(text: string): string | null {
  const tree = new DOMParser().parseFromString(text, 'text/xml')
  const error = tree.getElementsByTagName('parsererror')[0]
  return error ? (error.textContent ?? '').replace(/\s+/g, ' ').trim() : null
}
