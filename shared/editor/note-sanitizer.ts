import { MAX_CELL_SPAN } from '../limits'
import { cssColor, cssSize } from './css-value'
import { isAllowedHref, isAllowedSrc } from './safe-address'

// Makes a stored body fit to be put into the page as markup, read-only. Only what is
// listed here passes; an element that is not listed is shown as the text of its markup.
//
// None of the elements that pass holds its text unescaped (as `style`, `noscript` or
// `template` do) or comes from SVG or MathML. So the written result cannot turn into
// other elements when the page reads it again.

const ALLOWED_TAGS = new Set(
  (
    'a b blockquote br code del div em figcaption figure h1 h2 h3 hr i img input li mark ol p ' +
    'pre s span strike strong table tbody td th thead tr u ul'
  ).split(' '),
)
// Nothing of these is worth showing.
const DROPPED_TAGS = new Set(['button', 'option', 'select', 'svg'])
const ALLOWED_ATTRIBUTES = new Set('class contenteditable href src alt type checked'.split(' '))

export function sanitizeNoteHtml(html: string, parser: DOMParser): string {
  if (['', '<br>', '<br/>'].includes(html.trim())) return ''
  const parsed = parser.parseFromString(`<div id="note-root">${html}</div>`, 'text/html')
  // Found by its place: a body with a frameset takes our element away and can bring
  // another one of that id, whose text is written unescaped.
  const root = parsed.body?.firstElementChild
  if (root?.localName !== 'div' || root.id !== 'note-root') return ''
  for (const element of parsed.querySelectorAll('script, style')) element.remove()
  for (const element of [...root.children]) sanitizeElement(element)
  stripHollowNoteCodeChrome(root)
  return root.innerHTML.trim()
}

// Whether the above would leave a body as it is, as nearly all that the editor has stored.
// It takes no parser, which needs seconds for a long body where there is no browser. Only
// tags written as the editor writes them count, so that every parser reads the same.
export function isCleanNoteHtml(html: string): boolean {
  if (LIVE_CODE_CHROME.test(html)) return false
  const tag = new RegExp(WRITTEN_TAG, 'y')
  for (let at = html.indexOf('<'); at >= 0; at = html.indexOf('<', tag.lastIndex)) {
    tag.lastIndex = at
    const [, name = '', attributes = ''] = tag.exec(html) ?? []
    if (!ALLOWED_TAGS.has(name)) return false
    if (name === 'input' && !ALLOWED_INPUT.test(attributes)) return false
    for (const [, attribute = '', value = ''] of attributes.matchAll(WRITTEN_ATTRIBUTE)) {
      if (OTHER_ENTITY.test(value) || keptValue(name, attribute, value) !== value) return false
    }
  }
  return true
}

const LIVE_CODE_CHROME = /note-code-(?:toolbar|scroll|mount)|cm-editor/
const WRITTEN_TAG = /<\/?([a-z][a-z0-9]*)((?: [a-z-]+="[^"]*")*)>/
const WRITTEN_ATTRIBUTE = / ([a-z-]+)="([^"]*)"/g
const ALLOWED_INPUT = /^ type="(?:checkbox"|search" class="note-table-filter-input")/
// An address could hide behind it.
const OTHER_ENTITY = /&(?!(?:amp|lt|gt|quot|nbsp);)/

function sanitizeElement(element: Element): void {
  // Not by recursion: outside of browsers nothing limits the depth of a document.
  const waiting = [element]
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    if (!cleanElement(next)) continue
    // One by one: as arguments of a call they could be too many.
    for (const child of next.children) waiting.push(child)
  }
}

// Answers whether the element stays.
function cleanElement(element: Element): boolean {
  const tag = element.tagName.toLowerCase()
  if (!ALLOWED_TAGS.has(tag) && element.parentNode) {
    if (DROPPED_TAGS.has(tag)) element.remove()
    else element.replaceWith(unknownElementToMarkup(element))
    return false
  }
  for (const { name, value } of [...element.attributes]) {
    const kept = keptValue(tag, name.toLowerCase(), value)
    if (kept === null) element.removeAttribute(name)
    else if (kept !== value) element.setAttribute(name, kept)
  }
  if (tag === 'input' && !isAllowedInput(element)) {
    element.remove()
    return false
  }
  return true
}

function keptValue(tag: string, name: string, value: string): string | null {
  const keepIf = (isKept: boolean) => (isKept ? value : null)
  if (name.startsWith('on')) return null
  if (name === 'style') return sanitizeStyleAttr(tag, value)
  if (name === 'src') return keepIf(isAllowedSrc(value))
  if (name === 'href') return keepIf(isAllowedHref(value))
  if (name.startsWith('data-') || ALLOWED_ATTRIBUTES.has(name)) return value
  if (name === 'rowspan' || name === 'colspan') {
    const span = Number.parseInt(value, 10)
    return keepIf((tag === 'td' || tag === 'th') && span >= 1 && span <= MAX_CELL_SPAN)
  }
  if (name === 'width' || name === 'height')
    return keepIf(tag === 'img' && /^\s*\d+\s*$/.test(value))
  return null
}

function isAllowedInput(input: Element): boolean {
  const type = input.getAttribute('type')?.toLowerCase()
  return (
    type === 'checkbox' ||
    (type === 'search' && input.classList.contains('note-table-filter-input'))
  )
}

// What a style may say, by element; null when nothing of it stays.
function sanitizeStyleAttr(tag: string, value: string): string | null {
  const declarations = value.split(';').map(text => {
    const colon = text.indexOf(':')
    return { name: text.slice(0, colon).trim().toLowerCase(), value: text.slice(colon + 1).trim() }
  })
  const kept = declarations.flatMap(({ name, value }) => keptDeclaration(tag, name, value) ?? [])
  if (kept.length === 0) return null
  if (tag === 'span' || tag === 'mark') return kept.join('; ')
  return kept[0] === 'text-align: left' ? null : (kept[0] ?? null)
}

function keptDeclaration(tag: string, name: string, value: string): string | null {
  const isKept = () => {
    switch (`${tag} ${name}`) {
      case 'td background-color':
      case 'th background-color':
      case 'mark background-color':
      case 'span color':
      case 'span text-decoration-color':
        return cssColor(value) !== null
      case 'p text-align':
      case 'h1 text-align':
      case 'h2 text-align':
      case 'h3 text-align':
        return /^(?:left|center|right|justify)$/i.test(value)
      case 'span font-size':
        return isFontSize(value)
      case 'span white-space':
        return value.toLowerCase() === 'pre-wrap'
      case 'span text-decoration':
        return value.toLowerCase() === 'underline'
      default:
        return false
    }
  }
  if (!isKept()) return null
  return `${name}: ${name.endsWith('color') ? value : value.toLowerCase()}`
}

// Office programs write it in points.
function isFontSize(value: string): boolean {
  const size = /^([\d.]+)px$/i.exec(value)
  return size ? Number(size[1]) >= 8 && Number(size[1]) <= 96 : cssSize(value) !== null
}

function unknownElementToMarkup(element: Element): string {
  const { tagName } = element
  const attributes = [...element.attributes]
    .map(({ name, value }) => ` ${name}="${escapeMarkupAttr(value)}"`)
    .join('')
  const inner = [...element.childNodes].map(visibleText).join('')
  if (inner === '' && element.children.length === 0) return `<${tagName}${attributes} />`
  return `<${tagName}${attributes}>${inner}</${tagName}>`
}

const ELEMENT_NODE = 1
const TEXT_NODE = 3

function visibleText(node: Node): string {
  if (node.nodeType === TEXT_NODE) return node.nodeValue ?? ''
  if (node.nodeType !== ELEMENT_NODE) return ''
  // A node of this type is an element.
  const element = node as Element
  return ALLOWED_TAGS.has(element.tagName.toLowerCase())
    ? (element.textContent ?? '')
    : unknownElementToMarkup(element)
}

function escapeMarkupAttr(value: string): string {
  return value.replaceAll('&', '&amp;').replaceAll('"', '&quot;')
}

// Without its buttons a live code block leaves an empty frame behind. The source stands
// in the block's attributes and store.
function stripHollowNoteCodeChrome(root: Element): void {
  for (const block of root.querySelectorAll('.note-code-block')) {
    if (block.querySelector('.note-code-lang-trigger')) continue
    block.querySelector('.note-code-toolbar')?.remove()
    block.querySelector('.note-code-scroll')?.remove()
    block.querySelector('.note-code-mount')?.remove()
    block.querySelector('.cm-editor')?.closest('.note-code-scroll')?.remove()
  }
}
