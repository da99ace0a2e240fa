/*
 * Marks the only line of a blank page with the placeholder text as an attribute. It is a
 * decoration worked out from the current document, so nothing of it is stored.
 */
import { Plugin } from 'prosemirror-state'
import { Decoration, DecorationSet } from 'prosemirror-view'
import { translateCached } from '../../ui'
import { isBlankDoc } from './document-rules'

// Says on an empty page that one can begin.
export function blankPlaceholderPlugin(): Plugin {
  return new Plugin({
    props: {
      decorations({ doc }) {
        const line = doc.firstChild
        if (!line || !isBlankDoc(doc)) return null
        const attributes = { 'data-placeholder': translateCached('noteEditor.placeholder') }
        return DecorationSet.create(doc, [Decoration.node(0, line.nodeSize, attributes)])
      },
    },
  })
}
