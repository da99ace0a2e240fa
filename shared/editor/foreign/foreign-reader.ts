import type { Node } from 'prosemirror-model'
import { NoteReader } from '../read-html'
import { settleForeignMarkup } from './foreign-markup'
import { withoutPaperLook } from './paper-look'

// Reads whole texts of other programs: captures, e-mails, notes, documents. `prepare` comes first, and
// does what only one way in knows: what its strangers may say, and which pictures are its own.
export class ForeignReader {
  private readonly reader: NoteReader

  constructor(inert: Document, prepare?: (root: Element) => void) {
    this.reader = new NoteReader(inert, root => {
      prepare?.(root)
      settleForeignMarkup(root)
    })
  }

  htmlToDoc(html: string): Node {
    const doc = this.reader.htmlToDoc(html)
    return doc.copy(withoutPaperLook(doc.content))
  }
}
