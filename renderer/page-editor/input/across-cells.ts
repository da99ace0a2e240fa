import { type ResolvedPos, Slice } from 'prosemirror-model'
import {
  type EditorState,
  NodeSelection,
  Plugin,
  Selection,
  TextSelection,
  type Transaction,
} from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { deleteAcrossCells, reachOverBlocks } from '../blocks/layout/layout-cells'
import { deleteApart } from '../core/document-rules'
import { PASTE_ROOM_TR } from '../core/transaction-metas'
import { beforeNextLine, endsAtNextLine } from '../core/whole-lines'
import { isList } from '../list-kinds'
import { asWords, closed, liftPoints, putAndGoOn, wordsOf } from '../put-lines'
import { withoutCutFrames } from './cut-frames'
import { typeOver } from './type-over-blocks'

// Whatever replaces a selection leaves the cells of a layout that it cuts where they are, and the
// section that it begins in, whose title isn't selected.
export function acrossCellsPlugin(): Plugin {
  return new Plugin({
    props: {
      transformCopied: (slice, { state }) => copiedPiece(state, slice),
      handleKeyDown(view, { key, ctrlKey, metaKey }) {
        const { state } = view
        // Within a line the library knows its way.
        if (!isBeyondLine(state.selection)) return false
        if (key === 'Backspace' || key === 'Delete') {
          replaceSelected(view, deleteSelected(state))
          return true
        }
        // With these, it makes a line beside the selection.
        if (key !== 'Enter' || ctrlKey || metaKey) return false
        const tr = leavesEndOfLine(state.selection) ? deleteSelected(state) : emptySelected(state)
        // Beside words that are left, it goes on as it does at any caret.
        const isDone = tr.selection.$from.parent.childCount === 0
        replaceSelected(view, tr.setMeta(PASTE_ROOM_TR, !isDone))
        return isDone
      },
      handleTextInput(view, _from, _to, text) {
        if (!isBeyondLine(view.state.selection)) return false
        // Apart from the letter, which can then become a pair of quotes, say.
        replaceSelected(view, emptySelected(view.state).setMeta(PASTE_ROOM_TR, true))
        typeOver(view, text)
        return true
      },
      handleDOMEvents: {
        cut(view, event) {
          const { state } = view
          if (!isBeyondLine(state.selection) || !event.clipboardData) return false
          const { dom, text } = view.serializeForClipboard(state.selection.content())
          event.preventDefault()
          event.clipboardData.clearData()
          event.clipboardData.setData('text/html', dom.innerHTML)
          event.clipboardData.setData('text/plain', text)
          replaceSelected(view, deleteSelected(state).setMeta('uiEvent', 'cut'))
          return true
        },
      },
    },
  })
}

// What a selection means: words within a line, whole lines or blocks, or cells. Whole ones begin closed, and
// so come back as such.
export function copiedPiece(state: EditorState, slice = state.selection.content()): Slice {
  const { selection } = state
  // The form belongs to the whole line.
  const words = isPartOfLine(selection) && wordsOf(slice)
  if (words) return asWords(words.content)
  const cut = () => deleteSelected(state)
  const whole = blocksAlone(slice, selection) ?? withoutCutFrames(slice, selection, cut)
  const lines = outOfBlocks(whole, selection.$from)
  if (areWholeLines(selection)) {
    const content = closed(lines)
    const hasEnd = endsAtNextLine(selection) && content.lastChild?.isAtom === false
    return new Slice(content, 0, hasEnd ? 1 : 0)
  }
  const { childCount, firstChild } = lines.content
  return childCount === 1 && firstChild?.isTextblock ? new Slice(lines.content, 1, 1) : lines
}

// In place of what is selected, and with the caret behind it.
export function putOver(state: EditorState, piece: Slice): Transaction {
  const tr = emptySelected(state)
  const { $from } = tr.selection
  // A task that gets other words gets no other tick.
  const isTask = !state.selection.empty && $from.parent.type.name === 'checklist_item'
  const words = wordsOf(piece)
  if (words) return putAndGoOn(tr, $from.pos, isTask ? asWords(words.content) : piece)
  // Put in front of a line, several are whole ones, unless all have its form: one would take on the other's.
  const isInFront = state.selection.empty && $from.parentOffset === 0 && piece.openStart > 0
  const areAlike = piece.content.content.every(line => line.sameMarkup($from.parent))
  return putAndGoOn(tr, $from.pos, isInFront && !areAlike ? new Slice(closed(piece), 0, 0) : piece)
}

// What is selected goes. Whole lines, a table or a block leave an empty line for what comes instead, and
// neither end joins lines that aren't meant.
export function emptySelected(state: EditorState): Transaction {
  const { selection, tr } = state
  const { $from, $to, from, to } = selection
  const cleared = deleteAcrossCells(state)
  if (cleared) return withLineAt(cleared, cleared.mapping.map(reachOverBlocks(selection).from, -1))
  if (!(selection instanceof TextSelection)) {
    const isBlock = selection instanceof NodeSelection
    return isBlock ? withLineAt(tr.delete(from, to), from) : tr.deleteSelection()
  }
  const marks = $from.marksAcross($to) ?? []
  const isOutOfFrame =
    $to.parentOffset === 0 && $from.node(-1).type.spec.traits?.isFrame && to > $from.end(-1)
  // What stands below the last point goes on below the first one.
  const isLeft = $to.node(-1).type.name === 'list_item' && $to.after() < $to.end(-1)
  const isApart = $to.parentOffset === 0 || !isLeft
  const isWhole = isApart && (isOutOfFrame || areWholeLines(selection))
  const end = isWhole ? endOfWhole($from, $to) : $to.after()
  if (isWhole) deleteApart(tr, $from, $to, end)
  else tr.delete(from, to)
  liftLeftPoints(tr, tr.mapping.map(end), from)
  return tr.setSelection(TextSelection.create(tr.doc, from)).ensureMarks(marks).scrollIntoView()
}

// In a list it is a point or a task.
function withLineAt(tr: Transaction, pos: number): Transaction {
  const { isTextblock, type } = tr.doc.resolve(pos).parent
  const line = isTextblock ? null : type.contentMatch.defaultType?.createAndFill()
  if (line) tr.insert(pos, line)
  return tr.setSelection(Selection.near(tr.doc.resolve(pos), 1))
}

// Up to the next line, or behind the last one and all that ends with it.
function endOfWhole($from: ResolvedPos, $to: ResolvedPos): number {
  if ($to.parentOffset === 0) return beforeNextLine($from, $to)
  const block = $from.sharedDepth($to.pos) + 1
  let end = $to.pos
  for (let { depth } = $to; depth >= block && end === $to.end(depth); depth--) {
    end = $to.after(depth)
  }
  return end
}

// A point that is gone but for those below it would stay as an empty one.
function liftLeftPoints(tr: Transaction, pos: number, caret: number): void {
  const $pos = tr.doc.resolve(pos)
  for (let depth = $pos.depth + 1; depth > 0 && $pos.before(depth) > caret + 1; depth--) {
    liftPoints(tr, $pos.before(depth))
  }
}

function isBeyondLine(selection: Selection): boolean {
  return selection instanceof TextSelection && !selection.$from.sameParent(selection.$to)
}

// Nor does a line stay that is left empty by whole ones, but the only one of a section.
export function deleteSelected(state: EditorState, selected = state.selection): Transaction {
  const isAcross = selected === state.selection && isBeyondLine(selected)
  const across = isAcross && deleteAcrossCells(state)
  if (across) return across
  if (!isAcross || leavesEndOfLine(selected)) {
    const { tr } = state
    selected.replace(tr)
    return tr
  }
  const tr = emptySelected(state)
  const { $from } = tr.selection
  const { attrs, childCount } = $from.node(-1)
  const isKept = !endsAtNextLine(selected) || (childCount === 1 && attrs.title)
  if (isKept || liftPoints(tr, $from.after())) return tr
  return tr.deleteRange($from.before(), $from.pos + 1)
}

// The rest of the last line keeps its form, as nothing is left of the first one. A section stays.
function leavesEndOfLine({ $from, $to }: Selection): boolean {
  const isLeft = $to.parentOffset > 0 && $to.parentOffset < $to.parent.content.size
  return isLeft && $from.parentOffset === 0 && $from.node(-1).type.name !== 'section'
}

// Lines bring nothing along that both ends of the selection are in, but the list that they are points of. One
// below the words of a point is none.
function outOfBlocks(slice: Slice, $from: ResolvedPos): Slice {
  const { openStart, openEnd } = slice
  let [lines, { content }] = [slice, slice]
  for (let depth = 1; depth < Math.min(openStart, openEnd) && content.childCount === 1; depth++) {
    const around = content.child(0)
    const isPoint = around.type.name === 'list_item' && $from.index(depth - openStart) === 0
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

function isPartOfLine({ $from, $to }: Selection): boolean {
  const { isTextblock, content } = $from.parent
  return isTextblock && $from.sameParent($to) && $to.pos - $from.pos < content.size
}

// Where an end of the selection is gone, Chromium looks for the next place that is shown, a dozen times:
// through hundreds of hidden rows that takes many seconds.
export function replaceSelected(view: EditorView, tr: Transaction): void {
  getSelection()?.removeAllRanges()
  view.dispatch(tr)
  // The library puts none back where the page is as it was, and the next letters would come to its top.
  if (getSelection()?.rangeCount === 0) view.focus()
}
