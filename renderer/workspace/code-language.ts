import { detectCodeLanguage, extensionFromTitle } from '../../shared/code/detection/page-language'
import type { TextPageLanguage } from '../../shared/code/languages'
import { CONTENT_DETECT_SCAN_CHARS } from '../../shared/code/sniffing/scan-limit'
import { LARGE_CODE_BODY_CHARS } from '../../shared/limits'

// The language of a page, told by its title and its text.

export function isLargeCodeBody(body: string): boolean {
  return body.length > LARGE_CODE_BODY_CHARS
}

// Of a text page whose language nobody chose.
export function codeItemLanguage(title: string, body: string): TextPageLanguage {
  const start = body.slice(0, CONTENT_DETECT_SCAN_CHARS)
  const language = detectCodeLanguage(title, start) ?? 'plain'
  // A grammar would take too long over such a text; the colours of logs are cheap.
  return isLargeCodeBody(body) && language !== 'log' ? 'plain' : language
}

// Of a document: a hint only.
export function noteEditorLanguage(title: string): TextPageLanguage {
  return extensionFromTitle(title) ?? 'markdown'
}
