import { keymap } from 'prosemirror-keymap'
import type { ResolvedPos } from 'prosemirror-model'
import type { Command, Plugin } from 'prosemirror-state'
import { codeEditorAt } from './registry'
import { isNoteCodePlaceholderDocument } from './source'

// An arrow that comes to a block of code goes on in its text. To the page the block is one
// thing: selected by the arrow, all of it would give way to the next letter.
export function enterCodeBlockPlugin(): Plugin {
  return keymap({
    ArrowUp: enterCode('up', -1),
    ArrowLeft: enterCode('left', -1),
    ArrowDown: enterCode('down', 1),
    ArrowRight: enterCode('right', 1),
  })
}

function enterCode(key: 'up' | 'left' | 'down' | 'right', dir: -1 | 1): Command {
  return ({ selection }, _dispatch, view) => {
    const { $head, empty } = selection
    if (!view || !empty || !$head.parent.isTextblock) return false
    const pos = codeBeside($head, dir)
    if (pos === null || !view.endOfTextblock(key)) return false
    const code = codeEditorAt(view, pos)
    // Collapsed or shown as a drawing, it is one thing indeed.
    if (!code?.dom.checkVisibility()) return false
    const { doc: text } = code.state
    const isAtStart = dir > 0 || isNoteCodePlaceholderDocument(text.toString())
    const anchor = isAtStart ? 0 : text.length
    code.dispatch({ selection: { anchor }, scrollIntoView: true })
    code.focus()
    return true
  }
}

// Out of a list or a quote and into the next one, but not across a table or columns.
function codeBeside($head: ResolvedPos, dir: -1 | 1): number | null {
  const { doc, depth } = $head
  const beside = ($pos: ResolvedPos) => (dir < 0 ? $pos.nodeBefore : $pos.nodeAfter)
  const edgeOf = (depth: number) => doc.resolve(dir < 0 ? $head.before(depth) : $head.after(depth))
  let level = depth
  while (level > 1 && !beside(edgeOf(level)) && !$head.node(level - 1).type.spec.isolating) level--
  let $edge = edgeOf(level)
  let block = beside($edge)
  while (block?.firstChild?.isBlock && !block.type.spec.isolating) {
    $edge = doc.resolve($edge.pos + dir)
    block = beside($edge)
  }
  const isCode = block?.type.name === 'code_block' || block?.type.name === 'html_block'
  if (!block || !isCode) return null
  return dir < 0 ? $edge.pos - block.nodeSize : $edge.pos
}
