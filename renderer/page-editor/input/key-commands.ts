import { splitBlock } from 'prosemirror-commands'
import { GapCursor } from 'prosemirror-gapcursor'
import type { Node, ResolvedPos } from 'prosemirror-model'
import {
  AllSelection,
  type Command,
  type EditorState,
  NodeSelection,
  Selection,
  TextSelection,
} from 'prosemirror-state'
import { CellSelection } from 'prosemirror-tables'
import { isObjectBlock } from '../../../shared/editor/canonical'
import { zelkoraSchema } from '../../../shared/editor/schema/schema'
import { reachOf } from '../core/reach'
import { isEntered } from '../tables/commands/entered-cells'
import { firstLetter, lastTyped } from './letters'
import { isInListContext, isInTableContext } from './list-commands'

// Selects what is around the caret; pressed again, the next larger thing.
export const selectAllScoped: Command = (state, dispatch) => {
  const { selection, doc } = state
  const { $from } = selection
  const { from, to } = reachOf(selection)
  // The browser's own command would leave half of a table at the edges out.
  if (from === 0 && to === doc.content.size) return true
  for (let depth = $from.depth; depth > 0; depth--) {
    const node = $from.node(depth)
    if (!holdsLines(node)) continue
    const whole = TextSelection.between(
      doc.resolve($from.start(depth)),
      doc.resolve($from.end(depth)),
    )
    const isCovered = !selection.empty && from <= whole.from && to >= whole.to
    if (isCovered && !isEntered(selection)) continue
    const isCell = node.type.spec.tableRole?.endsWith('cell')
    // An empty place: there is nothing in it to select. But whoever wants to write into a cell would
    // write over the whole page.
    if (whole.empty && !isCell) continue
    const next = whole.empty ? CellSelection.create(doc, $from.before(depth)) : whole
    dispatch?.(state.tr.setSelection(next).scrollIntoView())
    return true
  }
  dispatch?.(state.tr.setSelection(new AllSelection(doc)))
  return true
}

function holdsLines({ type }: Node): boolean {
  return type.contentMatch.matchType(zelkoraSchema.nodes.paragraph) !== null
}

export const enterOnGapCursor: Command = (state, dispatch) => {
  const { selection, schema } = state
  const { $from } = selection
  const paragraph = schema.nodes.paragraph
  const hasRoom =
    selection instanceof GapCursor &&
    paragraph !== undefined &&
    $from.parent.canReplaceWith($from.index(), $from.index(), paragraph)
  if (!hasRoom) return false
  const tr = state.tr.insert($from.pos, paragraph.create())
  dispatch?.(tr.setSelection(TextSelection.create(tr.doc, $from.pos + 1)).scrollIntoView())
  return true
}

export const enterOnAtomSelection: Command = (state, dispatch) => {
  const { selection, tr } = state
  if (!(selection instanceof NodeSelection && isObjectBlock(selection.node))) return false
  dispatch?.(tr.setSelection(Selection.near(selection.$to, 1)).scrollIntoView())
  return true
}

// Where the selection took the last line with it, there is nothing left to split.
export const splitSelectedBlock: Command = (state, dispatch) => {
  const tr = state.tr.deleteSelection()
  if (state.selection.empty || tr.selection.$from.parent.isTextblock) {
    return splitBlock(state, dispatch)
  }
  dispatch?.(tr.scrollIntoView())
  return true
}

// The first press selects a block, the second deletes it: a picture is never lost to a
// key that was held a moment too long.
export const backspaceOnAtom: Command = selectAtomBeside(-1)
export const deleteOnAtom: Command = selectAtomBeside(1)

function selectAtomBeside(dir: -1 | 1): Command {
  return (state, dispatch) => {
    const { $from, empty } = state.selection
    const edge = dir < 0 ? 0 : $from.parent.content.size
    if (!empty || !$from.parent.isTextblock || $from.parentOffset !== edge) return false
    const beside = dir < 0 ? $from.before() : $from.after()
    const $beside = state.doc.resolve(beside)
    const block = dir < 0 ? $beside.nodeBefore : $beside.nodeAfter
    if (!block || !isObjectBlock(block)) return false
    const start = dir < 0 ? beside - block.nodeSize : beside
    dispatch?.(state.tr.setSelection(NodeSelection.create(state.doc, start)).scrollIntoView())
    return true
  }
}

export const deleteCharBackward: Command = deleteChar(-1)
export const deleteCharForward: Command = deleteChar(1)

function deleteChar(dir: -1 | 1): Command {
  return (state, dispatch) => {
    const { selection } = state
    if (!(selection instanceof TextSelection) || !selection.$cursor) return false
    const { $cursor } = selection
    const { pos } = $cursor
    const neighbour = dir < 0 ? $cursor.nodeBefore : $cursor.nodeAfter
    if (!neighbour) return false
    const text = neighbour.text ?? ''
    const letter = dir < 0 ? lastTyped(text) : firstLetter(text)
    const size = letter.length || neighbour.nodeSize
    const tr = dir < 0 ? state.tr.delete(pos - size, pos) : state.tr.delete(pos, pos + size)
    dispatch?.(tr.scrollIntoView())
    return true
  }
}

export const insertTab: Command = (state, dispatch) => {
  const { selection, tr } = state
  const { $from } = selection
  const isWhole = selection instanceof AllSelection
  const isInLine = selection instanceof TextSelection && $from.parent.isTextblock
  if (!isWhole && !isInLine && !(selection instanceof GapCursor)) return false
  const lines = selectedLines(state)
  if (lines) {
    for (const start of lines) tr.insertText('\t', tr.mapping.map(start))
    // The next press moves them further.
    const { anchor, head } = selection
    const side = anchor < head ? -1 : 1
    const ends = [tr.mapping.map(anchor, side), tr.mapping.map(head, -side)] as const
    if (!isWhole) tr.setSelection(TextSelection.create(tr.doc, ...ends)).scrollIntoView()
    dispatch?.(tr)
  } else if (takesTabs($from)) {
    dispatch?.(tr.insertText('\t').scrollIntoView())
  }
  return true
}

// Taken in any case: the focus stays in the text.
export const outdentTab: Command = (state, dispatch) => {
  const { selection, doc, tr } = state
  if (selection instanceof GapCursor) return true
  const isWhole = selection instanceof AllSelection
  if (!isWhole && !(selection instanceof TextSelection)) return false
  const $cursor = isWhole ? null : selection.$cursor
  const besideCaret = $cursor && takesTabs($cursor) ? [$cursor.pos - 1] : []
  for (const place of selectedLines(state) ?? besideCaret) {
    if (doc.textBetween(place, place + 1) !== '\t') continue
    tr.delete(tr.mapping.map(place), tr.mapping.map(place + 1))
  }
  if (tr.docChanged) dispatch?.(isWhole ? tr : tr.scrollIntoView())
  return true
}

// Where the lines begin that are selected to be moved, not to give way to a tab: several, or a whole one.
// Null: it is a part of a line, or nothing.
function selectedLines({ doc, selection }: EditorState): number[] | null {
  const { from, to, empty } = selection
  const lines: { start: number; end: number }[] = []
  doc.nodesBetween(from, to, (block, pos) => {
    if (!block.isTextblock) return
    let start = pos + 1
    const text = block.textBetween(0, block.content.size, null, ({ type }) =>
      type.name === 'hard_break' ? '\n' : '\ufffc',
    )
    for (const { length } of text.split('\n')) {
      if (start <= to && start + length >= from) lines.push({ start, end: start + length })
      start += length + 1
    }
  })
  const isPart = lines.length === 1 && lines.some(({ start, end }) => start < from || end > to)
  if (empty || isPart) return null
  return lines.flatMap(({ start }) => (start < to && takesTabs(doc.resolve(start)) ? start : []))
}

function takesTabs($pos: ResolvedPos): boolean {
  return !isInListContext($pos) && !isInTableContext($pos)
}

// The browser leaves a page selected that begins with an object, and the next letter takes its
// place.
export function leaveWholePage(dir: -1 | 1): Command {
  return (state, dispatch) =>
    state.selection instanceof AllSelection && (dir < 0 ? ctrlHome : ctrlEnd)(state, dispatch)
}

// A picture that begins the page would be selected, and give way to the next letter.
export const ctrlHome: Command = ({ doc, tr }, dispatch) => {
  const start = Selection.findFrom(doc.resolve(0), 1, true) ?? Selection.atStart(doc)
  dispatch?.(tr.setSelection(start).scrollIntoView())
  return true
}

export const ctrlEnd: Command = (state, dispatch) => {
  dispatch?.(state.tr.setSelection(behindLastBlock(state.doc)).scrollIntoView())
  return true
}

// Where one writes on below all text. A page as it was loaded can end with an object.
export function behindLastBlock(doc: Node): Selection {
  const isObject = doc.lastChild !== null && isObjectBlock(doc.lastChild)
  return isObject ? new GapCursor(doc.resolve(doc.content.size)) : Selection.atEnd(doc)
}
