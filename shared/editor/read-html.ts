import { type Node, DOMParser as SchemaReader } from 'prosemirror-model'
import { canonicalizeNoteDocForPersist } from './canonical'
import { zelkoraSchema } from './schema/schema'
import { ROW_NUMBER_CLASS } from './schema/table-nodes'

// Reads stored pages and HTML from anywhere. `inert` is a document that no window shows
// (`document.implementation.createHTMLDocument`, or one of jsdom): in it nothing of the
// markup loads or runs.
export class NoteReader {
  private readonly reader = SchemaReader.fromSchema(zelkoraSchema)

  constructor(private readonly inert: Document) {}

  htmlToDoc(html: string): Node {
    const container = this.inert.createElement('div')
    container.innerHTML = html.trim()
    if (html.includes('note-table-')) removeLegacyTableChrome(container)
    if (html.includes('<li')) openItemsWithLine(container)
    const doc = this.reader.parse(container)
    return doc.childCount > 0 ? doc : emptyDoc()
  }

  canonicalizeNoteHtmlForPersist(html: string): string {
    return canonicalizeNoteDocForPersist(this.htmlToDoc(html))
  }
}

export function emptyDoc(): Node {
  return zelkoraSchema.node('doc', null, [zelkoraSchema.node('paragraph')])
}

// An item begins with a line of text. Without one, its first block would be put out of
// the list.
function openItemsWithLine(container: HTMLElement): void {
  const blocks = 'ul, ol, table, figure, blockquote, hr, h1, h2, h3, div[class^="note-"]'
  for (const item of container.querySelectorAll('li')) {
    const first = [...item.childNodes].find(
      node => node.nodeName !== '#text' || node.textContent?.trim(),
    )
    if (first?.nodeType === 1 && (first as Element).matches(blocks)) {
      item.prepend(item.ownerDocument.createElement('p'))
    }
  }
}

// Pages of earlier times keep the tools of a table among its rows.
function removeLegacyTableChrome(container: HTMLElement): void {
  const tools = `tr.note-table-filter-row, tr.note-table-sort-row, .note-table-sort,
    .note-table-filter-input, .note-table-filter-cell`
  for (const tool of container.querySelectorAll(tools)) tool.remove()

  for (const wrapper of container.querySelectorAll('.note-table-th-wrap')) {
    const text =
      (wrapper.querySelector('.note-table-th-label') ?? wrapper).textContent?.trim() ?? ''
    const cell = wrapper.closest('th, td')
    if (!cell) {
      wrapper.replaceWith(text)
      continue
    }
    const line = container.ownerDocument.createElement('p')
    line.textContent = text
    cell.replaceChildren(line)
  }

  const groups = `tbody.note-table-chrome-body, thead.note-table-chrome-head,
    tbody.note-table-filter-tbody`
  for (const group of container.querySelectorAll(groups)) {
    if (!group.querySelector('tr')) group.remove()
  }

  for (const cell of container.querySelectorAll(`td.${ROW_NUMBER_CLASS}, th.${ROW_NUMBER_CLASS}`)) {
    cell.closest('table')?.setAttribute('data-row-numbers', 'true')
    cell.remove()
  }
}
