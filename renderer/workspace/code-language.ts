import { type CodePageLanguage, fenceLanguage } from '../../shared/code-languages'

// The language of a page, told by its title and its text.

export const LARGE_CODE_BODY_CHARS = 10 * 1024 * 1024

export function isLargeCodeBody(body: string): boolean {
  return body.length > LARGE_CODE_BODY_CHARS
}

// Of a text page whose language nobody chose.
export function codeItemLanguage(title: string, body: string): CodePageLanguage {
  const language = extensionFromTitle(title) ?? leadingFenceLanguage(body) ?? 'plain'
  // A grammar would take too long over such a text; the colours of logs are cheap.
  return isLargeCodeBody(body) && language !== 'log' ? 'plain' : language
}

// Of a document: a hint only.
export function noteEditorLanguage(title: string): CodePageLanguage {
  return extensionFromTitle(title) ?? 'markdown'
}

const OWN_EXTENSIONS: ReadonlyMap<string, CodePageLanguage> = new Map([
  ['log', 'log'],
  ['svg', 'html'],
  ['diff', 'diff'],
  ['patch', 'diff'],
  ['txt', 'plain'],
  ['text', 'plain'],
])

export function extensionFromTitle(title: string): CodePageLanguage | null {
  const name = title.trim().toLowerCase()
  if (name === 'dockerfile') return 'dockerfile'
  const extension = /\.([a-z0-9+]+)$/.exec(name)?.[1]
  if (!extension) return null
  return OWN_EXTENSIONS.get(extension) ?? pageFenceLanguage(extension)
}

export function pageFenceLanguage(tag: string): CodePageLanguage | null {
  const language = fenceLanguage(tag)
  return language === 'plaintext' ? 'plain' : language
}

function leadingFenceLanguage(body: string): CodePageLanguage | null {
  const tag = /^\s*```(\w+)/.exec(body.slice(0, 1000))?.[1]
  return tag ? pageFenceLanguage(tag) : null
}
