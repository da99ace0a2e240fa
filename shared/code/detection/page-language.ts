/*
 * Picks the language of a page from its title first and its body second. Cheap or certain evidence
 * comes early: extension, HTML body, plain Markdown, opening fence, log. Only what remains goes to
 * the general detector, and null means that nothing fitted.
 */
import { fenceLanguage, type TextPageLanguage } from '../languages'
import { detectContent, isHtmlNoteBody, looksLikeMermaid } from '../sniffing'
import { detectNoteCodeLanguageFromBody } from './body-language'
import { isPlainlyMarkdown } from './plain-markdown'

// Of a page whose language nobody chose. A title with an extension decides, as the name
// of a file would.
export function detectCodeLanguage(title: string, body: string): TextPageLanguage | null {
  const named = extensionFromTitle(title)
  // Must precede the general detector, which would answer "html" for such a body.
  if (isHtmlNoteBody(body)) return named ?? 'markdown'
  if (named) return named
  const text = body.trim()
  if (text === '') return null
  if (isPlainlyMarkdown(text)) return 'markdown'
  // Only a fence at the very start counts, and an unknown tag falls through to the checks below.
  const tag = /^```(\w+)/.exec(text)?.[1]
  const fenced = tag ? pageFenceLanguage(tag) : null
  if (fenced) return fenced
  // Lines of a diagram can read as log entries, hence the second test.
  if (detectContent(text) === 'log' && !looksLikeMermaid(text)) return 'log'
  return detectNoteCodeLanguageFromBody(text)
}

const OWN_EXTENSIONS: ReadonlyMap<string, TextPageLanguage> = new Map([
  ['log', 'log'],
  ['svg', 'html'],
  ['diff', 'diff'],
  ['patch', 'diff'],
  ['txt', 'plain'],
  ['text', 'plain'],
])

export function extensionFromTitle(title: string): TextPageLanguage | null {
  const name = title.trim().toLowerCase()
  if (name === 'dockerfile') return 'dockerfile'
  // Takes what follows the last dot: "v2.dev" gives "dev", which names no language, so the result
  // is null.
  const extension = /\.([a-z0-9+]+)$/.exec(name)?.[1]
  if (!extension) return null
  return OWN_EXTENSIONS.get(extension) ?? pageFenceLanguage(extension)
}

// A page calls "plain" what a code block calls "plaintext".
function pageFenceLanguage(tag: string): TextPageLanguage | null {
  const language = fenceLanguage(tag)
  return language === 'plaintext' ? 'plain' : language
}
