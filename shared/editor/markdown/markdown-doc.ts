/*
 * Builds a ProseMirror document from the HTML of the Markdown reader without a DOM. One regular
 * expression cuts the HTML into tags and text, and a PageBuilder takes these in their order: it
 * holds a stack of open elements and, apart from it, a list of open marks, and hands each finished
 * node to the element around it. Where the result doesn't fit the schema or nests too deep, the
 * whole Markdown is read again as one block of code, so that its text is kept.
 */
import type { Attrs, Mark, Node, NodeType } from 'prosemirror-model'
import { KEPT_STYLE } from '../../text/kept-blanks'
import { CODE_BLOCK_CLASS } from '../schema/code-block'
import { PRESERVED_ATTR } from '../schema/html-block'
import { CHECKLIST_CLASS, normalizeOrderedListStart } from '../schema/list-nodes'
import { DATA_ZELKORA_ITEM_ID } from '../schema/marks'
import { zelkoraSchema as schema } from '../schema/schema'
import {
  codeHtml,
  type MarkdownRenderContext,
  type MarkdownRenderResult,
  markdownToZelkoraHtml,
} from './read-markdown'

// Markdown as a document. Reading its HTML with a DOM takes seconds for a long list; but
// this HTML comes from the reader of Markdown alone, which uses few elements and closes
// them all, so that one pass over its tags is enough.
export function markdownToDoc(markdown: string, context: MarkdownRenderContext = {}): Node {
  return readMarkdown(markdown, context).doc
}

// The document, and what its reader has to say of it.
export function readMarkdown(
  markdown: string,
  context: MarkdownRenderContext,
): Omit<MarkdownRenderResult, 'html'> & { doc: Node } {
  const { html, ...told } = markdownToZelkoraHtml(markdown, context)
  // A function, because the block of code is needed only when the first reading gave null.
  const asCode = () => docOf(codeHtml({ type: 'code', raw: markdown, text: markdown }))
  return { doc: docOf(html) ?? asCode() ?? empty(), ...told }
}

function empty(): Node {
  return schema.node('doc', null, [schema.node('paragraph')])
}

// Nobody nests more blocks than this, and browsers draw no more: a text with more isn't read.
const MAX_DEPTH = 300

/**
 * Either a tag or a run of text up to the next "<". Attributes must be written as name="value"
 * with one blank before each: `<ol start="3">` gives the tag "ol" and the attributes ` start="3"`.
 */
const PARTS = /<(\/?)([a-z][a-z\d]*)((?: [\w-]+="[^"]*")*)>|[^<]+/g

function docOf(html: string): Node | null {
  const page = new PageBuilder()
  for (const [text, slash, tag, attributes = ''] of html.matchAll(PARTS)) {
    if (!tag) page.text(unescaped(text))
    else if (slash) page.close(tag)
    else page.open(tag, name => attributeOf(attributes, name))
    // Depth counts the page itself but no marks, so 299 open elements still pass.
    if (page.depth > MAX_DEPTH) return null
  }
  return page.doc()
}

type ValueOf = (name: string) => string | null

/**
 * What will be made when the element closes; its content isn't known before.
 */
interface Block {
  type: NodeType
  attrs?: Attrs
}

// Null: what stands in the element belongs to the one around it.
type OpenElement = { block: Block | null; content: Node[]; keepsBlanks?: boolean }

/**
 * Serves for one page: text, open and close in the order of the HTML, then doc. Elements still
 * open at that point are left out.
 */
class PageBuilder {
  private readonly elements: OpenElement[] = [{ block: null, content: [] }]
  // Apart from the blocks: bold text goes on behind a picture.
  private readonly marks: { tag: string; mark: Mark }[] = []
  /**
   * Worked out when a mark opens or closes, and shared by the texts in between.
   */
  private markSet: readonly Mark[] = []
  /**
   * Once false it stays so, however well the later blocks fit.
   */
  private isWhole = true

  get depth(): number {
    return this.elements.length
  }

  // Null: something doesn't fit, and would be lost.
  doc(): Node | null {
    const [page] = this.elements
    if (!this.isWhole) return null
    // Adds the nodes that the schema demands, and is null if the content can't be made to fit.
    return schema.topNodeType.createAndFill(null, page?.content)
  }

  // As a browser reads it: it joins the blanks that no element keeps, and leaves them out at both
  // ends of a line.
  text(text: string): void {
    const isKept = this.elements.at(-1)?.keepsBlanks
    const words = isKept ? text : text.replace(/[ \t\r\n\f]+/g, ' ')
    const before = this.elements.at(-1)?.content.at(-1)
    // At the start of an element, behind a break or behind a blank: "а " followed by " б" gives "а
    // б". A no-break space isn't joined.
    const isAtBlank = !isKept && (!before?.isText || /[ \t]$/.test(before.text ?? ''))
    const shown = isAtBlank ? words.replace(/^ /, '') : words
    // ProseMirror allows no empty text nodes.
    if (shown) this.add(schema.text(shown, this.markSet))
  }

  /**
   * br, hr and img have no closing tag and are added at once. An input is passed over, since its
   * item says in data-done whether it is ticked.
   */
  open(tag: string, value: ValueOf): void {
    const mark = markOf(tag, value)
    if (mark) this.setMarks(() => this.marks.push({ tag, mark }))
    else if (tag === 'br') this.add(schema.node('hard_break', null, [], this.markSet))
    else if (tag === 'hr') this.add(schema.node('horizontal_rule'))
    else if (tag === 'img') this.add(schema.node('image_figure', pictureOf(value)))
    else if (tag !== 'input') {
      const around = this.elements.at(-1)?.block?.type.name
      const keepsBlanks = tag === 'span' && value('style') === KEPT_STYLE
      this.elements.push({ block: blockOf(tag, value, around), content: [], keepsBlanks })
    }
  }

  close(tag: string): void {
    // The innermost mark of this tag, even if others were opened after it; those go on.
    const mark = this.marks.findLastIndex(each => each.tag === tag)
    if (mark >= 0) {
      this.setMarks(() => this.marks.splice(mark, 1))
      return
    }
    const { block, content } = this.elements.pop() ?? { block: null, content: [] }
    const last = content.at(-1)
    // The blank at the end of a line shows only now: "а " becomes "а", and a text of blanks alone
    // is taken out.
    if (block?.type.isTextblock && last?.text?.endsWith(' ')) {
      const words = last.text.replace(/[ \t]+$/, '')
      content.splice(-1, 1, ...(words ? [schema.text(words, last.marks)] : []))
    }
    if (tag === 'figcaption') this.caption(content)
    else if (!block) for (const node of content) this.add(node)
    else if (block.type.isLeaf) this.add(block.type.create(block.attrs))
    else {
      const node = block.type.createAndFill(block.attrs, content)
      this.isWhole &&= node !== null
      this.add(node)
    }
  }

  /**
   * During close the element is already off the stack, so this adds to the one around it.
   */
  private add(node: Node | null): void {
    if (node) this.elements.at(-1)?.content.push(node)
  }

  /**
   * Nodes can't be changed, so the picture before the caption is replaced by a copy that has it.
   * Marks within the caption are dropped.
   */
  private caption(text: readonly Node[]): void {
    const picture = this.elements.at(-1)?.content.pop()
    const caption = text.map(({ textContent }) => textContent).join('')
    this.add(picture?.type.create({ ...picture.attrs, caption }) ?? null)
  }

  /**
   * Built anew from the open marks: with bold opened twice and closed once, the text stays bold.
   */
  private setMarks(change: () => void): void {
    change()
    this.markSet = this.marks.reduce<readonly Mark[]>((set, { mark }) => mark.addToSet(set), [])
  }
}

function markOf(tag: string, value: ValueOf): Mark | null {
  switch (tag) {
    case 'strong':
      return schema.mark('bold')
    case 'em':
      return schema.mark('italic')
    case 's':
      return schema.mark('strike')
    case 'u':
      return schema.mark('underline')
    case 'mark':
      return schema.mark('highlight')
    case 'code':
      return schema.mark('code')
    case 'a':
      return schema.mark('link', {
        href: value('href'),
        title: value('title'),
        zelkoraItemId: value(DATA_ZELKORA_ITEM_ID),
      })
    default:
      return null
  }
}

/**
 * The attributes of a div are asked before its class, and an empty one counts as absent.
 */
function blockOf(tag: string, value: ValueOf, around: string | undefined): Block | null {
  const { nodes } = schema
  const name = value('class') ?? ''
  const align = /center|right/.exec(value('style') ?? '')?.[0] ?? null
  switch (tag) {
    case 'p':
      return { type: nodes.paragraph, attrs: { align } }
    case 'h1':
    case 'h2':
    case 'h3':
      return { type: nodes.heading, attrs: { level: Number(tag.slice(1)) } }
    case 'blockquote':
      return { type: nodes.blockquote }
    case 'ul':
      return { type: name === CHECKLIST_CLASS ? nodes.checklist : nodes.bullet_list }
    case 'ol':
      return {
        type: nodes.ordered_list,
        attrs: { order: normalizeOrderedListStart(value('start')) },
      }
    case 'li':
      // Both kinds of item are written as li; the list around it decides.
      return around === 'checklist'
        ? { type: nodes.checklist_item, attrs: { done: value('data-done') === 'true' } }
        : { type: nodes.list_item }
    case 'table':
      return { type: nodes.zelkora_table }
    case 'tr':
      return { type: nodes.table_row }
    case 'th':
      return { type: nodes.table_header }
    case 'td':
      return { type: nodes.table_cell }
    case 'div': {
      const html = value(PRESERVED_ATTR)
      if (html) return { type: nodes.html_block, attrs: { html } }
      const pageId = value('data-page-id')
      if (pageId) return { type: nodes.page_embed, attrs: { pageId } }
      const diagramId = value('data-diagram-id')
      if (diagramId) return { type: nodes.diagram_embed, attrs: { diagramId } }
      const fileId = value('data-file-id')
      if (fileId) {
        const file = { fileId, filename: value('data-filename'), mime: value('data-mime') }
        return { type: nodes.file_attachment_chip, attrs: file }
      }
      if (name === 'note-callout')
        return { type: nodes.callout, attrs: { kind: value('data-kind') } }
      // Compared by its beginning, since the name of a language may follow in the class.
      if (!name.startsWith(CODE_BLOCK_CLASS)) return null
      const source = value('data-source') ?? ''
      return { type: nodes.code_block, attrs: { language: value('data-lang'), source } }
    }
    default:
      return null
  }
}

/**
 * A width that is missing, 0 or no number becomes null: "300" gives 300, "50%" gives null.
 */
function pictureOf(value: ValueOf): Attrs {
  return {
    src: value('src'),
    attachmentId: value('data-attachment-id'),
    alt: value('alt') ?? '',
    width: Number(value('width')) || null,
  }
}

function attributeOf(attributes: string, name: string): string | null {
  // The blank in front keeps `src` from being found within `data-src`. The 3 below stands for that
  // blank, "=" and the quote: for ` src="a"` the value begins at 6.
  const start = attributes.indexOf(` ${name}="`)
  if (start < 0) return null
  const from = start + name.length + 3
  return unescaped(attributes.slice(from, attributes.indexOf('"', from)))
}

const SIGNS: Readonly<Record<string, string>> = {
  '&amp;': '&',
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&nbsp;': '\u00a0',
}

/**
 * In one pass, so that `&amp;lt;` becomes `&lt;` and not "<". Names not in the list stay as they
 * are.
 */
function unescaped(text: string): string {
  return text.includes('&') ? text.replace(/&\w+;/g, name => SIGNS[name] ?? name) : text
}
