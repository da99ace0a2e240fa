import type { Node } from 'prosemirror-model'

// How many spaces before the position a page loses when it is stored: of several in a row all but
// one, and those at both ends of a paragraph.
export function droppedSpaces(doc: Node, pos: number): number {
  let dropped = 0
  doc.nodesBetween(0, pos, (block, start) => {
    if (!block.isTextblock) return true
    const text = block.textBetween(0, block.content.size, '', ({ type }) =>
      type.name === 'hard_break' ? '\n' : '\ufffc',
    )
    const before = text.slice(0, pos - start - 1)
    const kept = before.replace(/ +/g, ' ').replace(/(^|\n) /g, '$1')
    const isLast = text.slice(before.length).trim() === ''
    dropped += before.length - (isLast ? kept.replace(/ $/, '') : kept).length
    return false
  })
  return dropped
}
