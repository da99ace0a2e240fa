import type { Attrs, DOMOutputSpec, Mark, Node } from 'prosemirror-model'
import { withKeptBlanks, withoutLastBlank } from '../text/kept-blanks'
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
    const inline = contentOfLine(node)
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
  // None: a line break.
  text: string | null
  marks: readonly Mark[]
}

// Neighbours share the elements of the marks that they have in common.
function writeInline(runs: readonly Run[]): string {
  let html = ''
  const open: { mark: Mark; end: string }[] = []
  for (const [index, { text, marks }] of runs.entries()) {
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
    html +=
      text === null
        ? '<br>'
        : withKeptBlanks(escapeText(text), runs[index - 1]?.text, runs[index + 1]?.text)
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

// A break without any text in its paragraph is the empty line itself.
function contentOfLine(block: Node): Run[] {
  const runs = withoutLastBlank(block.children.flatMap(runsOf))
  return runs.every(run => run.text === null) && block.type.name === 'paragraph' ? [] : runs
}

// The end of a line within a text is seen as a break.
function runsOf({ text, marks }: Node): Run | Run[] {
  if (text === undefined) return { text: null, marks }
  if (!/[\r\n]/.test(text)) return { text, marks }
  return text
    .split(/(\r\n?|\n)/)
    .filter(Boolean)
    .map(part => ({ text: /[\r\n]/.test(part) ? null : part, marks }))
}

// Whether nothing is seen of a paragraph but an empty line. Underlined blanks are a line to write on.
export function isSeenEmpty(node: Node): boolean {
  return (
    node.type.name === 'paragraph' &&
    node.children.every(
      ({ text, marks }) =>
        text === undefined || (marks.length === 0 && !/[^ \t\r\n\f\0]/.test(text)),
    )
  )
}
