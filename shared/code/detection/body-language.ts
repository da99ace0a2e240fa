import type { CodeLanguage } from '../languages'
import { looksLikeHtmlDocument, looksLikeMermaid, looksLikeYaml } from '../sniffing'
import { detectStructuredLanguageFromText, jsonFillsTail } from './json-like'
import { looksLikeMarkdownOverYaml } from './markdown'
import { isPlainlyMarkdown } from './plain-markdown'
import { looksLikeBatch, looksLikePowerShell } from './windows-scripts'

// The language of a text that nobody named, told by signs. The first one that fits wins:
// the order is the rule. The patterns run over megabytes while the user waits, so none
// may go over the same stretch again from each of its places.

export function detectNoteCodeLanguageFromBody(body: string): CodeLanguage | null {
  const text = body.trim()
  if (text === '') return null
  if (isPlainlyMarkdown(text)) return 'markdown'
  if (/^[ \t]*#[ \t]*include[ \t]*[<"]/m.test(text)) return 'cpp'
  if (looksLikeMermaid(text)) return 'mermaid'
  if (looksLikeHtmlDocument(text)) return 'html'
  const structured = detectStructuredLanguageFromText(text)
  if (structured === 'xml') return 'xml'
  if (structured === 'json' && /^[{[]/.test(text)) return 'json'
  const language = signs.find(([, has]) => has(text))?.[0]
  if (language) return language
  return structured === 'json' && jsonFillsTail(text) ? 'json' : null
}

type Sign = readonly [language: CodeLanguage, has: (text: string) => boolean]

const signs: readonly Sign[] = [
  ['php', matching(/<\?php\b/i)],
  [
    'dockerfile',
    matching(
      // Python: "from os import path".
      /^FROM\s+(?!\S+\s+import\b)\S/im,
      /^[ \t]*(?:RUN|CMD|COPY|ADD|ENTRYPOINT|WORKDIR|ENV|EXPOSE|ARG|LABEL|MAINTAINER)\b/im,
    ),
  ],
  ['go', matching(/^package\s+\w/m, /\bfunc\b/)],
  ['rust', matching(/\bfn\s+\w+\s*\(/, /\blet\s+mut\b|\bprintln!|->\s/)],
  ['cpp', matching(/\bstd::\w/)],
  ['java', matching(/\bSystem\.out\.print/)],
  [
    'java',
    matching(
      /\b(?:public|private|protected)\s+(?:static\s+)?(?:final\s+)?(?:class|void|int|String)\b/,
    ),
  ],
  ['ruby', matching(/^[ \t]*require[ \t]+['"]|^[ \t]*puts(?:[ \t]|\r?$)/m)],
  ['ruby', matching(/\battr_(?:accessor|reader|writer)\b|\bdo\s*\|[^|]*\|/)],
  ['sql', matching(/^(?:SELECT|INSERT|UPDATE|DELETE|CREATE|ALTER|DROP)\b/i)],
  ['bash', matching(/^#![ \t]*\/(?:usr\/)?bin\/(?:env[ \t]+)?(?:ba|z)?sh\b/)],
  ['batch', looksLikeBatch],
  ['powershell', looksLikePowerShell],
  ['bash', matching(/^[ \t]*(?:echo|cd|grep|curl|sudo|apt|apt-get|chmod|mkdir|rm)\b/m)],
  ['bash', matching(/^[ \t]*export[ \t]+\w+=/m)],
  // Quotes and braces in such a line: a module or a class of JavaScript.
  ['python', matching(/^(?:import (?!.*['"{])|from .+ import|def |class (?!.*\{))/m)],
  ['typescript', matching(/^(?:export[ \t]+)?(?:interface|type|enum) /m)],
  // Schemas in YAML name types too: "type: string".
  ['typescript', text => /:\s*(?:string|number|boolean|void)\b/.test(text) && !looksLikeYaml(text)],
  ['javascript', matching(/^(?:export[ \t]+)?(?:function|const|let|var) |=>\s*[({]/m)],
  ['javascript', matching(/^import (?:.*\bfrom )?['"{]/m)],
  ['css', hasCssRule],
  ['toml', text => hasSections(text) && hasTypedValue(text)],
  ['ini', hasSections],
  ['markdown', looksLikeMarkdownOverYaml],
  ['yaml', looksLikeYaml],
  ['markdown', matching(/^#{1,6}\s+\S/m)],
]

function matching(...patterns: readonly RegExp[]): (text: string) => boolean {
  return text => patterns.every(pattern => pattern.test(text))
}

function hasCssRule(text: string): boolean {
  if (/[<>]/.test(text)) return false
  const rules = text.matchAll(/^[.#@]?[\w-][^{};\n]*\{([^{}]*)\}/gm)
  for (const [, declarations = ''] of rules) if (/[\w-]\s*:./s.test(declarations)) return true
  return false
}

function hasSections(text: string): boolean {
  return /^[ \t]*\[[\w.-]+\][ \t]*\r?$/m.test(text) && /^[ \t]*[\w.-]+[ \t]*=/m.test(text)
}

// Values in TOML are typed; in INI they are bare words.
function hasTypedValue(text: string): boolean {
  return /=\s*(?:"[^"\n]*"|'[^'\n]*'|true|false|\d|\[)/.test(text)
}
