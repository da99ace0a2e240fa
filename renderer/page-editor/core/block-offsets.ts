/*
 * Converts between top-level blocks with a letter count and positions in the document. Both
 * functions need a page with at least one block.
 */
import type { Node } from 'prosemirror-model'
import { isAtomBlockType, isTextBlockType } from '../../../shared/editor/canonical'

// A place in the page by its block and letter.
export interface BlockOffset {
  blockIndex: number
  charOffset: number
}

export function blockOffsetToPos(doc: Node, { blockIndex, charOffset }: BlockOffset): number {
  const index = Math.min(doc.childCount - 1, Math.max(0, blockIndex))
  let start = 0
  // Behind a paragraph "abc" of size 5, letter 2 of the next block is at 5 + 1 + 2 = 8.
  for (let before = 0; before < index; before++) start += doc.child(before).nodeSize
  const block = doc.child(index)
  if (!isTextBlockType(block.type.name)) return start + 1
  return start + 1 + Math.min(charOffset, block.textContent.length)
}

// The end of the page's last text.
export function endBlockOffset(doc: Node): BlockOffset {
  const last = doc.childCount - 1
  const at = (blockIndex: number) => ({
    blockIndex,
    charOffset: doc.child(blockIndex).textContent.length,
  })
  if (!isAtomBlockType(doc.child(last).type.name)) return at(last)
  // An atom has no text to end in, so the line before it serves, if there is one.
  const hasLineBefore = last > 0 && isTextBlockType(doc.child(last - 1).type.name)
  return hasLineBefore ? at(last - 1) : { blockIndex: last, charOffset: 0 }
}
