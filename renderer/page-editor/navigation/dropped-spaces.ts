import type { Node } from 'prosemirror-model'

// How many spaces before the position a page loses when it is stored: of several in a row all but
// one, and those at both ends of a paragraph.
export function droppedSpaces(doc: Node, pos: number): number {
  let dropped = 0
  doc.nodesBetween(0, pos, (block, start) => {
    if (!block.isTextblock) return true
    const end = pos - start - 1
    dropped += end < block.content.size ? droppedIn(block, end) : droppedInWhole(block)
    return false
  })
  return dropped
}

// They are asked for whenever somebody stops typing, and in a long page only one block is another then.
const known = new WeakMap<Node, number>()

function droppedInWhole(block: Node): number {
  const dropped = known.get(block) ?? droppedIn(block, block.content.size)
  known.set(block, dropped)
  return dropped
}

function droppedIn(block: Node, end: number): number {
  const text = block.textBetween(0, block.content.size, '', ({ type }) =>
    type.name === 'hard_break' ? '\n' : '\ufffc',
  )
  const before = text.slice(0, end)
  const kept = before.replace(/ +/g, ' ').replace(/(^|\n) /g, '$1')
  const isLast = text.slice(before.length).trim() === ''
  return before.length - (isLast ? kept.replace(/ $/, '') : kept).length
}
