import { CONTENT_DETECT_SCAN_CHARS } from '../sniffing'

// Whether a text is Markdown beyond doubt, whatever the code in it is written in. Comments
// of scripts look like headings and lists too, so it takes two kinds of signs, and hardly
// a line outside the fences that reads as code.
export function isPlainlyMarkdown(text: string): boolean {
  if (OTHER_START.test(text)) return false
  const lines = linesOutsideFences(text.slice(0, CONTENT_DETECT_SCAN_CHARS))
  if (lines.some(line => OTHER_LINE.test(line))) return false
  const signs = new Set<string>()
  let written = 0
  let code = 0
  for (const [index, line] of lines.entries()) {
    if (line === '') continue
    const isComment = isSameHeading(line, lines[index - 1]) || isSameHeading(line, lines[index + 1])
    const found = isComment ? [] : SIGNS.filter(([, sign]) => sign.test(line))
    for (const [name] of found) signs.add(name)
    if (line !== FENCED) written += 1
    if (isComment || (found.length === 0 && CODE_LINE.test(withoutMarkup(line)))) code += 1
  }
  const isSure = ['heading', 'link', 'fence'].some(name => signs.has(name))
  return isSure && signs.size >= 2 && code <= written * 0.1 * signs.size
}

const FENCED = '```'
const SIGNS: readonly (readonly [name: string, sign: RegExp])[] = [
  ['fence', /^```$/],
  ['heading', /^#{1,6}\s/],
  // "- name: value" is YAML.
  ['list', /^(?:[-*+]|\d{1,3}[.)])\s+(?![a-z_$][\w$.-]*:\s)(?:\*\*|[^\s*+-])/i],
  ['quote', /^>\s?\S/],
  ['table', /^\|.*\|$/],
  ['bold', /\*\*[^\s*][^*]*\*\*/],
  ['link', /\[[^[\]]+\]\([^()\s]+\)/],
]

// Scripts, markup, data and settings begin so.
const OTHER_START = /^(?:#!|[<{;@]|--(?!-)|(?:- )?[a-z_$][\w$.-]*:(?:\s|$))/i
// Comments of programs, and changes to files.
const OTHER_LINE =
  /^(?:\/[/*]|\*\/|"{3}|'{3}|<\?|#(?:include|define|ifn?def|endif)\b|diff --git |@@ )/
const CODE_LINE = /[;{}\\]$|[{}=]|\w\(|^\$|^[a-z_$][\w$.-]*:(?:\s|$)/i

// Lines in a row that all begin with "#" are a comment.
function isSameHeading(line: string, neighbour = ''): boolean {
  const level = /^#+(?=\s)/.exec(line)?.[0]
  return level !== undefined && level === /^#+/.exec(neighbour)?.[0]
}

function withoutMarkup(line: string): string {
  return line.replace(/`[^`]*`|\]\([^()]*\)/g, '')
}

// One line remains of each fence. The fields above the text are left out.
function linesOutsideFences(text: string): string[] {
  const lines: string[] = []
  let fence = ''
  for (const raw of text.replace(FIELDS, '').split('\n')) {
    const line = raw.trim()
    const mark = /^(?:`{3,}|~{3,})/.exec(line)?.[0] ?? ''
    if (fence) {
      if (mark.startsWith(fence) && mark === line) fence = ''
      continue
    }
    fence = mark
    lines.push(mark ? FENCED : line)
  }
  return lines
}
const FIELDS = /^---[ \t]*\r?\n[\s\S]*?\n---[ \t]*\r?\n/
