/*
 * Decides whether trimmed text from the clipboard is offered as a code block, as a separate page,
 * or, with null, not at all. The checks in classifyPaste run top to bottom and the first match
 * wins, so their order settles texts that fit several kinds. Size comes first, because text over
 * the block limit goes to a page whatever its kind.
 */
import { type ContentKind, detectContent } from '../../../shared/code/sniffing/detect-content'
import { looksLikeMermaid } from '../../../shared/code/sniffing/mermaid'
import type { MessageKey } from '../../../shared/messages'

// What pasted text could become besides text.

export type PageTextLanguage = 'json' | 'html' | 'xml' | 'yaml' | 'log' | 'markdown' | 'plain'

export interface PasteSuggestion {
  // A code block here, or a page of its own.
  becomes: 'block' | 'page'
  language: string
  label: MessageKey
}

const MAX_BLOCK_CHARS = 256 * 1024
const MAX_BLOCK_LINES = 300
const MIN_JSON_CHARS = 20

export function classifyPaste(raw: string): PasteSuggestion | null {
  const text = raw.trim()
  if (text === '') return null
  const kind = detectContent(text)
  // Counts lines of the untrimmed text, blank edges included: 300 lines still pass, 301 are long.
  const isLong = raw.split('\n').length > MAX_BLOCK_LINES
  const block = (language: string, label: MessageKey): PasteSuggestion => ({
    becomes: 'block',
    language,
    label,
  })
  const page = (language: PageTextLanguage, label: MessageKey): PasteSuggestion => ({
    becomes: 'page',
    language,
    label,
  })
  const ownPage = (language: PageTextLanguage) =>
    page(
      language,
      language === 'log' ? 'pasteSuggestion.createLogPage' : 'pasteSuggestion.createPlainPage',
    )

  if (text.length > MAX_BLOCK_CHARS) return ownPage(pageLanguageForDetected(kind))
  // Shorter JSON, such as {"a":1} with 7 characters, falls through to the checks below.
  if (kind === 'json' && text.length >= MIN_JSON_CHARS) {
    return block('json', 'pasteSuggestion.pasteJsonBlock')
  }
  if (kind === 'stacktrace') return block('plaintext', 'pasteSuggestion.pasteCodeBlock')
  if (looksLikeMermaid(text)) return block('mermaid', 'pasteSuggestion.pasteMermaidBlock')
  if (kind === 'html') return page('html', 'pasteSuggestion.openAsPreviewPage')
  // Stands before the YAML check because "- a" lines fit both; list items alone give one signal,
  // which is too few.
  if (looksLikeMarkdown(raw)) return page('markdown', 'pasteSuggestion.openAsPreviewPage')
  if (kind === 'xml' || kind === 'yaml' || kind === 'log') {
    if (isLong) return ownPage(kind)
    if (kind === 'log') return block('plaintext', 'pasteSuggestion.pasteCodeBlock')
    const isXml = kind === 'xml'
    return block(kind, isXml ? 'pasteSuggestion.pasteXmlBlock' : 'pasteSuggestion.pasteYamlBlock')
  }
  return isLong ? block('plaintext', 'pasteSuggestion.pasteCodeBlock') : null
}

export function pageLanguageForDetected(kind: ContentKind | null): PageTextLanguage {
  return kind === null || kind === 'stacktrace' ? 'plain' : kind
}

const MARKDOWN_SIGNALS = [
  /^#{1,6}[ \t]+\S/m,
  /(?:^|\n)(?:```|~~~)/,
  /^[ \t]*(?:[-*+]|\d+\.)[ \t]+\S/m,
  /\[[^\]]+\]\([^)\s]+\)/,
  /^>[ \t]+\S/m,
  /\*\*\S(?:[^\n]*?\S)?\*\*/,
]

function looksLikeMarkdown(text: string): boolean {
  const hasTable = /^\|.+\|[ \t]*$/m.test(text) && /^[ \t]*\|?[ \t]*:?-{3,}[-| :\t]*$/m.test(text)
  // Counts different signals, not matches: ten bullets count once, a bullet and a link make two.
  return hasTable || MARKDOWN_SIGNALS.filter(signal => signal.test(text)).length >= 2
}
