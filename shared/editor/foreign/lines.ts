// Lines of text as browsers lay them out, and what parts them: line breaks, and pictures,
// which are blocks of a page.

const BLOCK =
  /^(?:ADDRESS|ARTICLE|ASIDE|BLOCKQUOTE|BODY|CAPTION|D[DLT]|DETAILS|DIV|FIELDSET|FIGCAPTION|FIGURE|FOOTER|FORM|H[1-6]|HEADER|HR|LI|MAIN|NAV|OL|P|PRE|SECTION|SUMMARY|TABLE|TBODY|T[DHR]|TFOOT|THEAD|UL)$/
const TEXT_LINE = 'p, h1, h2, h3, h4, h5, h6'
const PICTURE = 'img[data-pending-token], img[data-attachment-id]'

// In a line they part it in two. One that holds nothing else is not left behind empty.
export function partLinesAtPictures(root: Element): void {
  for (const image of root.querySelectorAll('img')) {
    const around = image.closest(`${TEXT_LINE}, li, td, th, figure.note-img-figure`)
    if (around?.nodeName === 'FIGURE') continue
    const line = around?.matches(TEXT_LINE) ? around : null
    if (image.matches(PICTURE)) placePicture(image, line)
    else image.remove()
    if (line && isEmpty(line)) line.remove()
  }
}

function placePicture(image: Element, line: Element | null): void {
  const next = besideInLine(image, 'nextSibling')
  if (next?.nodeName === 'BR') next.parentNode?.removeChild(next)
  else if (next?.nodeType === 3)
    next.nodeValue = (next.nodeValue ?? '').replace(/^[ \t\r\n\f]+/, '')
  if (line) {
    const range = line.ownerDocument.createRange()
    range.setStartBefore(line)
    range.setEndBefore(image)
    const start = range.extractContents().firstElementChild
    line.before(image)
    if (start && !isEmpty(start)) image.before(start)
  }
  // An item of a list begins with text: above it, a picture would leave an empty line.
  const item = image.closest('li')
  if (item && isFirstIn(item, image)) putBehindText(image)
}

function isEmpty(line: Element): boolean {
  return !line.textContent?.trim() && !line.querySelector(PICTURE)
}

export function isFirstIn(item: Element, node: Node): boolean {
  for (let at: Node | null = node; at && at !== item; at = at.parentNode) {
    if (siblingOf(at, 'previousSibling')) return false
  }
  return true
}

function putBehindText(image: Element): void {
  const next = siblingOf(image, 'nextSibling')
  if (next?.nodeName === 'P') {
    next.parentNode?.insertBefore(image, next.nextSibling)
    return
  }
  let last: Node = image
  for (let at = besideInLine(last, 'nextSibling'); at; at = besideInLine(at, 'nextSibling'))
    last = at
  if (last !== image) last.parentNode?.insertBefore(image, last.nextSibling)
}

// A break between two blocks is an empty line. One at the end of a line only ends it, as the
// end of a paragraph does.
export function settleLineBreaks(root: Element): void {
  for (const lineBreak of root.querySelectorAll('br')) {
    const isFirst = !besideInLine(lineBreak, 'previousSibling')
    const isLast = !besideInLine(lineBreak, 'nextSibling')
    const line = isFirst ? lineBreak.closest(`${TEXT_LINE}, li, td, th`) : null
    if (lineBreak.className === 'Apple-interchange-newline') lineBreak.remove()
    else if (!isFirst) {
      if (isLast) lineBreak.remove()
    } else if (line?.matches(TEXT_LINE)) {
      if (isLast && isEmpty(line)) line.replaceChildren()
    } else if (lineBreak.hasAttribute('clear')) lineBreak.remove()
    else lineBreak.replaceWith(root.ownerDocument.createElement('p'))
  }
}

export type Side = 'previousSibling' | 'nextSibling'

// Null where the line begins or ends.
export function besideInLine(node: Node, side: Side): Node | null {
  for (let at: Node | null = node; at && !BLOCK.test(at.nodeName); at = at.parentNode) {
    const sibling = siblingOf(at, side)
    if (sibling) return nearestIn(sibling, side)
  }
  return null
}

function nearestIn(node: Node, side: Side): Node | null {
  if (isBlock(node)) return null
  const child = side === 'nextSibling' ? node.firstChild : node.lastChild
  const nearest = child && isNothing(child) ? siblingOf(child, side) : child
  return nearest ? nearestIn(nearest, side) : node
}

function isBlock(node: Node): boolean {
  return (
    BLOCK.test(node.nodeName) || (node.nodeName === 'IMG' && (node as Element).matches(PICTURE))
  )
}

function siblingOf(node: Node, side: Side): Node | null {
  let sibling = node[side]
  while (sibling && isNothing(sibling)) sibling = sibling[side]
  return sibling
}

// Outside of browsers there is no `NodeFilter`.
export const SHOW_TEXT = 4

export function* textsIn(element: Element): Generator<Node> {
  const texts = element.ownerDocument.createTreeWalker(element, SHOW_TEXT)
  while (texts.nextNode()) yield texts.currentNode
}

// White space and elements without content.
export function isNothing(node: Node): boolean {
  if (node.nodeType === 3) return !/[^ \t\r\n\f]/.test(node.nodeValue ?? '')
  return !node.firstChild && !/^(?:BR|IMG|INPUT)$/.test(node.nodeName) && !isBlock(node)
}
