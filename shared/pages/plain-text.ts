import { decodeHtmlEntities } from '../items/links'
import type { ItemVersion } from '../records'
import { endOfTag, INLINE_TAGS, nameOfTag } from '../text/html-tags'

type Version = Pick<ItemVersion, 'item_type' | 'body' | 'snapshot'>

// What stands before an entry of a list, between the cells of a row and for a picture or drawing.
interface Marks {
  entry: string
  cell: string
  picture: string
}

// Of a document a line for each paragraph, entry or row, of all else the body as it stands.
export function bodyToPlainText(
  version: Version,
  marks: Marks = { entry: '', cell: ' ', picture: '' },
) {
  const body = version.body ?? ''
  const isDocument = version.item_type !== 'diagram' && version.snapshot?.body_format !== 'text'
  return isDocument ? htmlToPlainText(body, marks) : body
}

// For a reader who compares it: lists, tables and pictures show as such.
export function bodyToComparedText(version: Version): string {
  return bodyToPlainText(version, { entry: '• ', cell: ' │ ', picture: '▣ ' })
}

function htmlToPlainText(html: string, marks: Marks): string {
  const lines: string[] = []
  let line = ''
  // Stands before the first words of an entry.
  let mark = ''
  let depth = 0
  let isInCell = false
  const endLine = () => {
    const words = decodeHtmlEntities(line).replace(/\s+/g, ' ').trim()
    line = ''
    if (!words) return
    lines.push(CHECKBOX.test(words) ? words : mark + words)
    mark = ''
  }
  const add = (text: string) => {
    const [first = '', ...others] = isInCell ? [text.replaceAll('\n', ' ')] : text.split('\n')
    line += first
    for (const other of others) {
      endLine()
      line = other
    }
  }
  let at = 0
  while (at < html.length) {
    const open = html.indexOf('<', at)
    if (open < 0) break
    add(html.slice(at, open))
    const name = nameOfTag(html, open)
    const end = name && HIDDEN.has(name) ? endOfElement(html, open, name) : endOfTag(html, open)
    if (end < 0) {
      at = open
      break
    }
    const isClosing = html[open + 1] === '/'
    if (name === 'tr') isInCell = false
    const tag = html.slice(open, end)
    if (marks.picture && PICTURE.test(tag)) add(`\n${marks.picture}${ALT.exec(tag)?.[1] ?? ''}\n`)
    else add(textOfTag(name, tag))
    if (name === 'ul' || name === 'ol') depth += isClosing ? -1 : 1
    if (name === 'li') mark = isClosing || !marks.entry ? '' : marks.entry.padStart(2 * depth)
    if (!isClosing && name && CELLS.has(name)) {
      if (isInCell) line += marks.cell
      isInCell = true
    }
    at = end
  }
  add(html.slice(at))
  endLine()
  return lines.join('\n')
}

const HIDDEN: ReadonlySet<string> = new Set(['script', 'style'])
const CELLS: ReadonlySet<string> = new Set(['td', 'th'])
const PICTURE = /\sdata-(?:attachment|diagram|page)-id=/
const ALT = /\salt="([^"]*)"/
// An entry that has one needs no other mark.
const CHECKBOX = /^\[[x ]\] /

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
