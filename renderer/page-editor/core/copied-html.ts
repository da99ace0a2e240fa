import { type DOMOutputSpec, DOMSerializer } from 'prosemirror-model'
import { zelkoraSchema } from '../../../shared/editor/schema/schema'
import { KEPT_STYLE } from '../../../shared/text/kept-blanks'

// What is copied, for other programs: they would join the blanks that are seen here, and know the
// letters of a list by `type` alone.
export const copiedHtml = new DOMSerializer(
  {
    ...DOMSerializer.nodesFromSchema(zelkoraSchema),
    // A text is its own form; the library's types don't say so.
    text: ({ text = '' }) =>
      /\t| {2}/.test(text)
        ? ['span', { style: KEPT_STYLE }, text]
        : (text as unknown as DOMOutputSpec),
    ordered_list: ({ attrs: { order, letters } }) => [
      'ol',
      {
        start: order === 1 ? null : String(order),
        type: /^[ai]/i.exec(letters)?.[0],
        'data-letters': letters,
      },
      0,
    ],
  },
  DOMSerializer.marksFromSchema(zelkoraSchema),
)
