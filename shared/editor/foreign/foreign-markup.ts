import { newAnchorId } from '../../items/uri'
import { exponentSigns, smallLetters } from '../../text/small-letters'
import { styleOf } from '../css-value'
import { settleFormulas } from '../formula-text'
import { nameLinkedBlocks } from '../inner-links'
import { partBoxes } from './boxes'
import { settleForeignCode } from './code'
import { settleFields } from './fields'
import {
  besideInLine,
  isFirstIn,
  isNothing,
  partLinesAtPictures,
  settleLineBreaks,
  textsIn,
} from './lines'
import { settleLooks } from './looks'
import { settleSpreadsheetValues } from './spreadsheet-values'
import { settleStyleSheets } from './style-sheets'
import { settleTables } from './tables'
import { settleWebLists } from './web-lists'
import { settleWordLists } from './word-lists'

// What only pasting knows of a text.
export interface Pasted {
  // Too long to be searched for lists and code.
  isLong: boolean
  // A table takes it.
  isForCells: boolean
  // The same text without its markup.
  plainText: string
}

// Brings the markup of other programs into a form that pages read. What a page has no form for takes
// the nearest one that keeps the meaning. All of it happens in the tree that is read anyway: to write
// a long text out and parse it again would take as long as reading it.
export function settleForeignMarkup(root: Element, pasted?: Pasted): void {
  const { isForCells = false, isLong = false, plainText } = pasted ?? {}
  nameLinkedBlocks(root, newAnchorId)
  settleStyleSheets(root)
  settleSpreadsheetValues(root)
  removeUnseen(root)
  settleFields(root, plainText)
  for (const block of root.querySelectorAll(OTHER_BLOCKS)) {
    const part = root.ownerDocument.createElement('div')
    part.append(...block.childNodes)
    block.replaceWith(part)
  }
  if (!isLong) settleWordLists(root, isForCells)
  settleWebLists(root)
  if (!isLong) settleForeignCode(root, pasted !== undefined)
  for (const element of root.querySelectorAll<HTMLElement>('[style*="break-spaces"]')) {
    element.style.whiteSpace = 'pre-wrap'
  }
  // Behind code, whose blanks count.
  partBoxes(root)
  settleTables(root, isForCells)
  settleLooks(root, isForCells)
  settleRaisedLetters(root)
  partLinesAtPictures(root)
  settleLineBreaks(root)
  settleHeadingItems(root)
}

// The parser takes them for words of the line above.
const OTHER_BLOCKS = 'center, details, dt, legend, main, nav, summary'

function removeUnseen(root: Element): void {
  for (const element of root.querySelectorAll('style, script, meta, link, title')) element.remove()
  // What can still be found there is folded, not hidden.
  const hidden = '[hidden]:not([hidden="until-found"])'
  for (const element of root.querySelectorAll(`${hidden}, [style*="display"], tr[height="0"]`)) {
    const display = styleOf(element).get('display') ?? (element.matches(hidden) ? 'none' : '')
    const isHidden = element.nodeName === 'TR' || display === 'none'
    // Rows that a spreadsheet hides are its data; without a text they only hold its columns.
    const isData = /^T[DHR]$/.test(element.nodeName) && element.textContent?.trim()
    if (isHidden && !isData && !element.querySelector(ATTACHED)) element.remove()
  }
  settleFormulas(root)
  for (const element of root.querySelectorAll('[style*="absolute"]')) {
    if (isClippedAway(element) && !isAlone(element)) element.remove()
  }
  // Word's marks of the ends of paragraphs.
  for (const element of root.querySelectorAll('o\\:p, span.EOP')) {
    if (!element.textContent?.trim()) element.remove()
  }
}

// Texts for screen readers.
function isClippedAway(element: Element): boolean {
  const style = styleOf(element)
  const isText = element.textContent?.trim() && !element.querySelector('img, input')
  if (style.get('position') !== 'absolute' || !isText) return false
  const isDot = ['width', 'height'].every(side => style.get(side) === '1px')
  return (
    /^rect\((?:[01](?:px)?[, ]*){4}\)$/.test(style.get('clip') ?? '') ||
    /^inset\((?:50|100)%\)$/.test(style.get('clip-path') ?? '') ||
    (isDot && style.get('overflow') === 'hidden')
  )
}

// Beside a drawing they are all that tells what it shows.
function isAlone(element: Element): boolean {
  const sides = ['previousSibling', 'nextSibling'] as const
  return !sides.some(side => besideInLine(element, side)?.textContent?.trim())
}

// Pictures and files that came along, in their places.
const ATTACHED = '.note-img-figure, .note-file-chip'

function settleRaisedLetters(root: Element): void {
  for (const element of root.querySelectorAll<HTMLElement>('sup, sub, [style*="vertical-align"]')) {
    const [, place = element.nodeName.slice(0, 3)] =
      /vertical-align:\s*(su[bp])/i.exec(element.getAttribute('style') ?? '') ?? []
    if (!/^su[bp]$/i.test(place)) continue
    const isRaised = place.toLowerCase() === 'sup'
    const small = (text: string | null) => smallLetters(text ?? '', isRaised)
    const text = element.textContent ?? ''
    if (small(text) !== text) {
      for (const part of textsIn(element)) part.nodeValue = small(part.nodeValue)
    } else if (isRaised) {
      const base = besideInLine(element, 'previousSibling')?.textContent ?? ''
      const [start, end] = exponentSigns(text, base)
      if (start) element.prepend(start)
      if (end) element.append(end)
    }
    for (const sized of [element, ...element.querySelectorAll<HTMLElement>('[style]')]) {
      sized.style.fontSize = ''
    }
  }
}

const HEADING = ':is(h1, h2, h3, h4, h5, h6)'

// Some programs make a list of numbered headings, and web pages one of their cards. Other
// items begin with a line of text: a heading there is a bold one.
function settleHeadingItems(root: Element): void {
  if (!root.querySelector(`li ${HEADING}`)) return
  for (const list of [...root.querySelectorAll('ul, ol')].reverse()) {
    const lines = [...list.childNodes]
      .flatMap(item => (item.nodeName === 'LI' ? [...item.childNodes] : item))
      .filter(line => !isNothing(line))
    const isOfHeadings = lines.length > 0 && lines.every(line => /^H[1-6]$/.test(line.nodeName))
    if (isOfHeadings) list.replaceWith(...lines)
  }
  for (const heading of root.querySelectorAll(`li ${HEADING}`)) {
    const item = heading.closest('li')
    if (!item || !isFirstIn(item, heading)) continue
    const line = root.ownerDocument.createElement('p')
    const text = line.appendChild(root.ownerDocument.createElement('strong'))
    text.append(...heading.childNodes)
    heading.replaceWith(line)
  }
}
