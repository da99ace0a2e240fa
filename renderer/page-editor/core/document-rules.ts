import { GapCursor } from 'prosemirror-gapcursor'
import type { Node, ResolvedPos, Schema } from 'prosemirror-model'
import type { EditorState, Transaction } from 'prosemirror-state'
import { NodeSelection, Selection, TextSelection } from 'prosemirror-state'
import { isObjectBlock } from '../../../shared/editor/canonical'
import { wordAt } from '../../../shared/text/word-at'
import { beforeNextLine } from './whole-lines'

// A page always ends with a paragraph, so that there is a place to write on.

export function emptyParagraph(schema: Schema): Node {
  return schema.node('paragraph')
}

// It may still hold line breaks.
function isEmptyParagraph(node: Node): boolean {
  return node.type.name === 'paragraph' && node.textContent === ''
}

export function strayLineBreak(node: Node): Node | null {
  const only = node.childCount === 1 ? node.firstChild : null
  return isEmptyParagraph(node) && only?.type.name === 'hard_break' ? only : null
}

function isBlankLine(node: Node): boolean {
  return isEmptyParagraph(node) && (node.childCount === 0 || strayLineBreak(node) !== null)
}

export function isBlankDoc(doc: Node): boolean {
  return doc.childCount === 1 && doc.firstChild !== null && isBlankLine(doc.firstChild)
}

export function normalizeDocumentInvariants(doc: Node, schema: Schema): Node | null {
  if (doc.lastChild?.type.name === 'paragraph') return null
  return doc.copy(doc.content.addToEnd(emptyParagraph(schema)))
}

// As it is after the first change. Behind an object the line would be stored, and the page count as
// changed.
export function openedDocument(doc: Node): Node {
  const isWhole = doc.lastChild && isObjectBlock(doc.lastChild)
  return (isWhole ? null : normalizeDocumentInvariants(doc, doc.type.schema)) ?? doc
}

export function appendInvariantNormalization(tr: Transaction): Transaction | null {
  const { doc } = tr
  if (doc.lastChild?.type.name === 'paragraph') return null
  return tr.insert(doc.content.size, emptyParagraph(doc.type.schema))
}

// What is typed into a folded section nobody sees: the caret goes on behind it.
export function leaveFold(tr: Transaction): Transaction | null {
  const { $from, $to } = tr.selection
  const fold = foldAround($from)
  if (fold === null || $to.pos > $from.end(fold)) return null
  const $behind = tr.doc.resolve($from.after(fold))
  const $before = tr.doc.resolve($from.before(fold))
  return tr.setSelection(seenText($behind, 1) ?? seenText($before, -1) ?? new GapCursor($behind))
}

function seenText($pos: ResolvedPos, dir: -1 | 1): Selection | null {
  const found = Selection.findFrom($pos, dir, true)
  const fold = found && foldAround(found.$head)
  if (!found || fold === null) return found
  const edge = dir < 0 ? found.$head.before(fold) : found.$head.after(fold)
  return seenText($pos.doc.resolve(edge), dir)
}

// The depth of the outermost section that hides the place.
function foldAround($pos: ResolvedPos): number | null {
  for (let depth = 1; depth <= $pos.depth; depth++) {
    if ($pos.node(depth).attrs.collapsed) return depth
  }
  return null
}

// After an atom block was inserted it is selected as a whole; people go on writing
// behind it.
export function replaceNodeSelectionWithCaret(tr: Transaction): Transaction {
  const { selection } = tr
  if (!('node' in selection)) return tr
  const after = Selection.findFrom(selection.$to, 1, true)
  if (after) return tr.setSelection(after)
  const { $to, $from } = selection
  const paragraph = tr.doc.type.schema.nodes.paragraph
  if (paragraph && $to.parent.canReplaceWith($to.index(), $to.index(), paragraph)) {
    tr.insert($to.pos, paragraph.create())
    return tr.setSelection(TextSelection.create(tr.doc, $to.pos + 1))
  }
  const before = Selection.findFrom($from, -1, true)
  return before ? tr.setSelection(before) : tr
}

// Behind a new block. In a cell or a list item one writes on there, not in the next one.
// `onOwnLine`: nor in front of what stands below.
export function setCaretBehind(tr: Transaction, pos: number, onOwnLine = false): Transaction {
  const $pos = tr.doc.resolve(pos)
  const line = emptyParagraph(tr.doc.type.schema)
  const { nodeAfter } = $pos
  const isNeeded = nodeAfter === null || (onOwnLine && !isBlankLine(nodeAfter))
  if (
    isNeeded &&
    !$pos.parent.isTextblock &&
    $pos.parent.canReplaceWith($pos.index(), $pos.index(), line.type)
  ) {
    tr.insert(pos, line)
  }
  return replaceNodeSelectionWithCaret(tr.setSelection(Selection.near(tr.doc.resolve(pos), 1)))
}

// Neither end joins the other, nor leaves the blocks that it stands in.
export function deleteApart(
  tr: Transaction,
  $from: ResolvedPos,
  $to: ResolvedPos,
  end = beforeNextLine($from, $to),
): void {
  const block = $from.sharedDepth($to.pos) + 1
  if ($from.depth < block) tr.delete($from.pos, end)
  else tr.delete($from.after(block), end).delete($from.pos, $from.end(block))
}

// The nearer end of a word: whatever is dropped on one doesn't tear it apart.
export function besideWord(doc: Node, pos: number): number {
  const { parent, parentOffset } = doc.resolve(pos)
  if (!parent.isTextblock) return pos
  const word = wordAt(parent.textBetween(0, parent.content.size, null, ' '), parentOffset)
  if (!word) return pos
  const before = parentOffset - word.start
  const after = word.end - parentOffset
  return before < after ? pos - before : pos + after
}

// What has neither an object in it nor a title can become a text without a loss of words.
export function holdsOnlyText(doc: Node, from: number, to: number): boolean {
  let isText = true
  doc.nodesBetween(from, to, ({ attrs, isBlock, isLeaf }, pos) => {
    isText &&= !(isBlock && isLeaf) && !(from <= pos && attrs.title)
    return isText
  })
  return isText
}

// Whether the caret comes to a text at the near end of a block: in a list or a quote it does.
export function beginsWithText(block: Node | null, dir: -1 | 1): boolean {
  let node = block
  while (node && !node.isTextblock) {
    if (node.type.spec.isolating || node.attrs.collapsed) return false
    node = dir < 0 ? node.lastChild : node.firstChild
  }
  return node !== null
}

// Where a press at one side of the text puts the caret. A block that is one thing would be selected
// there, and gone with the next Backspace, and what is folded nobody sees: it comes beside them.
export function caretBeside(doc: Node, pos: number, side: -1 | 1): Selection {
  const near = Selection.near(doc.resolve(pos), side < 0 ? 1 : -1)
  const { $from, $to } = near
  const fold = foldAround($from)
  if (fold === null && !(near instanceof NodeSelection)) return near
  const [start, end] =
    fold === null ? [$from.pos, $to.pos] : [$from.before(fold), $from.after(fold)]
  const $beside = doc.resolve(side < 0 ? start : end)
  const isText = beginsWithText(side < 0 ? $beside.nodeBefore : $beside.nodeAfter, side)
  return isText ? Selection.near($beside, side) : new GapCursor($beside)
}

// The caret on the line before or after a block; a line is made where there is none.
export function lineBesideBlockTr(
  state: EditorState,
  blockPos: number,
  dir: -1 | 1,
): Transaction | null {
  const block = state.doc.nodeAt(blockPos)
  if (!block) return null
  const target = dir < 0 ? blockPos : blockPos + block.nodeSize
  const $target = state.doc.resolve(target)
  const sibling = dir < 0 ? $target.nodeBefore : $target.nodeAfter
  const { tr } = state
  if (beginsWithText(sibling, dir)) {
    return tr.setSelection(Selection.near($target, dir)).scrollIntoView()
  }
  const paragraph = state.schema.nodes.paragraph
  if (!paragraph || !$target.parent.canReplaceWith($target.index(), $target.index(), paragraph)) {
    return null
  }
  tr.insert(target, paragraph.create())
  return tr.setSelection(Selection.near(tr.doc.resolve(target + 1))).scrollIntoView()
}
