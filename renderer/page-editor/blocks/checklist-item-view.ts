import { DOMSerializer, type Node } from 'prosemirror-model'
import type { NodeView } from 'prosemirror-view'

let count = 0

// The entry is drawn from the schema. For screen readers its box is called as the text beside it.
export function createChecklistItemView(node: Node): NodeView {
  const { toDOM } = node.type.spec
  if (!toDOM) throw new Error('An item of a checklist has no form')
  const { dom, contentDOM } = DOMSerializer.renderSpec(document, toDOM(node))
  if (contentDOM && dom instanceof Element) {
    contentDOM.id = `checklist-text-${++count}`
    dom.querySelector('input')?.setAttribute('aria-labelledby', contentDOM.id)
  }
  return { dom, contentDOM: contentDOM ?? null }
}
