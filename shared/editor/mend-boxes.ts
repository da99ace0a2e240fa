import { CHECKLIST_CLASS } from './schema/list-nodes'

// Boxes to tick, as forms, lists and documents of other programs have them. Pages have them in
// checklists alone: where one begins a line, it becomes a task, and elsewhere a letter.
export function mendBoxes(root: Element): void {
  const boxes = [...root.querySelectorAll(BOX)].filter(box => !box.closest(OWN))
  if (boxes.length === 0) return
  for (const list of root.querySelectorAll('ul')) {
    const isOther = list.closest(`${OWN}, td, th`) || !list.querySelector(BOX)
    if (!isOther && [...list.querySelectorAll('li')].every(isTask)) {
      list.classList.add(CHECKLIST_CLASS)
    }
  }
  for (const block of new Set(boxes.map(box => box.closest('p, div')))) {
    const isInside = block && root.contains(block)
    if (!block?.closest(`ul, ol, td, th, ${OWN}`)) makeTasks(isInside ? block : root, root)
  }
  for (const box of boxes) {
    if (!box.closest(OWN)) box.replaceWith(letterOf(box, root))
  }
}

// Some pages open their menus by hidden ones.
const BOX = 'input[type="checkbox"]:not([role="button"])'
const OWN = `.${CHECKLIST_CLASS}, li[data-done]`
const LINE =
  'p, div, li, td, th, h1, h2, h3, h4, h5, h6, dt, dd, blockquote, section, article, main, form, fieldset'
const OTHER_PARTS = 'table, img, figure, pre, hr, ol, blockquote, h1, h2, h3, h4, h5, h6'

// Words behind one box, and nothing that no task has.
function isTask(line: Element): boolean {
  const isItem = line.matches('li')
  const [box, ...others] = [...line.querySelectorAll(BOX)].filter(
    each => !isItem || each.closest('li') === line,
  )
  if (!box || others.length > 0) return false
  if (line.querySelector(OTHER_PARTS)) return false
  // The tasks below it come behind its text.
  const inner = line.querySelector('ul')
  if (inner && (inner.parentElement !== line || textBehind(inner))) return false
  if (line.textContent?.trim() === (inner?.textContent?.trim() ?? '')) return false
  return !hasTextBefore(box, line)
}

// By a range it would take quadratic time: each change of the tree looks at all that were made.
function hasTextBefore(box: Element, line: Element): boolean {
  for (let part: Node = box; part !== line; part = part.parentNode ?? line) {
    for (let before = part.previousSibling; before; before = before.previousSibling) {
      if (before.textContent?.trim()) return true
    }
  }
  return false
}

function textBehind(element: Element): string {
  let text = ''
  for (let next = element.nextSibling; next; next = next.nextSibling) text += next.textContent
  return text.trim()
}

// Lines that follow each other are one list.
function makeTasks(block: Element, root: Element): void {
  const lines = block.querySelector(`${LINE}, ul`) ? [] : linesOf(block)
  if (lines.length === 0 || !lines.every(isTask)) return
  let before = block.previousSibling
  while (before?.nodeType === 3 && !before.textContent?.trim()) before = before.previousSibling
  const isNext = before?.nodeType === 1 && (before as Element).matches(`ul.${CHECKLIST_CLASS}`)
  const list = isNext ? (before as Element) : block.ownerDocument.createElement('ul')
  list.classList.add(CHECKLIST_CLASS)
  for (const line of lines) {
    const item = block.ownerDocument.createElement('li')
    item.append(...line.childNodes)
    list.append(item)
  }
  if (block === root) block.replaceChildren(list)
  else if (isNext) block.remove()
  else block.replaceWith(list)
}

// Copies: a box behind a break begins a line of its own.
function linesOf(block: Element): Element[] {
  const lines: Element[] = [block.cloneNode() as Element]
  for (const node of block.childNodes) {
    let next = node.nextSibling
    while (next?.nodeType === 3 && !next.textContent?.trim()) next = next.nextSibling
    const isBox =
      next?.nodeType === 1 &&
      ((next as Element).matches(BOX) || (next as Element).querySelector(BOX))
    if (node.nodeName === 'BR' && isBox) lines.push(block.cloneNode() as Element)
    else lines.at(-1)?.append(node.cloneNode(true))
  }
  return lines
}

// Many forms have their gaps from a style sheet.
function letterOf(box: Element, root: Element): string {
  const nodes = root.ownerDocument.createTreeWalker(root)
  const textBeside = (way: 'previousNode' | 'nextNode') => {
    nodes.currentNode = box
    let node = nodes[way]()
    while (node && node.nodeType !== 3 && node.nodeName !== 'BR') node = nodes[way]()
    return node?.textContent ?? ''
  }
  const before = /[\p{L}\p{N}]$/u.test(textBeside('previousNode')) ? ' ' : ''
  const behind = /^[\p{L}\p{N}]/u.test(textBeside('nextNode')) ? ' ' : ''
  return `${before}${box.hasAttribute('checked') ? '☑' : '☐'}${behind}`
}
