import { Fragment, type ResolvedPos, Slice } from 'prosemirror-model'
import {
  type EditorState,
  NodeSelection,
  Plugin,
  Selection,
  TextSelection,
  type Transaction,
} from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { zelkoraSchema } from '../../../shared/editor/schema/schema'
import { deleteAcrossCells, reachOverBlocks } from '../blocks/layout/layout-cells'
import { deleteApart, deleteUpToLine, splitsLine } from '../core/document-rules'
import { PASTE_ROOM_TR } from '../core/transaction-metas'
import { endsAtNextLine } from '../core/whole-lines'
import { isList } from '../list-kinds'
import { closed, goOnBehind, putLines, wordsOf } from '../put-lines'
import { withoutCutFrames } from './cut-frames'
import { typeOver } from './type-over-blocks'

// Whatever replaces a selection leaves the cells of a layout that it cuts where they are, and the
// section that it begins in, whose title isn't selected.
export function acrossCellsPlugin(): Plugin {
  return new Plugin({
    props: {
      transformCopied(slice, { state }) {
        const { selection } = state
        const isText = isPartOfLine(selection) || isInFrame(selection)
        const lines = isText ? asFrameLines(slice) : blocksAlone(slice, selection)
        const copied = outOfBlocks(
          lines ?? withoutCutFrames(slice, selection, () => deleteSelected(state)),
        )
        if (areWholeLines(selection)) return new Slice(closed(copied), 0, 0)
        const { childCount, firstChild } = copied.content
        return childCount === 1 && firstChild?.isTextblock
          ? new Slice(copied.content, 1, 1)
          : copied
      },
      handleKeyDown(view, { key, ctrlKey, metaKey }) {
        if (key === 'Enter') {
          // With these, it makes a line beside the selection.
          const tr = ctrlKey || metaKey ? null : deleteForWords(view.state)
          // Behind words that are left, it goes on as it does at any caret.
          const isDone = tr?.selection.$from.parentOffset === 0
          if (tr) replaceSelected(view, tr.setMeta(PASTE_ROOM_TR, !isDone))
          return isDone
        }
        const isDelete = key === 'Backspace' || key === 'Delete'
        return isDelete && clear(view, deleteAcrossFrames(view.state))
      },
      handleTextInput(view, _from, _to, text) {
        const tr = deleteForWords(view.state)
        if (!tr) return false
        // Apart from the letter, which can then become a pair of quotes, say.
        replaceSelected(view, tr.setMeta(PASTE_ROOM_TR, true))
        typeOver(view, text)
        return true
      },
      handleDOMEvents: {
        cut(view, event) {
          const { state } = view
          const tr = deleteAcrossFrames(state)
          if (!tr || !event.clipboardData) return false
          const { dom, text } = view.serializeForClipboard(state.selection.content())
          event.preventDefault()
          event.clipboardData.clearData()
          event.clipboardData.setData('text/html', dom.innerHTML)
          event.clipboardData.setData('text/plain', text)
          replaceSelected(view, tr.setMeta('uiEvent', 'cut'))
          return true
        },
      },
    },
  })
}

// In place of what is selected, and with the caret behind it.
export function putOver(state: EditorState, piece: Slice): Transaction {
  const tr = emptySelected(state)
  const { $from } = tr.selection
  const isSplit = splitsLine($from)
  // A task that gets other words gets no other tick.
  const isTask = !state.selection.empty && $from.parent.type.name === 'checklist_item'
  const words = isTask && wordsOf(piece)
  const coming = words
    ? new Slice(Fragment.from(zelkoraSchema.node('paragraph', null, words.content)), 1, 1)
    : piece
  return goOnBehind(tr, putLines(tr, $from.pos, coming), !isSplit)
}

// Leaves an empty line where whole ones or a block stood.
function emptySelected(state: EditorState): Transaction {
  const { selection, tr } = state
  const cleared = deleteForWords(state)
  if (cleared) return cleared
  const { $from, $to, from, to } = selection
  if (selection instanceof TextSelection) {
    if (areWholeLines(selection)) deleteApart(tr, $from, $to, behindLines($from, $to))
    else tr.delete(from, to)
    return tr.setSelection(TextSelection.create(tr.doc, from))
  }
  const line =
    selection instanceof NodeSelection &&
    $from.parent.contentMatchAt($from.index()).defaultType?.createAndFill()
  if (!line) return tr.deleteSelection()
  return tr.replaceWith(from, to, line).setSelection(Selection.near(tr.doc.resolve(from), 1))
}

// Behind the last line, and all that ends with it.
function behindLines($from: ResolvedPos, $to: ResolvedPos): number {
  const block = $from.sharedDepth($to.pos) + 1
  let end = $to.pos
  for (let { depth } = $to; depth >= block && end === $to.end(depth); depth--)
    end = $to.after(depth)
  return end
}

// Without the lines that it leaves, too.
export function deleteSelected(state: EditorState, selected = state.selection): Transaction {
  if (selected === state.selection) return deleteAcrossFrames(state) ?? state.tr.deleteSelection()
  const { tr } = state
  selected.replace(tr)
  return tr
}

// Lines bring nothing along that both ends of the selection are in, but the list that they are points of.
function outOfBlocks(slice: Slice): Slice {
  const { openStart, openEnd } = slice
  let [lines, { content }] = [slice, slice]
  for (let depth = 1; depth < Math.min(openStart, openEnd) && content.childCount === 1; depth++) {
    const around = content.child(0)
    const isPoint = around.type.name === 'list_item' && around.firstChild?.isTextblock
    const isPart = isList(around) || isPoint || around.type.spec.traits?.isGrid
    content = around.content
    if (!isPart) lines = new Slice(content, openStart - depth, openEnd - depth)
  }
  return lines
}

// More than words within one: several from their beginning to their end, or up to the next one.
function areWholeLines(selection: Selection): boolean {
  const { $from, $to } = selection
  const isToEnd = $to.parent.isTextblock && $to.parentOffset === $to.parent.content.size
  return (
    endsAtNextLine(selection) || ($from.parentOffset === 0 && isToEnd && !$from.sameParent($to))
  )
}

// Without the ends of the lines that they were selected from. Null: more is selected, or something else dragged.
function blocksAlone(slice: Slice, selection: Selection): Slice | null {
  const { from, to } = reachOverBlocks(selection)
  const { doc } = selection.$from
  const isAlone = selection.from < from && to < selection.to && slice.eq(selection.content())
  return isAlone && doc.resolve(from).sameParent(doc.resolve(to)) ? doc.slice(from, to, true) : null
}

// Its words alone are copied: the form belongs to the whole line.
function isPartOfLine({ $from, $to }: Selection): boolean {
  const { isTextblock, content } = $from.parent
  return isTextblock && $from.sameParent($to) && $to.pos - $from.pos < content.size
}

function isInFrame({ $from, to }: Selection): boolean {
  const frame = frameAround($from)
  return frame > 0 && to <= $from.end(frame)
}

// What is pasted, as lines of a frame. Null: it holds more than text.
function asFrameLines(slice: Slice): Slice | null {
  const { content, openStart, openEnd } = slice
  if (content.firstChild?.isInline) return slice
  const only = content.childCount === 1 ? content.firstChild : null
  if (only && openStart > 1 && openEnd > 1) {
    return asFrameLines(new Slice(only.content, openStart - 1, openEnd - 1))
  }
  const isText = content.content.every(
    ({ type, isTextblock }, index) =>
      type.name === 'paragraph' || (isTextblock && index === 0 && openStart > 0),
  )
  if (!isText) return null
  const lines = content.content.map(line =>
    line.type.name === 'paragraph'
      ? line
      : zelkoraSchema.node('paragraph', line.attrs, line.content),
  )
  return new Slice(Fragment.from(lines), openStart, openEnd)
}

// The depth of the frame that the place is in, be it in a line or between two. 0: in none.
function frameAround($pos: ResolvedPos): number {
  const depth = $pos.parent.isTextblock ? $pos.depth - 1 : $pos.depth
  return $pos.node(depth).type.spec.traits?.isFrame ? depth : 0
}

function clear(view: EditorView, tr: Transaction | null): boolean {
  if (tr) replaceSelected(view, tr)
  return tr !== null
}

// Where an end of the selection is gone, Chromium looks for the next place that is shown, a dozen times:
// through hundreds of hidden rows that takes many seconds.
function replaceSelected(view: EditorView, tr: Transaction): void {
  getSelection()?.removeAllRanges()
  view.dispatch(tr)
}

function deleteAcrossFrames(state: EditorState): Transaction | null {
  return deleteAcrossCells(state) ?? deleteOutOfSection(state) ?? deleteIntoFrame(state)
}

// Lines of another frame, or of a quote, would take in what is left of this one, and its title be lost.
function deleteIntoFrame({ selection, tr }: EditorState): Transaction | null {
  const { $from, $to } = selection
  const frame = frameAround($to)
  const isInside = frame > $from.sharedDepth($to.pos) && $to.index(frame) > 0
  if (!isInside || !endsAtNextLine(selection)) return null
  deleteUpToLine(tr, selection).deleteRange($from.before(), $from.pos + 1)
  return tr.setSelection(Selection.near(tr.doc.resolve(tr.mapping.map($to.pos)), 1))
}

function deleteOutOfSection({ selection, tr }: EditorState): Transaction | null {
  const { $from, $to, from, to } = selection
  if (!(selection instanceof TextSelection)) return null
  for (let depth = $from.sharedDepth(to) + 1; depth <= $from.depth; depth++) {
    if ($from.node(depth).type.name !== 'section') continue
    if ($to.parentOffset > 0) return tr.delete(from, to).scrollIntoView()
    deleteUpToLine(tr, selection)
    // The line that is left empty goes, but not the only one.
    const canGo = $from.parentOffset === 0 && $from.index(depth) > 0
    return canGo ? tr.delete(from - 1, from + 1) : tr
  }
  return null
}

// What comes instead takes the place of whole lines, or of a table, and doesn't join the next line.
function deleteForWords(state: EditorState): Transaction | null {
  const { selection, tr } = state
  const cleared = deleteAcrossCells(state)
  if (cleared) {
    const place = cleared.mapping.map(reachOverBlocks(selection).from, -1)
    const { isTextblock, type } = cleared.doc.resolve(place).parent
    // In a list it is a point or a task.
    const line = isTextblock ? null : type.contentMatch.defaultType?.createAndFill()
    if (line) cleared.insert(place, line)
    return cleared.setSelection(Selection.near(cleared.doc.resolve(place), 1))
  }
  if (!endsAtNextLine(selection)) return deleteOutOfSection(state)
  const marks = selection.$from.marksAcross(selection.$to) ?? []
  return deleteUpToLine(tr, selection).ensureMarks(marks)
}
