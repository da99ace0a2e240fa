import { decodeHtmlEntities } from '../items/links'
import type { ItemVersion } from '../records'
import { endOfTag, INLINE_TAGS, nameOfTag } from '../text/html-tags'

// The text that a reader compares: of a document a line for each paragraph, of all else the body
// as it stands.
export function bodyToPlainText(version: Pick<ItemVersion, 'item_type' | 'body' | 'snapshot'>) {
  const body = version.body ?? ''
  const isDocument = version.item_type !== 'diagram' && version.snapshot?.body_format !== 'text'
  return isDocument ? htmlToPlainText(body) : body
}

function htmlToPlainText(html: string): string {
  const parts: string[] = []
  let at = 0
  while (at < html.length) {
    const open = html.indexOf('<', at)
    if (open < 0) break
    parts.push(html.slice(at, open))
    const name = nameOfTag(html, open)
    const end = name && HIDDEN.has(name) ? endOfElement(html, open, name) : endOfTag(html, open)
    if (end < 0) {
      at = open
      break
    }
    parts.push(textOfTag(name, html.slice(open, end)))
    at = end
  }
  parts.push(html.slice(at))
  return parts
    .join('')
    .split('\n')
    .map(line => decodeHtmlEntities(line).replace(/\s+/g, ' ').trim())
    .filter(line => line !== '')
    .join('\n')
}

const HIDDEN: ReadonlySet<string> = new Set(['script', 'style'])
// The cells of a row stand in one line.
const CELLS: ReadonlySet<string> = new Set(['td', 'th'])

function textOfTag(name: string | undefined, tag: string): string {
  if (name === 'input') {
    if (!/\stype=["']?checkbox/i.test(tag)) return ' '
    return /\schecked[\s=/>]/i.test(tag) ? '[x] ' : '[ ] '
  }
  if (!name || HIDDEN.has(name) || CELLS.has(name)) return ' '
  return INLINE_TAGS.has(name) ? '' : '\n'
}

// Behind the closing tag of what begins at `open`.
function endOfElement(html: string, open: number, name: string): number {
  const close = new RegExp(`</${name}`, 'gi')
  close.lastIndex = open
  const found = close.exec(html)
  return found ? endOfTag(html, found.index) : -1
}
