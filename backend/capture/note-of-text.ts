import { escapeText } from '../../shared/editor/html-text'
import { withKeptBlanks } from '../../shared/text/kept-blanks'

const TITLE_MAX_CHARS = 120

// The first line is the title, the others are the page. A title that had to be cut stands
// there whole.
export function noteOfText(text: string): { title: string; body: string } {
  const lines = text.trim().split(/\r\n?|\n/)
  const first = lines[0]?.trimEnd() ?? ''
  const title = cut(first)
  const rest = title === first ? lines.slice(1) : lines
  const start = rest.findIndex(line => line.trim() !== '')
  const shown = start < 0 ? [] : rest.slice(start)
  return {
    title,
    body: shown.map(line => `<p>${withKeptBlanks(escapeText(line)) || '<br>'}</p>`).join(''),
  }
}

function cut(line: string): string {
  if (line.length <= TITLE_MAX_CHARS) return line
  let title = ''
  // What looks like one letter can be many signs; a line can be megabytes long.
  for (const { segment } of new Intl.Segmenter().segment(line.slice(0, 2 * TITLE_MAX_CHARS))) {
    if (title.length + segment.length > TITLE_MAX_CHARS) break
    title += segment
  }
  return title.trimEnd()
}
