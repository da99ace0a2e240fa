import { Fragment, type ParseOptions, DOMParser as SchemaReader, Slice } from 'prosemirror-model'
import { cellAround } from 'prosemirror-tables'
import { settleForeignMarkup } from '../../../shared/editor/foreign/foreign-markup'
import { withStandaloneCells } from '../../../shared/editor/foreign/standalone-cells'
import { mendMarkup } from '../../../shared/editor/mend-markup'
import { zelkoraSchema } from '../../../shared/editor/schema/schema'
import { NOTE_PASTE_PAGE_CHARS } from '../clipboard-grid'
import { FOR_OTHERS, restoreNumbers } from '../core/copied-html'
import { shownLocale } from '../tables/contents/cells'

// Reads what is copied in other programs.
export class ClipboardReader extends SchemaReader {
  // What came beside the HTML.
  plainText = ''

  constructor() {
    const { rules } = SchemaReader.fromSchema(zelkoraSchema)
    super(zelkoraSchema, [{ tag: FOR_OTHERS, ignore: true }, ...rules])
  }

  override parseSlice(dom: Node, options: ParseOptions = {}): Slice {
    restoreNumbers(dom as Element)
    // Where white space counts, it is plain text or comes from a page of ours. There a break at the end
    // of a line is an empty line below it, which the library would leave out.
    if (options.preserveWhitespace) {
      return super.parseSlice(dom, Object.assign(options, { ruleFromNode: undefined }))
    }
    settleForeignMarkup(dom as Element, {
      isLong: (dom as Element).innerHTML.length > NOTE_PASTE_PAGE_CHARS,
      isForCells: options.context !== undefined && cellAround(options.context) !== null,
      plainText: this.plainText,
    })
    mendMarkup(dom as Element)
    const { content, openEnd, openStart } = super.parseSlice(dom, options)
    const blocks = content.content.map(block => withStandaloneCells(block, shownLocale()))
    return new Slice(Fragment.from(blocks), openStart, openEnd)
  }
}
