import type { Node } from 'prosemirror-model'
import { NodeSelection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { placeBehind } from '../../workspace'
import { codeEditorAt } from '../blocks/code/registry'
import { caretBeside } from '../core/document-rules'
import { writeUnstored } from '../navigation/unstored'
import { readBlockText } from '../search/block-texts'

// The caret of a page in words, for when the page is shown as plain text or was it before.

interface Line {
  // Of its first letter. A text that a block keeps for itself has a single place.
  start: number
  text: string
  isApart: boolean
}

function linesOf(doc: Node): Line[] {
  const lines: Line[] = []
  doc.descendants((node, pos) => {
    const own = readBlockText(node)
    if (own) lines.push({ start: pos, text: own.text, isApart: true })
    if (!node.isTextblock) return true
    // A letter for each position.
    const text = node.textBetween(0, node.content.size, null, leaf =>
      leaf.type.name === 'hard_break' ? '\n' : '\ufffc',
    )
    lines.push({ start: pos + 1, text, isApart: false })
    return false
  })
  return lines
}

export function textBeforeCaret(view: EditorView): string {
  const { doc, selection } = view.state
  const caret = selection.head
  const code = selection instanceof NodeSelection ? codeEditorAt(view, selection.from) : null
  return linesOf(doc)
    .filter(({ start }) => start <= (code ? selection.from : caret))
    .map(({ start, text, isApart }) => {
      if (!isApart) return text.slice(0, caret - start)
      return code && start === selection.from ? text.slice(0, code.state.selection.main.head) : text
    })
    .join('\n')
}

export function setCaretBehind(view: EditorView, before: string): void {
  if (view.isDestroyed) return
  const { doc, tr } = view.state
  const lines = linesOf(doc)
  const { place, lost } = placeBehind(lines.map(({ text }) => text).join('\n'), before)
  let left = place
  for (const { start, text, isApart } of lines) {
    if (left <= text.length) {
      const block = isApart ? doc.nodeAt(start) : null
      const inLine = block?.isAtom ? block.nodeSize : 1
      const caret = caretBeside(doc, start + (block ? inLine : left), 1)
      // Of Markdown an empty line only ends the paragraph.
      const unstored = lost.includes('\n') ? '\n' : lost
      view.dispatch(writeUnstored(tr.setSelection(caret), unstored).scrollIntoView())
      return
    }
    left -= text.length + 1
  }
}
