import { type Attrs, Fragment, type Node, type NodeType } from 'prosemirror-model'
import type { MessageKey } from '../../../shared/messages'

// The assistant wants something that would damage the page. The user reads why it isn't done.
export class Unwritable extends Error {
  constructor(readonly key: MessageKey) {
    super(key)
  }
}

// A block with this content. What it can't hold stands behind it.
export function fitted(type: NodeType, attrs: Attrs, content: readonly Node[]): Node[] {
  const whole = type.createAndFill(attrs, Fragment.from([...content]))
  if (whole) return [whole]
  const end = content.findIndex(node => !type.contentMatch.matchType(node.type))
  const first = type.createAndFill(attrs, Fragment.from(content.slice(0, end)))
  return first ? [first, ...content.slice(end)] : [...content]
}
