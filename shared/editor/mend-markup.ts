import { settleFormulas } from './formula-text'
import { mendBoxes } from './mend-boxes'
import { mendLists } from './mend-lists'
import { CODE_BLOCK_CLASS } from './schema/code-block'
import { CHECKLIST_CLASS } from './schema/list-nodes'
import { zelkoraSchema } from './schema/schema'
import { ROW_NUMBER_CLASS, TOTALS_CLASS } from './schema/table-nodes'

// Pages of earlier times, HTML edited by hand and HTML of other programs hold text in
// places where the schema has none, and it would be lost or put elsewhere. The tree is
// brought into a form that reads whole; what this program writes stays as it is.
export function mendMarkup(root: Element): void {
  settleFormulas(root)
  // From the inside out: what one block lets go can be swallowed by the next one too.
  const blocks = root.querySelectorAll('div[class], figure[class], span[class]')
  for (const block of [...blocks].reverse()) {
    const [, name = ''] = /^note-([a-z-]+)/.exec(classOf(block)) ?? []
    if (name === 'section') giveSectionBody(block)
    const isOwnPart = ownPartsOf(block, name)
    if (isOwnPart) releaseSwallowed(block, isOwnPart)
  }
  mendLists(root)
  mendBoxes(root)
  const hasChecklists = root.querySelector(`.${CHECKLIST_CLASS}`) !== null
  for (const item of root.querySelectorAll('li')) {
    if (hasChecklists && item.closest(`.${CHECKLIST_CLASS}`)) layOutChecklistItem(item)
    else if (startsWithBlock(item)) item.prepend(item.ownerDocument.createElement('p'))
  }
  if (root.querySelector('[class*="note-table-"]')) removeTableTools(root)
}

const TEXT_BLOCK = /^(?:P|H[1-6]|UL|OL|BLOCKQUOTE|TABLE|HR)$/
// Blocks that are read by a class of their own, "note-" and this name.
const noteBlocks = new Map(
  Object.values(zelkoraSchema.nodes).flatMap(type =>
    (type.spec.parseDOM ?? []).flatMap(({ tag = '' }) => {
      const name = /^(?:div|figure)\.note-([a-z-]+)/.exec(tag)?.[1]
      return name && type.isInGroup('block') ? [[name, type] as const] : []
    }),
  ),
)
const NOTE_BLOCK = new RegExp(`^note-(?:${[...noteBlocks.keys()].join('|')})(?:\\s|$)`)

function isElement(node: ChildNode): node is HTMLElement {
  return node.nodeType === 1
}

// Drawings have no plain `className`.
function classOf(element: Element): string {
  return element.getAttribute('class') ?? ''
}

function isPageBlock(node: ChildNode): boolean {
  return TEXT_BLOCK.test(node.nodeName) || (isElement(node) && NOTE_BLOCK.test(classOf(node)))
}

function isBlank(node: ChildNode): boolean {
  return !isElement(node) && !(node.nodeType === 3 && node.textContent?.trim())
}

type PartTest = (node: ChildNode) => boolean

// A block whose end tag is missing has what follows it on the page among its own parts,
// where it would not be read.
function releaseSwallowed(block: Element, isOwnPart: PartTest): void {
  let last = block
  let line: Element | null = null
  for (const child of [...block.childNodes]) {
    if (isOwnPart(child) || (isBlank(child) && !line)) continue
    if (isElement(child) && isPageBlock(child)) {
      last.after(child)
      last = child
      line = null
      continue
    }
    if (!line) {
      line = block.ownerDocument.createElement('div')
      last.after(line)
      last = line
    }
    line.append(child)
  }
}

// What the schema reads of a block, and tools that earlier versions stored with it. Null
// for elements that are read whole.
function ownPartsOf(block: Element, name: string): PartTest | null {
  const kin = `note-${name.split('-')[0]}-`
  const isTool: PartTest = node =>
    isElement(node) &&
    !isPageBlock(node) &&
    (node.nodeName === 'BUTTON' || /^cm-/.test(classOf(node)) || classOf(node).startsWith(kin))
  switch (name) {
    case 'callout':
    case 'section': {
      const body = block.querySelector(`.note-${name}-body`)
      return body && (node => node.contains(body) || isTool(node))
    }
    case 'code-block': {
      const isSource = !block.firstElementChild
      return node => isSource || node.nodeName === 'CODE' || isTool(node)
    }
    case 'code-compare': {
      const panes: Node[] = [...block.querySelectorAll(`:scope > .${CODE_BLOCK_CLASS}`)]
      // A span is the code of a pane that has lost its own element.
      return node => panes.slice(0, 2).includes(node) || (isTool(node) && node.nodeName !== 'SPAN')
    }
    case 'img-figure': {
      const image = block.querySelector('img[data-attachment-id], img[data-pending-token]')
      return node =>
        node.nodeName === 'FIGCAPTION' || (image && node.contains(image)) || isTool(node)
    }
    case 'diagram-embed':
    case 'file-chip':
    case 'page-embed':
    case 'section-header':
      return isTool
    case 'callout-icon':
    case 'code-source-store':
    case 'diagram-embed-mount':
    case 'file-chip-name':
    case 'page-embed-mount':
      return node => !isPageBlock(node)
    default:
      return noteBlocks.get(name)?.isLeaf ? node => !isPageBlock(node) : null
  }
}

// Without a body the whole section would be its content, the title included.
function giveSectionBody(section: Element): void {
  const title = section.querySelector('.note-section-title')
  if (!title || section.querySelector('.note-section-body')) return
  const body = section.ownerDocument.createElement('div')
  body.className = 'note-section-body'
  for (const child of [...section.childNodes]) {
    const isHeader =
      child.contains(title) && child.textContent?.trim() === title.textContent?.trim()
    if (!isHeader) body.append(child)
  }
  section.append(body)
}

// An item of a list begins with a line of text. Without one, its first block would be
// put out of the list.
function startsWithBlock(item: Element): boolean {
  let first = item.firstChild
  while (first) {
    if (isBlank(first)) {
      first = first.nextSibling
      continue
    }
    if (first.nodeName === 'P') return false
    if (isPageBlock(first)) return true
    if (first.nodeName === 'IMG') return true
    first = first.firstChild
  }
  return false
}

// An item of a checklist is text only: its paragraphs become lines of it, the items of
// lists inside it follow it.
function layOutChecklistItem(item: Element): void {
  if (!item.querySelector(CHECKLIST_BLOCKS)) return
  let last = item
  for (const list of item.querySelectorAll('ul, ol')) {
    if (list.parentElement?.closest(BOUNDS) !== item) continue
    for (const inner of [...list.children]) {
      last.after(inner)
      last = inner
    }
    if (!list.textContent?.trim()) list.remove()
  }
  for (const line of item.querySelectorAll(CHECKLIST_BLOCKS)) {
    if (line.parentElement?.closest(BOUNDS) !== item || NOTE_BLOCK.test(classOf(line))) continue
    if (needsBreak(line, 'previousSibling')) line.before(item.ownerDocument.createElement('br'))
    if (needsBreak(line, 'nextSibling')) line.after(item.ownerDocument.createElement('br'))
    line.replaceWith(...line.childNodes)
  }
}

const CHECKLIST_BLOCKS = 'p, h1, h2, h3, h4, h5, h6, div, pre, blockquote, ul, ol'
// What stands inside these is not a part of the item's own text.
const BOUNDS = 'li, table, [class^="note-"]'

function needsBreak(line: Element, side: 'previousSibling' | 'nextSibling'): boolean {
  let neighbour = line[side]
  while (neighbour && (isBlank(neighbour as ChildNode) || neighbour.nodeName === 'INPUT')) {
    neighbour = neighbour[side]
  }
  return neighbour !== null && neighbour.nodeName !== 'BR'
}

// Pages of earlier times keep the tools of a table among its rows, and those written for others
// its totals. Copied alone, these are what is wanted.
function removeTableTools(root: Element): void {
  const tools = `tr.note-table-filter-row, tr.note-table-sort-row, .note-table-sort,
    .note-table-filter-input, .note-table-filter-cell, tbody ~ tfoot.${TOTALS_CLASS}`
  for (const tool of root.querySelectorAll(tools)) tool.remove()

  for (const wrapper of root.querySelectorAll('.note-table-th-wrap')) {
    const text =
      (wrapper.querySelector('.note-table-th-label') ?? wrapper).textContent?.trim() ?? ''
    const cell = wrapper.closest('th, td')
    if (!cell) {
      wrapper.replaceWith(text)
      continue
    }
    const line = root.ownerDocument.createElement('p')
    line.textContent = text
    cell.replaceChildren(line)
  }

  const groups = `tbody.note-table-chrome-body, thead.note-table-chrome-head,
    tbody.note-table-filter-tbody`
  for (const group of root.querySelectorAll(groups)) {
    if (!group.querySelector('tr')) group.remove()
  }

  for (const cell of root.querySelectorAll(`td.${ROW_NUMBER_CLASS}, th.${ROW_NUMBER_CLASS}`)) {
    cell.closest('table')?.setAttribute('data-row-numbers', 'true')
    cell.remove()
  }
}
