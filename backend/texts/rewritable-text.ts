import { Fragment, type Node } from 'prosemirror-model'
import {
  canonicalizeNoteDocForPersist,
  docToMarkdown,
  markdownToDoc,
  zelkoraSchema,
} from '../../shared/editor'
import { outsideHtmlToDoc, storedHtmlToDoc } from './outside-html'

// A page as Markdown that an assistant can write anew. What Markdown can't hold (pictures, files,
// embedded pages) stands in it as a numbered line, "{{2: файл «смета.xlsx»}}", and comes back from
// it as it was.

export function pageToRewritable(html: string): string {
  let count = 0
  const doc = withNodes(storedHtmlToDoc(html), node => {
    const name = nameOf(node)
    if (name === null) return null
    count += 1
    return [zelkoraSchema.node('paragraph', null, zelkoraSchema.text(`{{${count}: ${name}}}`))]
  })
  return docToMarkdown(doc, { resolveItemLink: (_id, href) => href }).markdown
}

// `former`: the page that the text was made of; null for a new one.
export function rewrittenPage(text: string, former: string | null): string {
  const parts: Node[] = []
  if (former !== null) {
    storedHtmlToDoc(former).descendants(node => {
      if (nameOf(node) !== null) parts.push(node)
    })
  }
  const isHtml = HTML_START.test(text)
  const doc = isHtml ? outsideHtmlToDoc(text) : markdownToDoc(text, { keepsItemLinks: true })
  return canonicalizeNoteDocForPersist(
    withNodes(doc, node => {
      if (node.type.name !== 'paragraph' || !ONLY_PARTS.test(node.textContent)) return null
      const named = [...node.textContent.matchAll(PART)].map(
        ([, number]) => parts[Number(number) - 1],
      )
      // A number that means nothing stays as it was written.
      return named.every(part => part !== undefined) ? named : null
    }),
  )
}

const HTML_START =
  /^\s*<(?:!doctype|html|body|p|h[1-6]|[uo]l|div|table|blockquote|pre|section|article)\b/i
const PART = /\{\{(\d+):[^{}]*\}\}/g
const ONLY_PARTS = /^\s*(?:\{\{\d+:[^{}]*\}\}\s*)+$/

function nameOf({ attrs, type }: Node): string | null {
  switch (type.name) {
    case 'image_figure':
      return `картинка${quoted(attrs.caption || attrs.alt)}`
    case 'file_attachment_chip':
      return `файл${quoted(attrs.filename)}`
    case 'diagram_embed':
      return 'схема'
    case 'page_embed':
      return 'страница'
    case 'html_block':
      return 'вставка'
    default:
      return null
  }
}

function quoted(name: string): string {
  const text = name.replace(/[{}\s]+/g, ' ').trim()
  return text && ` «${text.slice(0, 100)}»`
}

// Puts others in the place of the blocks for which `change` gives some.
function withNodes(node: Node, change: (node: Node) => Node[] | null): Node {
  if (node.isTextblock || node.isLeaf) return node
  return node.copy(
    Fragment.from(node.children.flatMap(child => change(child) ?? [withNodes(child, change)])),
  )
}
