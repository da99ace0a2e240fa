import { type Node, DOMParser as SchemaReader } from 'prosemirror-model'
import { canonicalizeNoteDocForPersist } from './canonical'
import { mendMarkup } from './mend-markup'
import { zelkoraSchema } from './schema/schema'

// Reads stored pages and HTML from anywhere. `inert` is a document that no window shows
// (`document.implementation.createHTMLDocument`, or one of jsdom): in it nothing of the
// markup loads or runs.
export class NoteReader {
  private readonly reader = SchemaReader.fromSchema(zelkoraSchema)

  constructor(private readonly inert: Document) {}

  htmlToDoc(html: string): Node {
    if (!nestsTooDeeply(html)) {
      try {
        return this.read(html)
      } catch (error) {
        // Tags hidden in attributes deceive the count: out of stack after all.
        if (!(error instanceof RangeError)) throw error
      }
    }
    return this.read(withoutNesting(html))
  }

  canonicalizeNoteHtmlForPersist(html: string): string {
    return canonicalizeNoteDocForPersist(this.htmlToDoc(html))
  }

  private read(html: string): Node {
    const container = this.inert.createElement('div')
    // In one element of its own: jsdom takes quadratic time to put in many at once.
    container.innerHTML = `<zelkora-page>${html.trim()}`
    mendMarkup(container)
    const doc = this.reader.parse(container)
    return doc.childCount > 0 ? doc : emptyDoc()
  }
}

export function emptyDoc(): Node {
  return zelkoraSchema.node('doc', null, [zelkoraSchema.node('paragraph')])
}

// Far more than people write and less than what browsers (512 levels) and the stack of
// the recursive readers bear.
const MAX_DEPTH = 300

// Tags without an end, and those whose end may be left out, do not count.
const NESTING_TAG =
  /<(\/?)(?!(?:a|area|br|col|dd|dt|embed|hr|img|input|li|link|meta|option|p|source|tbody|td|tfoot|th|thead|tr|wbr)\b)[a-z]/gi

function nestsTooDeeply(html: string): boolean {
  let depth = 0
  for (const [, isEnd] of html.matchAll(NESTING_TAG)) {
    depth = isEnd ? Math.max(0, depth - 1) : depth + 1
    if (depth > MAX_DEPTH) return true
  }
  return false
}

// Nobody wrote such a page by hand. What remains is its text, line by line.
function withoutNesting(html: string): string {
  return html.replace(
    /<(?!\/?(?:br|h[1-3]|hr|img|li|p|script|style|title)\b)\/?[a-z][^<>]*>/gi,
    ' ',
  )
}
