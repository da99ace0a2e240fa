import { ANCHOR_ATTR } from '../anchors'
import { styleOf } from '../css-value'

// What programs say by attributes is said in the style of each element, where pages read it.

const HEADING = ':is(h1, h2, h3, h4, h5, h6)'
const LINE = `:is(p, ${HEADING})`

export function settleLooks(root: Element, isForCells: boolean): void {
  for (const font of root.querySelectorAll('font[color]')) {
    addStyle(font, 'color', font.getAttribute('color'))
  }
  // Answers of the assistant show these as links. In the other theme that colour can hardly be read.
  for (const reference of root.querySelectorAll<HTMLElement>('[data-zelkora-ref]')) {
    reference.style.color = ''
  }
  for (const line of root.querySelectorAll(`${LINE}[align]`)) {
    addStyle(line, 'text-align', line.getAttribute('align'))
  }
  for (const line of root.querySelectorAll('h4, h5, h6, p[role="heading"][aria-level]')) {
    makeHeading(line)
  }
  // A table that takes the cells keeps its own columns.
  if (!isForCells) for (const cell of root.querySelectorAll('td, th')) alignLines(cell)
}

const SMALLEST_HEADING = 3

function makeHeading(line: Element): void {
  const told = line.nodeName === 'P' ? line.getAttribute('aria-level') : SMALLEST_HEADING
  const level = Math.min(SMALLEST_HEADING, Math.max(1, Number(told) || 1))
  const heading = line.ownerDocument.createElement(`h${level}`)
  for (const name of ['style', ANCHOR_ATTR]) {
    const value = line.getAttribute(name)
    if (value) heading.setAttribute(name, value)
  }
  heading.append(...line.childNodes)
  line.replaceWith(heading)
}

const ALIGN = /^(?:left|center|right|justify)$/i

function alignLines(cell: Element): void {
  const told = [styleOf(cell).get('text-align'), cell.getAttribute('align')]
  const align = told.find(each => each && ALIGN.test(each))
  if (!align || /left/i.test(align) || !cell.textContent?.trim()) return
  if (!cell.querySelector('p, h1, h2, h3, h4, h5, h6, div, ul, ol, table')) {
    const line = cell.ownerDocument.createElement('p')
    line.append(...cell.childNodes)
    cell.append(line)
  }
  for (const line of cell.children) {
    if (/^(?:P|H[1-6])$/.test(line.nodeName)) addStyle(line, 'text-align', align)
  }
}

// What an element's own style says counts more.
function addStyle(element: Element, name: string, value: string | null): void {
  if (value)
    element.setAttribute('style', `${name}: ${value}; ${element.getAttribute('style') ?? ''}`)
}
