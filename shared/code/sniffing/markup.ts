// Tags that the bodies of documents are made of.
const NOTE_TAG = /<(?:p|div|h[1-6]|table|ul|ol|li|strong|em|br|figure|pre|span|blockquote|hr)\b/i
const NOTE_WIDGET = /\bnote-(?:code-block|table|checklist|callout|img)/

// Whether a page's body is the stored HTML of a document.
export function isHtmlNoteBody(body: string): boolean {
  return NOTE_TAG.test(body) || NOTE_WIDGET.test(body)
}

export function looksLikeHtmlDocument(text: string): boolean {
  const trimmed = text.trim()
  if (!trimmed.startsWith('<')) return false
  if (/^<(?:!doctype html|html[\s>])/i.test(trimmed)) return true
  return NOTE_TAG.test(trimmed) && /<\/[a-z][\w-]*\s*>/i.test(trimmed)
}

// Names in XML may be written in any script: "<Документ>".
export function containsXmlMarkup(text: string): boolean {
  return /<\/?\p{L}[\p{L}\p{N}_:-]*[\s/>]/u.test(text)
}

export function looksLikeXmlDocument(text: string): boolean {
  const trimmed = text.trim()
  if (!trimmed.startsWith('<') || !containsXmlMarkup(trimmed)) return false
  return trimmed.includes('/>') || /<\/[\p{L}\p{N}_:-]+\s*>/u.test(trimmed)
}
