import { codeHtml, type ItemTarget } from '../../../shared/editor'
import { escapeText } from '../../../shared/editor/html-text'
import type { EnexTask } from './enex-parser'

// What Evernote's notes say in elements and styles of their own, in the forms that pages know.

export interface EnmlParts {
  // A picture or a file by the MD5 of its content; null: it didn't come.
  media(root: HTMLElement, hash: string): Element | null
  link(text: string): ItemTarget | null
  tasks: readonly EnexTask[]
  encrypted(hint: string): string
}

export const ENML_ATTRIBUTES: ReadonlySet<string> = new Set(['hash', 'type', 'checked', 'hint'])

// An "&" that stands for itself, as in an address, is written so: a parser of XML takes all up to the next
// ";" for a name, and one of HTML "&copy=1" for a sign.
export function escapeLoose(markup: string): string {
  return markup.replace(/<!\[CDATA\[[\s\S]*?(?:\]\]>|$)|&(?!(?:#\d+|#x[\da-f]+|\w+);)/gi, found =>
    found === '&' ? '&amp;' : found,
  )
}

// HTML knows no element that closes itself, and takes a section of plain text for a comment.
export function enmlMarkup(content: string): string {
  const start = content.indexOf('<en-note')
  return escapeLoose(content.slice(Math.max(start, 0)))
    .replace(/<!\[CDATA\[([\s\S]*?)\]\]>/g, (_, text: string) => escapeText(text))
    .replace(
      /<(?!(?:br|hr|img|col|input)\b)([a-z][\w-]*)((?:\s+[\w:-]+\s*=\s*(?:"[^"]*"|'[^']*'))*)\s*\/>/gi,
      '<$1$2></$1>',
    )
}

export function readEnml(root: HTMLElement, parts: EnmlParts): void {
  const { ownerDocument } = root
  for (const media of root.querySelectorAll('en-media')) {
    const shown = parts.media(root, media.getAttribute('hash')?.toLowerCase() ?? '')
    if (shown) media.replaceWith(shown)
    else media.remove()
  }
  for (const secret of root.querySelectorAll('en-crypt')) {
    secret.replaceWith(parts.encrypted(secret.getAttribute('hint') ?? ''))
  }
  for (const link of root.querySelectorAll('a[href^="evernote:"]')) {
    const target = parts.link(link.textContent?.trim() ?? '')
    if (target) {
      link.setAttribute('data-zelkora-item-id', target.itemId)
      link.setAttribute('href', target.href)
    } else link.replaceWith(...link.childNodes)
  }
  for (const block of root.querySelectorAll('div[style*="en-codeblock"]')) {
    const holder = ownerDocument.createElement('div')
    holder.innerHTML = codeHtml({ type: 'code', raw: '', text: linesOf(block) })
    block.replaceWith(...holder.childNodes)
  }
  for (const group of root.querySelectorAll('div[style*="--en-task-group"]')) {
    const id = /--en-id:\s*([\w-]+)/.exec(group.getAttribute('style') ?? '')?.[1]
    const tasks = parts.tasks.filter(task => task.group === id)
    tasks.sort((a, b) => (a.place < b.place ? -1 : 1))
    const items = tasks.map(task =>
      checkItem(root, task.isDone, [ownerDocument.createTextNode(task.title)]),
    )
    group.replaceWith(checklist(root, items))
  }
  for (const list of root.querySelectorAll('ul[style*="--en-todo"]')) {
    list.className = 'note-checklist'
    for (const item of list.children) {
      const isDone = /--en-checked:\s*true/.test(item.getAttribute('style') ?? '')
      item.setAttribute('data-done', String(isDone))
    }
  }
  readBoxes(root)
  // What stands beside them can be the colour of a marked word.
  for (const element of root.querySelectorAll('[style*="-en-"]')) {
    const lines = element.getAttribute('style')?.split(';') ?? []
    element.setAttribute('style', lines.filter(line => !/^\s*-+en-/.test(line)).join(';'))
  }
}

const LINE_END = /^(?:BR|DIV|P|UL|OL|TABLE|HR|FIGURE|EN-TODO|H[1-6]|BLOCKQUOTE)$/

// A box in the text stands for the line behind it. Lines that follow each other are one list.
function readBoxes(root: HTMLElement): void {
  for (const box of [...root.querySelectorAll('en-todo')]) {
    const line: ChildNode[] = []
    for (
      let next = box.nextSibling;
      next && !LINE_END.test(next.nodeName);
      next = next.nextSibling
    ) {
      line.push(next)
    }
    const end = line.at(-1)?.nextSibling ?? box.nextSibling
    if (end?.nodeName === 'BR') end.remove()
    const list = checklist(root, [checkItem(root, box.getAttribute('checked') === 'true', line)])
    box.replaceWith(list)
    let block: Element = list
    const { parentElement } = list
    const isAlone = parentElement && parentElement !== root && hasOnly(parentElement, list)
    if (isAlone && /^(?:DIV|P|SPAN)$/.test(parentElement.nodeName)) {
      parentElement.replaceWith(list)
      block = list
    }
    const before = previousBlock(block)
    if (before?.className === 'note-checklist') {
      before.append(...block.childNodes)
      block.remove()
    }
  }
}

function hasOnly(parent: Element, child: Element): boolean {
  return (
    [...parent.childNodes].every(node => node === child || !node.textContent?.trim()) &&
    parent.children.length === 1
  )
}

function previousBlock(element: Element): Element | null {
  let node = element.previousSibling
  while (node && node.nodeType === 3 && !node.textContent?.trim()) node = node.previousSibling
  return node?.nodeType === 1 ? (node as Element) : null
}

function checklist(root: HTMLElement, items: Element[]): Element {
  const list = root.ownerDocument.createElement('ul')
  list.className = 'note-checklist'
  list.append(...items)
  return list
}

function checkItem(root: HTMLElement, isDone: boolean, line: Node[]): Element {
  const item = root.ownerDocument.createElement('li')
  item.setAttribute('data-done', String(isDone))
  item.append(...line)
  return item
}

const LINE = /^(?:DIV|P|UL|OL|LI|TABLE|TR|PRE|H[1-6]|BLOCKQUOTE)$/
const BREAK = new RegExp(`^BR$|${LINE.source}`)

// Of code: each line is a block, but the first one need not be, or ends with a break.
function linesOf(block: Element): string {
  let text = ''
  const endLine = () => {
    if (text !== '' && !text.endsWith('\n')) text += '\n'
  }
  const read = (parent: Element) => {
    for (const node of parent.childNodes) {
      const isLine = LINE.test(node.nodeName)
      if (isLine) endLine()
      if (node.nodeName === 'BR' || (isLine && isEmpty(node as Element))) text += '\n'
      else if (node.nodeType === 1) read(node as Element)
      else text += textBeside(node)
      if (isLine) endLine()
    }
  }
  read(block)
  return text.replace(/\n$/, '')
}

function isEmpty(line: Element): boolean {
  return line.textContent === '' && !line.querySelector('br, div, p')
}

// Between lines that are elements, what parts them in the file is no text.
function textBeside({ nextSibling, previousSibling, textContent }: Node): string {
  const text = textContent ?? ''
  const isBetween = [previousSibling, nextSibling].some(node => BREAK.test(node?.nodeName ?? ''))
  if (isBetween && /^\s*\n\s*$/.test(text)) return ''
  return previousSibling?.nodeName === 'BR' ? text.replace(/^\r?\n/, '') : text
}
