import { type Node, DOMParser as SchemaReader } from 'prosemirror-model'
import { canonicalizeNoteDocForPersist } from './canonical'
import { nameLinkedBlocks } from './inner-links'
import { mendMarkup } from './mend-markup'
import { nestsTooDeeply, withoutNesting } from './nesting'
import { zelkoraSchema } from './schema/schema'
import { withWholeTables } from './table-places'

// Reads stored pages and HTML from anywhere. `inert` is a document that no window shows
// (`document.implementation.createHTMLDocument`, or one of jsdom): in it nothing of the
// markup loads or runs.
export class NoteReader {
  private readonly reader = SchemaReader.fromSchema(zelkoraSchema)

  // `prepare` changes the markup before it is read.
  constructor(
    private readonly inert: Document,
    private readonly prepare?: (root: Element) => void,
  ) {}

  htmlToDoc(html: string): Node {
    const markup = nestsTooDeeply(html) ? withoutNesting(html) : html
    const container = this.inert.createElement('div')
    // In one element of its own: jsdom takes quadratic time to put in many at once.
    const outer = BARE_ROWS.test(markup) ? '<table>' : ''
    container.innerHTML = `<zelkora-page>${outer}${markup.trim()}`
    this.prepare?.(container)
    if (markup.includes('href="#')) nameLinkedBlocks(container)
    mendMarkup(container)
    const doc = withWholeTables(this.reader.parse(container))
    return doc.childCount > 0 ? doc : emptyDoc()
  }

  canonicalizeNoteHtmlForPersist(html: string): string {
    return canonicalizeNoteDocForPersist(this.htmlToDoc(html))
  }
}

// Browsers give them like that when only rows of a table are selected. Without a table they would run together.
const BARE_ROWS = /^\s*<(?:tbody|thead|tr|td|th)[\s>]/i

function emptyDoc(): Node {
  return zelkoraSchema.node('doc', null, [zelkoraSchema.node('paragraph')])
}
