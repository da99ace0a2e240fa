import { type Command, Selection, type Transaction } from 'prosemirror-state'

// Of a line that is split both parts would keep the id that links lead to. It stays with the text.
export function keepAnchorOnce(command: Command): Command {
  return (state, dispatch, view) =>
    command(state, dispatch && (tr => dispatch(withOneAnchor(tr))), view)
}

function withOneAnchor(tr: Transaction): Transaction {
  const { $from } = tr.selection
  const { anchorId } = $from.parent.attrs
  const above = anchorId && Selection.findFrom(tr.doc.resolve($from.before()), -1, true)?.$from
  if (!above || above.parent.attrs.anchorId !== anchorId) return tr
  const isAboveText = above.parent.content.size === 0 && $from.parent.content.size > 0
  return tr.setNodeAttribute((isAboveText ? above : $from).before(), 'anchorId', null)
}
