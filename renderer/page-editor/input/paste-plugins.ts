import { dropCursor } from 'prosemirror-dropcursor'
import { Fragment, type Node, Slice } from 'prosemirror-model'
import {
  NodeSelection,
  Plugin,
  Selection,
  TextSelection,
  type Transaction,
} from 'prosemirror-state'
import { CellSelection, cellAround, isInTable, selectedRect, TableMap } from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import { keepStyleSheets } from '../../../shared/editor/foreign/style-sheets'
import { isLinkableUrl } from '../../../shared/pages/web-links'
import { carriesFiles } from '../arriving/pasted-and-dropped'
import {
  copiedTableOf,
  insertGridAsTable,
  insertTable,
  isTable,
  NOTE_PASTE_PAGE_CHARS,
  paragraphsAsColumnGrid,
  parseClipboardGrid,
  pasteCellsIntoTable,
  pasteGridIntoTable,
} from '../clipboard-grid'
import { emptyParagraph } from '../core/document-rules'
import { linkSelection } from '../links/link-ranges'
import { FIELDS } from '../navigation/block-caret'
import { asWords, putAndGoOn, putLines, wordsOf } from '../put-lines'
import { visibleCells } from '../tables/commands/feature-commands'
import { deleteSelected, putOver, replaceSelected } from './across-cells'
import { ClipboardReader } from './clipboard-reader'
import { parseClipboardColWidths } from './column-widths'
import { parseMarkerLines, plainLines } from './marker-lines'

function readClipboard({ clipboardData }: ClipboardEvent): { html: string; text: string } {
  return {
    html: clipboardData?.getData('text/html') ?? '',
    text: clipboardData?.getData('text/plain') ?? '',
  }
}

// A table from elsewhere is written at its own size, from the cell where the caret stands. A single
// cell and what is copied here fill all selected cells.
export function tablePastePlugin(): Plugin {
  return new Plugin({
    props: {
      handlePaste(view, event, slice) {
        if (view.state.selection instanceof CellSelection) {
          if (carriesFiles(event.clipboardData)) goIntoFirstCell(view)
          // Nothing that a page could take: the cells would only be emptied.
          else if (slice.size === 0) return true
        }
        const { html, text } = readClipboard(event)
        const { state, dispatch } = view
        const isInCells = isInTable(state)
        const isAtCaret = isInCells && !(state.selection instanceof CellSelection)
        const copied = copiedTableOf(slice.content)
        const value =
          copied && TableMap.get(copied).map.length === 1 && copied.firstChild?.firstChild
        if (value && !(state.selection instanceof CellSelection)) {
          // One cell is a text like any other.
          dispatch(putOver(state, fromElsewhere(Slice.maxOpen(value.content))))
          return true
        }
        // Copied from a page, it keeps its own form.
        const isForeign = !html.includes('data-pm-slice') && html.length <= NOTE_PASTE_PAGE_CHARS
        if (!isInCells) {
          const isAlone = !slice.content.content.some(({ isTextblock }) => isTextblock)
          if (copied && (isForeign || isAlone)) {
            const { width } = TableMap.get(copied)
            const widths = isForeign && parseClipboardColWidths(html, width, bandWidthAt(view))
            return insertTable(state, dispatch, copied, widths || undefined)
          }
          // Among other things it is placed along with them.
          if (isForeign && slice.content.content.some(isTable)) return false
          const table = parseClipboardGrid(html, text, false)
          return table !== null && insertGridAsTable(state, dispatch, table)
        }
        if (copied) {
          const fillsSelection = Boolean(value) || !(isForeign || isAtCaret)
          return pasteCellsIntoTable(state, dispatch, copied, { fillsSelection })
        }
        const grid = parseClipboardGrid(html, text, true)
        // Of hidden rows alone nothing comes.
        if (grid) return slice.size > 0 && pasteGridIntoTable(state, dispatch, grid)
        const isLong = Math.max(html.length, text.length) > NOTE_PASTE_PAGE_CHARS
        const isText = isLong || (isAtCaret && !isForeign)
        const column = isText ? null : paragraphsAsColumnGrid(slice.content)
        // At a caret they are a text like any other, unless the cells wait for them.
        const into = { onlyIntoEmpty: isAtCaret }
        if (column && pasteGridIntoTable(state, dispatch, column, into)) return true
        return fillSelectedCells(view, slice)
      },
    },
  })
}

// Behind what it holds.
function goIntoFirstCell({ state, dispatch }: EditorView): void {
  const { map, table, tableStart, top, left } = selectedRect(state)
  const cell = map.map[top * map.width + left] ?? 0
  const end = tableStart + cell + (table.nodeAt(cell)?.nodeSize ?? 0) - 1
  dispatch(state.tr.setSelection(Selection.near(state.doc.resolve(end), -1)))
}

function fillSelectedCells({ state, dispatch }: EditorView, slice: Slice): boolean {
  if (!(state.selection instanceof CellSelection)) return false
  const { tr } = state
  const cells = visibleCells(state)
  for (const { cell, pos } of cells.toReversed()) {
    tr.replaceWith(pos + 1, pos + cell.nodeSize - 1, emptyParagraph(state.schema))
    putLines(tr, pos + 2, slice)
  }
  const { cell, pos = 0 } = cells.at(-1) ?? {}
  const end = tr.mapping.map(pos + (cell?.nodeSize ?? 0)) - 1
  dispatch(tr.setSelection(Selection.near(tr.doc.resolve(end), -1)).scrollIntoView())
  return true
}

// How wide a table at the caret can be.
function bandWidthAt(view: EditorView): number {
  const { node } = view.domAtPos(view.state.selection.from)
  let element = node instanceof Element ? node : node.parentElement
  while (element && element.clientWidth === 0) element = element.parentElement
  return element?.clientWidth ?? 0
}

// An address pasted over words makes them a link.
export function linkPastePlugin(): Plugin {
  return new Plugin({
    props: {
      handlePaste(view, event) {
        const { selection } = view.state
        const { text } = readClipboard(event)
        const isOverWords = selection instanceof TextSelection && !selection.empty
        return isOverWords && isLinkableUrl(text) && linkSelection(view, text)
      },
    },
  })
}

export function listPastePlugin(): Plugin {
  return new Plugin({
    props: {
      clipboardTextParser(text, $context, isPlain) {
        const isLong = text.length > NOTE_PASTE_PAGE_CHARS
        // An empty line can be an empty cell of a column.
        if (!isLong && cellAround($context)) {
          return new Slice(plainLines(text, $context.marks()), 1, 1)
        }
        // Without an answer the library reads the text itself; its types don't say so.
        return (isPlain || isLong ? null : parseMarkerLines(text)) as Slice
      },
    },
  })
}

// Its ends say nothing: lines of text go on in the words beside them, lists and the like are whole. A single
// line is words, whatever end it has.
function fromElsewhere(slice: Slice): Slice {
  const { content } = slice
  if (content.firstChild?.isInline) return asWords(content)
  const lines = [...content.content]
  const [line] = lines
  if (!line || !lines.every(({ isTextblock }) => isTextblock)) {
    return wordsOf(slice) ? slice : new Slice(content, 0, 0)
  }
  // Lines are paragraphs, also where they come as one block.
  if (lines.length === 1 && line.textContent.includes('\n')) {
    return new Slice(plainLines(line.textContent), 1, 1)
  }
  while (lines.length > 1 && lines.at(-1)?.childCount === 0) lines.pop()
  return new Slice(Fragment.from(lines), 1, 1)
}

export function pastePlugin(): Plugin {
  const reader = new ClipboardReader()
  let isForeign = true
  const read = (data: DataTransfer | null) => {
    reader.plainText = data?.getData('text/plain') ?? ''
    return false
  }
  return new Plugin({
    props: {
      clipboardParser: reader,
      handleDOMEvents: {
        paste: (_view, { clipboardData }) => read(clipboardData),
        drop: (_view, { dataTransfer }) => read(dataTransfer),
      },
      transformPastedHTML(html) {
        isForeign = !html.includes('data-pm-slice')
        return isForeign ? keepStyleSheets(html) : html
      },
      transformPasted: (slice, view, isPlain) =>
        isPlain || (isForeign && !view.dragging) ? fromElsewhere(slice) : slice,
    },
  })
}

// Comes last, for whatever has no way of its own.
export function putPastedPlugin(): Plugin {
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
      handlePaste(view, event, slice) {
        if (slice.size > 0) {
          const tr = putOver(view.state, slice).setMeta('paste', true)
          replaceSelected(view, tr.setMeta('uiEvent', 'paste'))
          return true
        }
        // Of an empty clipboard the library makes a field that waits for more, and takes the next
        // letters with it.
        const { html, text } = readClipboard(event)
        return text + html === '' && event.clipboardData?.items?.length === 0
      },
      handleDrop(view, { clientX, clientY }, slice, isMoved) {
        const under = view.posAtCoords({ left: clientX, top: clientY })
        if (slice.size === 0 || !under) return false
        const tr = dropAt(view, under.pos, withWholeTable(slice), isMoved)
        if (tr) view.dispatch(tr.setMeta('uiEvent', 'drop'))
        view.focus()
        return true
      },
    },
  })
}

// Null: it is dropped where it stands.
function dropAt(
  { state, dragging }: EditorView,
  pos: number,
  slice: Slice,
  isMoved: boolean,
): Transaction | null {
  const { doc, selection } = state
  // A block can be dragged while something else is selected. The library's types don't tell.
  const moved = (dragging as { node?: NodeSelection } | null)?.node ?? selection
  const isHere = moved.ranges.some(({ $from, $to }) => $from.pos <= pos && pos <= $to.pos)
  if (isMoved && isHere) return null
  const tr = isMoved ? deleteSelected(state, moved) : state.tr
  const place = tr.mapping.map(besideLine(doc, pos, slice))
  // As a text only its first cell would be selected, and gone with the next letter.
  if (copiedTableOf(slice.content)) return putAndGoOn(tr, place, slice)
  const { from, to } = putLines(tr, place, slice)
  const block = tr.doc.nodeAt(from)
  return tr.setSelection(
    block?.isAtom && !block.isText
      ? NodeSelection.create(tr.doc, from)
      : TextSelection.between(tr.doc.resolve(from), tr.doc.resolve(to)),
  )
}

function withWholeTable(slice: Slice): Slice {
  const table = copiedTableOf(slice.content)
  return table ? new Slice(Fragment.from(table), 0, 0) : slice
}

// Whole lines don't part one that they are dropped in.
function besideLine(doc: Node, pos: number, { openStart }: Slice): number {
  const { parent, parentOffset } = doc.resolve(pos)
  if (openStart > 0 || !parent.isTextblock) return pos
  const isUpper = parentOffset * 2 < parent.content.size
  return pos - parentOffset + (isUpper ? 0 : parent.content.size)
}

// Shows where it will come. The library has a rule of its own for that: among points, always below.
export function dropBarPlugin(): Plugin {
  const { spec } = dropCursor({ color: 'var(--color-accent)', width: 2 })
  const placeUnder = (view: EditorView, { clientX, clientY }: DragEvent) => {
    const pos = view.posAtCoords({ left: clientX, top: clientY })?.pos ?? null
    const dragged = view.dragging?.slice
    if (pos === null || !dragged?.size) return pos
    const slice = withWholeTable(dragged)
    const { tr } = view.state
    const { from } = putLines(tr, besideLine(tr.doc, pos, slice), slice)
    return tr.mapping.invert().map(from, -1)
  }
  return new Plugin({
    view: view =>
      Object.assign(spec.view?.(view) ?? {}, {
        computeTarget: (event: DragEvent) => placeUnder(view, event),
      }),
  })
}
