/*
 * Answers whether the stretch between two positions, in either order, touches a block that counts
 * as one thing: `isCrossing` walks the nodes there and hands each to a test, telling it whether
 * that node encloses both ends.
 */
import type { Node, ResolvedPos } from 'prosemirror-model'

// Tables, columns, pictures, code and what is folded can be selected from outside only as a whole.

type Test = (node: Node, isAroundBoth: boolean) => boolean

export function isOneThing({ type, isBlock, isAtom }: Node, isAroundBoth: boolean): boolean {
  return !isAroundBoth && ((isBlock && isAtom) || type.spec.isolating === true)
}

export function isWholeBlockBetween($one: ResolvedPos, $other: ResolvedPos): boolean {
  return isCrossing($one, $other, (node, isAroundBoth) => {
    return isOneThing(node, isAroundBoth) || node.attrs.collapsed === true
  })
}

export function isCrossing(
  { pos: one, doc }: ResolvedPos,
  { pos: other }: ResolvedPos,
  test: Test,
): boolean {
  const [from, to] = [Math.min(one, other), Math.max(one, other)]
  let isFound = false
  doc.nodesBetween(from, to, (node, pos) => {
    // Strict on both sides: an end on the node's own border isn't inside it.
    isFound ||= test(node, pos < from && to < pos + node.nodeSize)
  })
  return isFound
}
