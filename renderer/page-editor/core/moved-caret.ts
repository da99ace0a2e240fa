import type { Node } from 'prosemirror-model'
import { type Selection, TextSelection } from 'prosemirror-state'

// Somebody else has moved the line in which the caret stood: it goes along. Null: it did, or nobody
// can tell the line from another one.
export function movedCaret(left: Selection, now: Selection): Selection | null {
  const { $head, empty } = left
  const text = $head.parent.textContent.trimEnd()
  const { doc, parent } = now.$head
  if (!(left instanceof TextSelection) || !empty || text === '') return null
  if (parent.textContent.trimEnd() === text) return null
  const [start, ...others] = linesWith(doc, text)
  if (start === undefined || others.length + linesWith($head.doc, text).length > 1) return null
  const end = doc.resolve(start).end()
  return TextSelection.create(doc, Math.min(start + $head.parentOffset, end))
}

function linesWith(doc: Node, text: string): number[] {
  const starts: number[] = []
  doc.descendants((node, pos) => {
    if (node.isTextblock && node.textContent.trimEnd() === text) starts.push(pos + 1)
    return !node.isTextblock
  })
  return starts
}
