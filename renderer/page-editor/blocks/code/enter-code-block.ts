import { keymap } from 'prosemirror-keymap'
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
  return ({ selection, doc }, _dispatch, view) => {
    const { $head, empty } = selection
    if (!view || !empty || !$head.parent.isTextblock) return false
    const edge = dir < 0 ? $head.before() : $head.after()
    const $edge = doc.resolve(edge)
    const block = dir < 0 ? $edge.nodeBefore : $edge.nodeAfter
    const isCode = block?.type.name === 'code_block' || block?.type.name === 'html_block'
    if (!isCode || !view.endOfTextblock(key)) return false
    const code = codeEditorAt(view, dir < 0 ? edge - block.nodeSize : edge)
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
