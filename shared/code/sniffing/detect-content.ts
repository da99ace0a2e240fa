/*
 * Names the kind of a text by asking one sniffer after another; the first that agrees decides, so
 * their order matters wherever two could agree.
 */
import { isValidJson } from './json'
import { looksLikeLog, looksLikeStacktrace } from './log'
import { looksLikeHtmlDocument, looksLikeXmlDocument } from './markup'
import { CONTENT_DETECT_SCAN_CHARS } from './scan-limit'
import { looksLikeYaml } from './yaml'

export type ContentKind = 'json' | 'html' | 'xml' | 'yaml' | 'log' | 'stacktrace'

export function detectContent(text: string): ContentKind | null {
  const trimmed = text.trim()
  if (trimmed === '') return null
  // JSON is tried on the whole text, since one cut short would not parse; the others see only the
  // head.
  if (/^[{[]/.test(trimmed) && isValidJson(trimmed)) return 'json'
  const head = trimmed.slice(0, CONTENT_DETECT_SCAN_CHARS)
  if (looksLikeHtmlDocument(head)) return 'html'
  if (looksLikeXmlDocument(head)) return 'xml'
  if (looksLikeYaml(head)) return 'yaml'
  if (looksLikeLog(head)) return 'log'
  if (looksLikeStacktrace(head)) return 'stacktrace'
  return null
}
