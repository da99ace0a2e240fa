import type { Attrs, DOMOutputSpec, Mark, Node } from 'prosemirror-model'
import { ANCHOR_ATTR, hasAttributes } from './anchors'
import { escapeAttribute, escapeText } from './html-text'

// Writes documents as text, from the same forms that the editor draws them with. No DOM
// takes part: browsers rewrite style attributes and differ in what they escape, and
// every save goes this way.

// Nodes never change, so what was written for a block holds as long as the block lives.
// After a key press only the block that was typed in and those around it are written
// anew. A container's text is put together from its blocks' and shares their memory.
const written = new WeakMap<Node, string>()

export function writeBlock(node: Node): string {
  const known = written.get(node)
  if (known !== undefined) return known
  const html = writeNode(node)
  written.set(node, html)
  return html
}

function writeNode(node: Node): string {
  if (node.type.name === 'html_block') return writeOwnHtml(node.attrs)
  const { toDOM } = node.type.spec
  if (!toDOM) throw new Error(`${node.type.name} has no written form`)
  return writeForm(toDOM(node), contentOf(node))
}

// No value in its first tag holds a ">".
function writeOwnHtml({ html, anchorId }: Attrs): string {
  if (!anchorId) return html
  return html.replace('>', () => ` ${ANCHOR_ATTR}="${escapeAttribute(anchorId)}">`)
}

function contentOf(node: Node): string {
  if (node.isLeaf) return ''
  if (node.isTextblock) {
    const inline = settledContent(node)
    return inline.length === 0 && node.type.name === 'paragraph' ? '<br>' : writeInline(inline)
  }
  let html = ''
  node.forEach(child => {
    html += writeBlock(child)
  })
  return html
}

const VOID = new Set(['br', 'hr', 'img', 'input'])

// `content` stands where the form has its hole.
function writeForm(form: DOMOutputSpec, content: string): string {
  if (typeof form === 'string') return escapeText(form)
  if (!Array.isArray(form)) throw new Error('Forms are written as lists')
  const [tag, ...parts] = form as [string, ...unknown[]]
  let html = openTag(tag, hasAttributes(parts[0]) ? (parts.shift() as object) : {})
  if (VOID.has(tag)) return html
  for (const part of parts) html += part === 0 ? content : writeForm(part as DOMOutputSpec, content)
  return `${html}</${tag}>`
}

function openTag(tag: string, attributes: object): string {
  let html = `<${tag}`
  for (const [name, value] of Object.entries(attributes)) {
    if (value !== null && value !== undefined)
      html += ` ${name}="${escapeAttribute(String(value))}"`
  }
  return `${html}>`
}

interface Run {
  text: string | null
  marks: readonly Mark[]
}

// Neighbours share the elements of the marks that they have in common.
function writeInline(runs: readonly Run[]): string {
  let html = ''
  const open: { mark: Mark; end: string }[] = []
  for (const { text, marks } of runs) {
    let shared = 0
    while (shared < open.length && marks[shared] && open[shared]?.mark.eq(marks[shared] as Mark)) {
      shared += 1
    }
    while (open.length > shared) html += open.pop()?.end
    for (const mark of marks.slice(shared)) {
      const [start, end] = markTags(mark)
      html += start
      open.push({ mark, end })
    }
    html += text === null ? '<br>' : escapeText(text)
  }
  while (open.length > 0) html += open.pop()?.end
  return html
}

// A mark is one element around its text.
function markTags(mark: Mark): [start: string, end: string] {
  const form = mark.type.spec.toDOM?.(mark, true)
  if (!Array.isArray(form)) throw new Error(`${mark.type.name} has no written form`)
  const [tag, attributes] = form as [string, ...unknown[]]
  return [openTag(tag, hasAttributes(attributes) ? attributes : {}), `</${tag}>`]
}

// A text block as the next load will read it: white space is one blank, and none stands
// at the beginning of a line or at the end of the block. A block without any text keeps
// one line.
function settledContent(block: Node): Run[] {
  const runs: Run[] = []
  let isAtBlank = true
  block.forEach(child => {
    if (!child.isText) {
      runs.push({ text: null, marks: child.marks })
      isAtBlank = true
      return
    }
    let text = (child.text ?? '').replace(/[ \t\r\n\f\0]+/g, ' ')
    if (isAtBlank && text.startsWith(' ')) text = text.slice(1)
    if (text === '') return
    isAtBlank = text.endsWith(' ')
    runs.push({ text, marks: child.marks })
  })
  for (let last = runs.at(-1); last?.text?.endsWith(' '); last = runs.at(-1)) {
    last.text = last.text.slice(0, -1)
    if (last.text !== '') break
    runs.pop()
  }
  return runs.every(run => run.text === null) && block.type.name === 'paragraph' ? [] : runs
}

// Whether nothing of a paragraph would remain but an empty line.
export function isWrittenEmpty(node: Node): boolean {
  return node.type.name === 'paragraph' && !/[^ \t\r\n\f\0]/.test(node.textContent)
}
