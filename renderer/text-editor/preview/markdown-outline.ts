import { OUTLINE_ENTRY_CAP } from '../../../shared/limits'

export interface MarkdownOutlineEntry {
  level: number
  text: string
  // Where the heading's line begins.
  offset: number
}

const MARKDOWN_OUTLINE_MAX_LINES = 20_000

const FENCE = /^ {0,3}(`{3,}|~{3,})(.*)$/s
const HEADING = /^ {0,3}(#{1,6})(?:[ \t]+(.*))?$/s

// The headings written with "#". Those inside of code blocks are none.
export function buildMarkdownOutline(source: string): MarkdownOutlineEntry[] {
  const entries: MarkdownOutlineEntry[] = []
  let fence = ''
  let offset = 0
  for (let count = 0; count < MARKDOWN_OUTLINE_MAX_LINES; count++) {
    const lineEnd = source.indexOf('\n', offset)
    const line = source.slice(offset, lineEnd < 0 ? undefined : lineEnd).replace(/\r$/, '')
    const [, run, rest = ''] = FENCE.exec(line) ?? []
    if (fence) {
      // Closed by as many of the same signs, with nothing after them.
      if (run?.startsWith(fence) && rest.trim() === '') fence = ''
    } else if (run) {
      fence = run
    } else {
      const [, signs, title = ''] = HEADING.exec(line) ?? []
      // "## Title ##"
      const text = title
        .trimEnd()
        .replace(/(?:^|[ \t])#+$/, '')
        .trim()
      if (signs && text) entries.push({ level: signs.length, text, offset })
    }
    if (lineEnd < 0 || entries.length === OUTLINE_ENTRY_CAP) break
    offset = lineEnd + 1
  }
  return entries
}
