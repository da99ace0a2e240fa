import { Fragment, type Node, type ResolvedPos, Slice } from 'prosemirror-model'
import { Selection, type Transaction } from 'prosemirror-state'
import { ReplaceAroundStep, type Transform } from 'prosemirror-transform'
import { zelkoraSchema } from '../../shared/editor/schema/schema'
import { beginsWithText, setCaretBehind } from './core/document-rules'
import type { Reach } from './core/reach'
import { isList, joinAlike, partOf } from './list-kinds'

// Whatever comes into a page finds its place here. What begins open is words: they go on in those beside them.
// Whole lines and blocks begin closed: they take the place of an empty line, stand above words that they are put
// in front of, and below those that they are put behind. Their end is open when they were copied with it.

// Answers where it stands then.
export function putLines(tr: Transform, pos: number, piece: Slice): Reach {
  const $pos = tr.doc.resolve(pos)
  const { parent, parentOffset } = $pos
  const isInWords = parent.isTextblock && parent.content.size > 0
  const words = parent.isTextblock && wordsOf(piece)
  if (words && joinsAt($pos, words, piece)) {
    tr.replaceWith(pos, pos, words.content)
    return { from: pos, to: pos + words.content.size }
  }
  const isOpen = isInWords && piece.openStart > 0
  // In front of a line the first one keeps its form.
  const isAlike = parentOffset > 0 || piece.content.firstChild?.sameMarkup(parent)
  const goingOn = isOpen && isAlike && fitOpen($pos, piece)
  if (goingOn) {
    const ends: number[] = []
    const change = tr.replace(pos, pos, goingOn).mapping.maps.at(-1)
    change?.forEach((_from, _to, _start, end) => {
      ends.push(end)
    })
    // A second one ends behind the rest of the line, where that moves to the last words.
    return { from: pos, to: ends[0] ?? pos }
  }
  // Lines come without a frame or quote that they are in already.
  let depth = lineDepth($pos) - 1
  while (isListPart($pos.node(depth))) depth -= 1
  const isIn = (block: Node) => !isList(block) && block.sameMarkup($pos.node(depth))
  const blocks = closed(piece).content.flatMap(block => (isIn(block) ? block.children : block))
  return putBlocks(tr, pos, blocks)
}

// One writes on behind it.
export function putAndGoOn(tr: Transaction, pos: number, piece: Slice): Transaction {
  const $pos = tr.doc.resolve(pos)
  const below = tr.doc.content.size - $pos.end()
  const { to } = putLines(tr, pos, piece)
  // The rest of the line stands behind it.
  const isSplit = $pos.parent.isTextblock && to < tr.doc.content.size - below
  const hasEnd = piece.openStart === 0 && piece.openEnd > 0
  const { depth, nodeAfter, nodeBefore } = tr.doc.resolve(to)
  const isLast =
    depth === 0 && (!nodeAfter || (nodeAfter === tr.doc.lastChild && isEmpty(nodeAfter)))
  if (!hasEnd || !isLast) return goOnBehind(tr, to, !isSplit)
  // Lines that came with their end are followed by a new one where the page ends.
  const list = nodeBefore && isList(nodeBefore) ? nodeBefore.type : null
  const point = list?.contentMatch.defaultType?.createAndFill()
  if (!point) return setCaretBehind(tr, to).scrollIntoView()
  tr.insert(to - 1, point)
  return tr.setSelection(Selection.near(tr.doc.resolve(to))).scrollIntoView()
}

function isEmpty({ isTextblock, childCount }: Node): boolean {
  return isTextblock && childCount === 0
}

function joinsAt($pos: ResolvedPos, words: Node, piece: Slice): boolean {
  const { parent } = $pos
  // A task has a single line.
  if (parent.type.name === 'checklist_item' && words.children.some(isBreak)) return false
  // Some take their form along into an empty line, where that can be.
  const hasNoForm = words === piece.content.firstChild && isPlain(words)
  if (parent.content.size > 0 || hasNoForm) return true
  return fitInto($pos.node(lineDepth($pos) - 1), closed(piece).content).length === 0
}

export function goOnBehind(tr: Transaction, to: number, onOwnLine = true): Transaction {
  const $end = tr.doc.resolve(to)
  const { nodeBefore } = $end
  const isText = beginsWithText(nodeBefore, -1)
  // Below a picture in the last point, and not in the next one.
  if (!isText && nodeBefore && isListPart(nodeBefore)) return goOnBehind(tr, to - 1, onOwnLine)
  if (isText) tr.setSelection(Selection.near($end, -1))
  else setCaretBehind(tr, to, onOwnLine)
  return tr.scrollIntoView()
}

// The only line, if both ends are open, and it isn't that of a callout or section.
export function wordsOf({ content, openStart, openEnd }: Slice): Node | null {
  const only = content.childCount === 1 ? content.firstChild : null
  if (!only || isFrame(only) || openStart === 0 || openEnd === 0) return null
  return only.isTextblock ? only : wordsOf(new Slice(only.content, openStart - 1, openEnd - 1))
}

export function asWords(content: Fragment): Slice {
  return new Slice(Fragment.from(zelkoraSchema.node('paragraph', null, content)), 1, 1)
}

function isPlain({ type, attrs }: Node): boolean {
  return type.name === 'paragraph' && !attrs.align
}

// Its content as blocks of their own.
export function closed({ content, openStart, openEnd }: Slice): Fragment {
  const lines = openStart > 0 ? withoutLineEnd(content, openEnd) : content
  return wholePoints(lines.size > 0 ? lines : content)
}

// An empty line at an open end is the end of the line above it.
function withoutLineEnd(content: Fragment, open: number): Fragment {
  const last = open > 0 ? content.lastChild : null
  if (!last || isFrame(last)) return content
  const inner = withoutLineEnd(last.content, open - 1)
  return inner.size > 0
    ? content.replaceChild(content.childCount - 1, last.copy(inner))
    : content.cut(0, content.size - last.nodeSize)
}

// A selection can begin below the words of a point: that is none, then. Tasks there stay a list of their own.
function wholePoints(blocks: Fragment): Fragment {
  const { firstChild: list } = blocks
  const point = list?.firstChild
  if (!point) return blocks
  const below = blocks.cut(list.nodeSize)
  const others = list.content.cut(point.nodeSize)
  const withList = (content: Fragment) => Fragment.from(list.copy(content)).append(below)
  if (list.type.name === 'blockquote') return withList(wholePoints(list.content))
  if (point.type.name !== 'list_item') return blocks
  const inner = point.childCount === 1 ? point.firstChild : null
  if (!inner || !isList(inner)) {
    return withList(Fragment.from(point.type.createAndFill(null, point.content)).append(others))
  }
  if (inner.type.name !== 'checklist') return wholePoints(withList(inner.content.append(others)))
  return Fragment.from(inner).append(others.size > 0 ? withList(others) : below)
}

// The line, or the point of a list that it is the first line of. Behind its words come those below it.
function lineDepth($pos: ResolvedPos): number {
  const { depth, parent, parentOffset } = $pos
  if (!parent.isTextblock) return depth + 1
  const point = $pos.node(-1)
  const isFirst = point.type.name === 'list_item' && $pos.index(-1) === 0
  return isFirst && (parentOffset === 0 || !point.children.some(isList)) ? depth - 1 : depth
}

// Null: there it can't go on in the words.
function fitOpen($pos: ResolvedPos, piece: Slice): Slice | null {
  const depth = lineDepth($pos)
  const around = $pos.node(depth - 1)
  const blocks = wholePoints(piece.content).content
  if (listsAbove(around, $pos.indexAfter(depth - 1), blocks) > 0) return piece
  const fitting = fitInto(around, blocks)
  if (fitting.length < blocks.length || fitting.at(-1)?.length === 0) return null
  if (!isList(around) && !isFrame(around)) return piece
  const open = $pos.depth - depth + 1
  return new Slice(Fragment.from(fitting.flat()), open, open)
}

export function putBlocks(tr: Transform, pos: number, blocks: readonly Node[]): Reach {
  const $pos = tr.doc.resolve(pos)
  const { parent, parentOffset } = $pos
  if (!parent.isTextblock) return place(tr, { from: pos, to: pos }, blocks)
  const { size } = parent.content
  const same = depthOfSame($pos, blocks)
  if (same) return place(tr, { from: $pos.after(same), to: $pos.after(same) }, blocks)
  const isInPoint = parentOffset > 0 && $pos.node(-1).type.name === 'list_item'
  // Behind its words a point holds whatever is none itself.
  const isHeld = isInPoint && fitInto($pos.node(-2), blocks).length === 0
  const depth = isHeld ? $pos.depth : lineDepth($pos)
  const [before, after] = [$pos.before(depth), $pos.after(depth)]
  if (size === 0 && $pos.node(depth).childCount > 1) return putAbovePoints(tr, before, blocks)
  const around = $pos.node(depth - 1)
  const isLeaving = isFrame(around) && fitInto(around, blocks).length === 0
  if (parentOffset > 0 && parentOffset < size && !isLeaving) {
    const levels = $pos.depth - depth + 1
    const between = tr.split(pos, levels).mapping.map(pos, -1) + levels
    return place(tr, { from: between, to: between }, blocks)
  }
  const from = parentOffset === 0 ? before : after
  return place(tr, { from, to: size === 0 ? after : from }, blocks)
}

// Points that are pasted again stand behind themselves, not among those below their last one. So do those that
// come behind the last line of another one, as below its picture.
function depthOfSame($pos: ResolvedPos, blocks: readonly Node[]): number | undefined {
  const point = blocks.at(-1)?.lastChild
  const endsHere = (depth: number) => $pos.end(depth) - $pos.pos === $pos.depth - depth
  const depths = Array.from({ length: lineDepth($pos) - 1 }, (_, index) => index + 1)
  const isNext = (depth: number) =>
    depth === $pos.depth - 1 && blocks.every(({ type }) => type === $pos.node(depth - 1).type)
  return depths.find(depth => endsHere(depth) && (point?.eq($pos.node(depth)) || isNext(depth)))
}

// In place of the empty line of a point that has others below it: the last one that comes gets those.
function putAbovePoints(tr: Transform, pos: number, blocks: readonly Node[]): Reach {
  const count = tr.steps.length
  const { from, to } = place(tr, { from: pos, to: pos }, blocks)
  const { nodeBefore, nodeAfter } = tr.doc.resolve(to)
  if (nodeBefore?.type !== nodeAfter?.type) {
    liftPoints(tr, tr.mapping.slice(count).map(pos + 3))
    return { from, to }
  }
  tr.join(to).delete(to - 1, to + 1)
  return { from, to: to - 1 }
}

// Those below an empty point take its place. `pos`: where their list begins. False: there are none.
export function liftPoints(tr: Transform, pos: number): boolean {
  const $pos = tr.doc.resolve(pos)
  const { parent, nodeBefore, nodeAfter } = $pos
  const isBelowEmpty = parent.childCount === 2 && nodeBefore && isEmpty(nodeBefore)
  if (!isBelowEmpty || nodeAfter?.firstChild?.type !== parent.type) return false
  const [start, end] = [$pos.before(), $pos.after()]
  // Where no other point is left, they keep their own signs.
  const own = $pos.node(-1).childCount === 1 ? 1 : 0
  const [first, last] = [pos + 1 - own, end - 2 + own]
  tr.step(new ReplaceAroundStep(start - own, end + own, first, last, Slice.empty, 0))
  return true
}

// Between other lines. From the first block on that what these are in can't hold, they come below that, and
// part a list. What they leave with nothing but an empty line goes, if it has no title.
function place(tr: Transform, { from, to }: Reach, blocks: readonly Node[]): Reach {
  const $from = tr.doc.resolve(from)
  const { parent, depth, nodeBefore } = $from
  // A picture or table between points belongs to the one above.
  if (nodeBefore?.type.name === 'list_item' && blocks.findIndex(isObject) === 0) {
    return place(tr.delete(from, to), { from: from - 1, to: from - 1 }, blocks)
  }
  const [first, last] = [$from.index(), tr.doc.resolve(to).index()]
  const lists = listsAbove(parent, last, blocks)
  const fitting = fitInto(parent, lists > 0 ? blocks.slice(0, lists) : blocks)
  const lines = Fragment.from(fitting.flat())
  if (depth === 0 || (lines.size > 0 && parent.canReplace(first, last, lines))) {
    tr.replaceWith(from, to, lines)
    const end = from + lines.size + (lists > 0 ? 1 : 0)
    const others = blocks.slice(fitting.length)
    return {
      from,
      to: others.length > 0 ? place(tr, { from: end, to: end }, others).to : end,
    }
  }
  const start = $from.before()
  const isAll = first === 0 && last === parent.childCount
  if (isAll && !parent.attrs.title) {
    return place(tr, { from: start, to: $from.after() }, blocks)
  }
  if (!isAll) tr.delete(from, to)
  // Split, so that carets in its other points stay there.
  const isParted = isList(parent) && first > 0 && last < parent.childCount
  // In place of a point, tasks count as one. A heading doesn't.
  const next = blocks.some(isList) ? last : first
  if (isParted) tr.split(from, 1, [partOf(parent, next, parent.childCount)])
  const beside = isList(parent) && first === 0 ? start : tr.doc.resolve(from).after()
  const reach = place(tr, { from: beside, to: beside }, blocks)
  const count = tr.steps.length
  joinAlike(tr, reach.from, reach.to)
  const joined = tr.mapping.slice(count)
  return { from: joined.map(reach.from), to: joined.map(reach.to) }
}

// What stood below points does so behind the last one of a list, too. How many lists come before that.
function listsAbove(around: Node, end: number, blocks: readonly Node[]): number {
  const isEnd = isList(around) && end === around.childCount && blocks.findIndex(isList) === 0
  return isEnd ? blocks.findIndex(block => !isList(block) && !isEmpty(block)) : 0
}

// Among tasks lines are tasks, in a list points, in a callout or section text. It ends at the first block that
// can't be there.
function fitInto(around: Node, blocks: readonly Node[]): (readonly Node[])[] {
  if (!isList(around)) {
    const isText = blocks.every(({ type }) => type.name === 'paragraph')
    const isHeld = !isFrame(around) || (isText && !around.attrs.collapsed)
    return isHeld ? blocks.map(block => [block]) : []
  }
  // Empty lines are left out below, unless there is nothing else.
  const empty = around.type.contentMatch.defaultType?.createAndFill()
  if (empty && blocks.every(isEmpty)) return blocks.map(() => [empty])
  const points = blocks.map(around.type.name === 'checklist' ? tasksOf : pointsOf)
  const end = points.indexOf(null)
  return points.slice(0, end < 0 ? points.length : end).map(each => each ?? [])
}

function pointsOf(block: Node, _at: number, blocks: readonly Node[]): readonly Node[] | null {
  if (block.type.name === 'list_item') return [block]
  if (isList(block)) {
    // Those of several kinds stay lists of their own.
    const isAlike = blocks.every(each => !isList(each) || each.type === block.type)
    return isAlike && block.type.name !== 'checklist' ? block.children : null
  }
  if (block.type.name !== 'paragraph') return null
  return block.content.size > 0 ? [zelkoraSchema.node('list_item', null, block)] : []
}

function tasksOf(block: Node): readonly Node[] | null {
  if (block.type.name === 'checklist_item') return [block]
  if (block.type.name === 'paragraph') {
    return linesOf(block).flatMap(line => {
      const task = zelkoraSchema.node('checklist_item', null, line)
      return task.textContent.trim() === '' ? [] : task
    })
  }
  const inner = /list(?:_item)?$/.test(block.type.name) ? block.children.map(tasksOf) : [null]
  return inner.includes(null) ? null : inner.flatMap(each => each ?? [])
}

function linesOf({ children }: Node): Node[][] {
  const lines: Node[][] = [[]]
  for (const node of children) {
    if (isBreak(node)) lines.push([])
    else lines.at(-1)?.push(node)
  }
  return lines
}

function isObject(block: Node): boolean {
  return !block.isTextblock && !isListPart(block)
}

// A list or one of its points.
function isListPart({ type }: Node): boolean {
  return type.name.includes('list')
}

function isBreak({ type }: Node): boolean {
  return type.name === 'hard_break'
}

function isFrame({ type }: Node): boolean {
  return type.spec.traits?.isFrame === true
}
