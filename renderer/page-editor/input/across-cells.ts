import { Fragment, type ResolvedPos, Slice } from 'prosemirror-model'
import {
  type EditorState,
  type NodeSelection,
  Plugin,
  Selection,
  TextSelection,
  type Transaction,
} from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { zelkoraSchema } from '../../../shared/editor/schema/schema'
import { carriesFiles } from '../arriving/pasted-and-dropped'
import { deleteAcrossCells, reachOverBlocks } from '../blocks/layout/layout-cells'
import { parseClipboardGrid } from '../clipboard-grid'
import { deleteUpToLine, emptyParagraph, setCaretBehind } from '../core/document-rules'
import { PASTE_ROOM_TR } from '../core/transaction-metas'
import { endsAtNextLine } from '../core/whole-lines'
import { FIELDS } from '../navigation/block-caret'
import { withoutCutFrames } from './cut-frames'
import { withPlainEnd } from './paste-room'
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
        const cut = () => deleteAcrossFrames(state) ?? state.tr.deleteSelection()
        const copied = lines ?? withoutCutFrames(slice, selection, cut)
        return endsAtNextLine(selection) ? withPlainEnd(copied) : copied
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

// Lists, tables and the like would tear a frame in two: the caret goes on behind it first. Comes
// before whatever pastes.
export function behindFramesPlugin(): Plugin {
  return new Plugin({
    view(view) {
      // They would take what stays in the text, too, or is lost with their next change.
      const dropBesideField = (event: DragEvent) => {
        const { target, dataTransfer } = event
        const isOnField = target instanceof Element && target.closest(FIELDS)
        // Files would come to the caret, wherever that is.
        if (!isOnField || !(view.dragging || dataTransfer?.files.length)) return
        event.preventDefault()
        event.stopPropagation()
        view.dom.dispatchEvent(new DragEvent(event.type, event))
      }
      view.dom.addEventListener('drop', dropBesideField, true)
      return { destroy: () => view.dom.removeEventListener('drop', dropBesideField, true) }
    },
    props: {
      handlePaste(view, { clipboardData }, slice) {
        // What is pasted goes where the caret is then. For an empty clipboard nothing gives way.
        const hasContent = slice.size > 0 || carriesFiles(clipboardData)
        const isAcross = hasContent && deleteAcrossFrames(view.state) !== null
        const cleared = isAcross ? deleteForWords(view.state) : null
        if (cleared) replaceSelected(view, cleared.setMeta(PASTE_ROOM_TR, true))
        const { selection, tr } = view.state
        if (endsAtNextLine(selection) && !isInFrame(selection)) {
          // It isn't about a frame below whole lines, nor about one that goes with them.
          if (selection.$from.index(-1) === 0) return false
          deleteUpToLine(tr, selection)
        } else tr.deleteSelection()
        const frame = frameAround(tr.selection.$from)
        if (!frame) return false
        const html = clipboardData?.getData('text/html') ?? ''
        const text = clipboardData?.getData('text/plain') ?? ''
        if (asFrameLines(slice) && parseClipboardGrid(html, text) === null) return false
        const behind = tr.selection.$from.after(frame)
        tr.insert(behind, emptyParagraph(view.state.schema)).setMeta(PASTE_ROOM_TR, true)
        view.dispatch(tr.setSelection(TextSelection.create(tr.doc, behind + 1)))
        return false
      },
      handleDrop(view, { clientX, clientY }, slice, isMoved) {
        const under = view.posAtCoords({ left: clientX, top: clientY })
        if (slice.size === 0 || !under) return false
        const { doc, selection } = view.state
        // A block can be dragged while something else is selected. The library's types don't tell.
        const block = (view.dragging as { node?: NodeSelection } | null)?.node
        const isTextMoved = isMoved && !block
        // Dropped where it stands.
        if (isTextMoved && selection.from <= under.pos && under.pos <= selection.to) return true
        const cleared = isTextMoved ? deleteAcrossFrames(view.state) : null
        const $under = doc.resolve(under.pos)
        // The library finds a place beside the frame for a block that comes between its lines.
        const frame = block && !$under.parent.isTextblock ? 0 : frameAround($under)
        if (!frame && !cleared) return false
        const tr = cleared ?? view.state.tr
        if (isMoved && !cleared) (block ?? selection).replace(tr)
        const lines = frame ? asFrameLines(slice) : slice
        // In a fold nobody would see them.
        if (lines && !$under.node(frame).attrs.collapsed) {
          const { size } = tr.doc.content
          const at = tr.mapping.map(under.pos)
          if (frame) tr.replace(at, undefined, lines)
          else tr.replaceRange(at, at, lines)
          const end = at + tr.doc.content.size - size
          // Selected, as everywhere else.
          tr.setSelection(TextSelection.between(tr.doc.resolve(at), tr.doc.resolve(end)))
        } else {
          const { content } = lines ?? slice
          // The end of a frame that the selection begins in is gone, and stands elsewhere now.
          const isBefore = under.pos < (block ?? selection).from
          const at = isBefore
            ? tr.doc.resolve(under.pos).after(frame)
            : tr.mapping.map($under.after(frame))
          setCaretBehind(tr.insert(at, content), at + content.size)
        }
        view.focus()
        view.dispatch(tr.setMeta('uiEvent', 'drop'))
        return true
      },
    },
  })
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
export function asFrameLines(slice: Slice): Slice | null {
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
export function frameAround($pos: ResolvedPos): number {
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
export function deleteForWords(state: EditorState): Transaction | null {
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
