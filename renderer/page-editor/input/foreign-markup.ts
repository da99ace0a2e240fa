import {
  type Fragment,
  type ParseOptions,
  DOMParser as SchemaReader,
  type Slice,
} from 'prosemirror-model'
import { partSideBySide, styleOf } from '../../../shared/editor/css-value'
import { settleFormulas } from '../../../shared/editor/formula-text'
import { nameLinkedBlocks } from '../../../shared/editor/inner-links'
import { mendMarkup } from '../../../shared/editor/mend-markup'
import { zelkoraSchema } from '../../../shared/editor/schema/schema'
import { readBlockAlign } from '../../../shared/editor/schema/text-nodes'
import { newAnchorId } from '../../../shared/items/uri'
import { settleForeignCode } from './foreign-code'
import { isFirstIn, isNothing, partLinesAtPictures, settleLineBreaks } from './foreign-lines'
import { settleWebLists } from './foreign-lists'
import { settleLooks } from './foreign-looks'
import { settleStyleSheets } from './foreign-styles'
import { settleTables } from './foreign-tables'
import { settleWordLists } from './word-lists'

// Reads what is copied in other programs. What a page has no form for takes the nearest one
// that keeps the meaning. All of it happens in the tree that is read anyway: to write a long
// text out and parse it again would take as long as reading it.
export class ForeignReader extends SchemaReader {
  isLong = false
  isForCells = false

  constructor() {
    const smallestHeading = {
      tag: 'h4, h5, h6',
      node: 'heading',
      getAttrs: (element: HTMLElement) => ({ level: 3, align: readBlockAlign(element) }),
    }
    super(zelkoraSchema, [...SchemaReader.fromSchema(zelkoraSchema).rules, smallestHeading])
  }

  override parseSlice(dom: Node, options: ParseOptions = {}): Slice {
    // Where white space counts, it is plain text or comes from a page of ours.
    if (!options.preserveWhitespace) this.settle(dom as Element)
    return super.parseSlice(dom, options)
  }

  // A whole document, as it was made into HTML.
  readPage(html: string): Fragment {
    const root = document.implementation.createHTMLDocument('').createElement('div')
    root.innerHTML = html
    this.settle(root)
    return this.parse(root).content
  }

  private settle(root: Element): void {
    nameLinkedBlocks(root, newAnchorId)
    settleStyleSheets(root)
    removeUnseen(root)
    if (!this.isLong) settleWordLists(root, this.isForCells)
    settleWebLists(root)
    if (!this.isLong) settleForeignCode(root)
    settleTables(root, this.isForCells)
    settleLooks(root, this.isForCells)
    settleRaisedLetters(root)
    partLinesAtPictures(root)
    settleLineBreaks(root)
    settleHeadingItems(root)
    mendMarkup(root)
  }
}

function removeUnseen(root: Element): void {
  for (const element of root.querySelectorAll('style, script, meta, link, title')) element.remove()
  for (const element of root.querySelectorAll('[style*="display"], tr[height="0"]')) {
    partSideBySide(element)
    const isHidden = element.nodeName === 'TR' || styleOf(element).get('display') === 'none'
    // Rows that a spreadsheet hides are its data; without a text they only hold its columns.
    const isData = /^T[DHR]$/.test(element.nodeName) && element.textContent?.trim()
    if (isHidden && !isData) element.remove()
  }
  settleFormulas(root)
  // Word's marks of the ends of paragraphs.
  for (const element of root.querySelectorAll('o\\:p, span.EOP')) {
    if (!element.textContent?.trim()) element.remove()
  }
}

const SIGNS = '0123456789+-−=()'
const RAISED = lettersOf(`${SIGNS}ni ,./`, '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻⁼⁽⁾ⁿⁱ')
const LOWERED = lettersOf(`${SIGNS}aehklmnopstx ,./`, '₀₁₂₃₄₅₆₇₈₉₊₋₋₌₍₎ₐₑₕₖₗₘₙₒₚₛₜₓ')

function lettersOf(plain: string, small: string): ReadonlyMap<string, string> {
  const letters = [...small]
  // What stands between numbers looks the same there.
  return new Map([...plain].map((letter, at) => [letter, letters[at] ?? letter]))
}

// "м²" has a letter of its own for its two. Words stay as they are.
function settleRaisedLetters(root: Element): void {
  for (const element of root.querySelectorAll<HTMLElement>('sup, sub, [style*="vertical-align"]')) {
    const [, place = element.nodeName.slice(0, 3)] =
      /vertical-align:\s*(su[bp])/i.exec(element.getAttribute('style') ?? '') ?? []
    if (!/^su[bp]$/i.test(place)) continue
    const letters = place.toLowerCase() === 'sup' ? RAISED : LOWERED
    const whole = element.textContent ?? ''
    const isSmall = !/[a-z]{2}/i.test(whole) && [...whole].every(letter => letters.has(letter))
    const texts = element.ownerDocument.createTreeWalker(element, NodeFilter.SHOW_TEXT)
    while (isSmall && texts.nextNode()) {
      const text = texts.currentNode
      text.nodeValue = (text.nodeValue ?? '').replace(/./g, letter => letters.get(letter) ?? letter)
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
