import { styleOf } from '../css-value'
import { besideInLine, type Side } from './lines'

// Words that have no blank between them, but boxes of their own: "2" and "400 g tins" of a recipe would
// become "2400 g tins".
export function partBoxes(root: Element): void {
  for (const element of root.querySelectorAll('[style*="display"]')) partSideBySide(element)
  for (const element of root.querySelectorAll<HTMLElement>(ROOMY)) {
    if (!IN_LINE.test(element.nodeName)) continue
    const { style } = element
    const isAway = /left|right/.test(style.float) || style.position === 'absolute'
    const left = [style.marginLeft, style.marginInlineStart, style.paddingLeft]
    const right = [style.marginRight, style.marginInlineEnd, style.paddingRight]
    if (isAway || isBlankWide(left)) partWords(element, 'previousSibling')
    if (isAway || isBlankWide(right) || isColumn(element)) partWords(element, 'nextSibling')
  }
}

function partSideBySide(element: Element): void {
  const display = styleOf(element).get('display') ?? ''
  if (/flex|grid/.test(display)) for (const part of element.children) part.before(' ')
  // Words that have a line or cell of their own.
  if (!/^(?:block|flex|grid|table)/.test(display) || !/^(?:SPAN|A)$/.test(element.nodeName)) return
  element.before(' ')
  element.after(' ')
}

const IN_LINE = /^(?:A|B|EM|I|LABEL|SPAN|STRONG)$/
const ROOMY = ['margin', 'padding', 'float', 'absolute', 'inline-block']
  .map(word => `[style*="${word}"]`)
  .join()
const BLANK_PX = 4
const LETTER_PX = 10

function isBlankWide(sizes: readonly string[]): boolean {
  return sizes.some(size => pixelsOf(size) >= BLANK_PX)
}

function pixelsOf(size = ''): number {
  return (Number.parseFloat(size) || 0) * (size.endsWith('em') ? 16 : 1)
}

// Wider than what it holds.
function isColumn({ style, textContent }: HTMLElement): boolean {
  const width = Math.max(pixelsOf(style.width), pixelsOf(style.minWidth))
  return style.display === 'inline-block' && width > (textContent.length + 2) * LETTER_PX
}

export function partWords(node: ChildNode, side: Side): void {
  const own = node.textContent ?? ''
  // The first letter of a text can be drawn large beside its lines.
  if (/^\p{P}?\p{L}$/u.test(own)) return
  const other = besideInLine(node, side)?.textContent ?? ''
  const [before, after] = side === 'nextSibling' ? [own, other] : [other, own]
  if (!/[\p{L}\p{N}]$/u.test(before) || !/^[\p{L}\p{N}]/u.test(after)) return
  if (side === 'nextSibling') node.after(' ')
  else node.before(' ')
}
