import { DOMSerializer, type Node } from 'prosemirror-model'
import type { NodeView } from 'prosemirror-view'

let count = 0

// The entry is drawn from the schema. For screen readers its box is called as the text beside it.
export function createChecklistItemView(node: Node): NodeView {
  const { toDOM } = node.type.spec
  if (!toDOM) throw new Error('An item of a checklist has no form')
  const { dom, contentDOM } = DOMSerializer.renderSpec(document, toDOM(node))
  const box = dom instanceof Element ? dom.querySelector('input') : null
  if (contentDOM) {
    contentDOM.id = `checklist-text-${++count}`
    box?.setAttribute('aria-labelledby', contentDOM.id)
  }
  let shown = node
  return {
    dom,
    contentDOM: contentDOM ?? null,
    // Drawn anew, the box would lose the focus to nobody when keys tick it. Used for the entry that somebody
    // has put above, it would take the focus there, and the next key would tick that one.
    update(next) {
      const { attrs, content, type } = next
      if (type !== node.type || !box) return false
      const isPressed = box === document.activeElement || attrs.done !== shown.attrs.done
      if (isPressed && !content.eq(shown.content)) return false
      shown = next
      box.parentElement?.setAttribute('data-done', String(attrs.done))
      box.toggleAttribute('checked', attrs.done)
      box.checked = attrs.done
      return true
    },
    ignoreMutation: ({ target }) => target === box,
  }
}
