import { Fragment, type Node, type ResolvedPos, Slice } from 'prosemirror-model'
import { Plugin, Selection, TextSelection, type Transaction } from 'prosemirror-state'
import { CellSelection, isInTable, selectedRect, TableMap } from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import { keepStyleSheets } from '../../../shared/editor/foreign/style-sheets'
import { zelkoraSchema } from '../../../shared/editor/schema/schema'
import { isLinkableUrl } from '../../../shared/pages/web-links'
import { carriesFiles } from '../arriving/pasted-and-dropped'
import { reachOverBlocks } from '../blocks/layout/layout-cells'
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
import { setCaretBehind, splitsLine } from '../core/document-rules'
import { endsAtNextLine } from '../core/whole-lines'
import { linkSelection } from '../links/link-ranges'
import { visibleCells } from '../tables/commands/feature-commands'
import { asFrameLines, deleteForWords, frameAround } from './across-cells'
import { ClipboardReader } from './clipboard-reader'
import { parseClipboardColWidths } from './column-widths'
import { parseMarkerLines, plainLines } from './marker-lines'
import {
  alignEmptyLine,
  areLinesAbove,
  comesAsWords,
  isInFrontOfWords,
  isOneLine,
  leaveNextLine,
  makeLineAbove,
  makeTaskOfEmptyPoint,
  outOfCell,
  withOpenLines,
  withoutLineEnd,
} from './paste-room'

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
        if (isAtCaret && value) {
          // One cell is a text like any other.
          dispatch(state.tr.replaceSelection(Slice.maxOpen(value.content)).scrollIntoView())
          return true
        }
        // Copied from a page, it keeps its own form.
        const isForeign = !html.includes('data-pm-slice') && html.length <= NOTE_PASTE_PAGE_CHARS
        const isAlone = slice.content.childCount === 1 && slice.content.firstChild === copied
        if (copied && !isInCells && (isForeign || isAlone)) {
          const { width } = TableMap.get(copied)
          const widths = isForeign && parseClipboardColWidths(html, width, bandWidthAt(view))
          return insertTable(state, dispatch, copied, widths || undefined)
        }
        if (copied && isInCells) {
          const fillsSelection = Boolean(value) || !(isForeign || isAtCaret)
          return pasteCellsIntoTable(state, dispatch, copied, { fillsSelection })
        }
        // Among other things it is placed along with them.
        if (!isInCells && isForeign && slice.content.content.some(isTable)) return false
        const grid = parseClipboardGrid(html, text, isInCells)
        if (!isInCells) return grid !== null && insertGridAsTable(state, dispatch, grid)
        // Of hidden rows alone nothing comes.
        if (grid) return slice.size > 0 && pasteGridIntoTable(state, dispatch, grid)
        const isLong = Math.max(html.length, text.length) > NOTE_PASTE_PAGE_CHARS
        const column = isLong ? null : paragraphsAsColumnGrid(slice.content)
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
  for (const { cell, pos } of visibleCells(state).reverse()) {
    tr.replace(pos + 1, pos + cell.nodeSize - 1, slice)
  }
  dispatch(tr.scrollIntoView())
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
        if (!isLong && contextInTable($context)) {
          return new Slice(plainLines(text, $context.marks()), 1, 1)
        }
        // Without an answer the library reads the text itself; its types don't say so.
        return (isPlain || isLong ? null : parseMarkerLines(text)) as Slice
      },
    },
  })
}

function contextInTable($pos: ResolvedPos): boolean {
  for (let depth = $pos.depth; depth > 0; depth--) {
    if ($pos.node(depth).type.spec.tableRole) return true
  }
  return false
}

// Text that ends with its last line would empty the cell below those that it fills.
function withoutBlankEnd(slice: Slice): Slice {
  const lines = [...slice.content.content]
  if (!lines.every(({ type }) => type.name === 'paragraph')) return slice
  while (lines.length > 1 && lines.at(-1)?.content.size === 0) lines.pop()
  return lines.length === slice.content.childCount ? slice : new Slice(Fragment.from(lines), 1, 1)
}

// In a checklist each line is an entry: the list would else end behind the first one. Null: it isn't
// about several lines, or not about them alone.
function asEntries({ content }: Slice): Slice | null {
  const entries = entriesIn(content)
  if (!entries || entries.length < 2) return null
  return new Slice(Fragment.from(zelkoraSchema.node('checklist', null, entries)), 2, 2)
}

function entriesIn(content: Fragment): Node[] | null {
  const entries: Node[] = []
  for (const node of content.content) {
    if (node.type.name === 'checklist_item') entries.push(node)
    else if (node.type.name === 'paragraph') {
      const lines = linesOf(node).map(line => zelkoraSchema.node('checklist_item', null, line))
      entries.push(...lines.filter(({ textContent }) => textContent.trim() !== ''))
    } else {
      const inner = /list(?:_item)?$/.test(node.type.name) && entriesIn(node.content)
      if (!inner) return null
      entries.push(...inner)
    }
  }
  return entries
}

function linesOf({ children }: Node): Node[][] {
  const lines: Node[][] = [[]]
  for (const node of children) {
    if (node.type.name === 'hard_break') lines.push([])
    else lines.at(-1)?.push(node)
  }
  return lines
}

// Joined with them, the text around the caret would vanish into a fold, and a title that comes
// from elsewhere be left out. What is copied here can be lines of a section, without its title.
function withWholeSections({ content, openStart, openEnd }: Slice, isForeign: boolean): Slice {
  const openDepth = (open: number, next: (node: Node | Fragment) => Node | null) => {
    let depth = 0
    for (let node = next(content); node && depth < open; node = next(node)) {
      if (node.type.name === 'section' && (isForeign || node.attrs.collapsed)) break
      depth += 1
    }
    return depth
  }
  return new Slice(
    content,
    openDepth(openStart, ({ firstChild }) => firstChild),
    openDepth(openEnd, ({ lastChild }) => lastChild),
  )
}

function pastedEnd(transactions: readonly Transaction[]): number | null {
  let end: number | null = null
  for (const tr of transactions) {
    if (end !== null) end = tr.mapping.map(end, -1)
    else if (tr.getMeta('paste')) {
      tr.mapping.maps.at(-1)?.forEach((_from, _to, _start, newEnd) => {
        end ??= newEnd
      })
    }
  }
  return end
}

// A whole table, section or column. In a list or a quote one goes on.
function isFrameAtEnd({ content, openEnd }: Slice): boolean {
  let node = content.lastChild
  let depth = 0
  for (; node && !node.type.spec.isolating; depth++) node = node.lastChild
  return node !== null && depth >= openEnd
}

// Lines are paragraphs, also where they come as one block.
export function pastePlugin(): Plugin {
  const reader = new ClipboardReader()
  let isForeign = true
  let drop: DragEvent | null = null
  let plainText = ''
  let endsWithFrame = false
  let areWholeLines = false
  let areAbove = false
  let goesOnBelow = false
  // Over a block that was selected from the line above, it gets a line of its own.
  const selectionIn = ({ state }: EditorView) => {
    const { selection } = state
    const isBelow = selection.from < reachOverBlocks(selection).from
    return ((isBelow && deleteForWords(state)) || state).selection
  }
  // What is dropped comes elsewhere than what is pasted.
  const placeIn = (view: EditorView): ResolvedPos => {
    // An event has no phase any more once it is over.
    const under = drop?.eventPhase && view.posAtCoords({ left: drop.clientX, top: drop.clientY })
    return under ? view.state.doc.resolve(under.pos) : selectionIn(view).$from
  }
  return new Plugin({
    // One goes on behind what was pasted. The library selects a block, so that the next letter would
    // take its place, and behind several it looks for the next text, be it in another cell, or in the
    // last one of a table that ends the page.
    appendTransaction(transactions, before, state) {
      const end = pastedEnd(transactions)
      const { selection, tr } = state
      if (end === null) return null
      const $end = state.doc.resolve(end)
      if (goesOnBelow) {
        const below = $end.parent.isTextblock ? $end.after() : end
        return tr.setSelection(Selection.near(state.doc.resolve(below), 1))
      }
      const isText = selection instanceof TextSelection
      if (isText && selection.to <= end && !endsWithFrame) return null
      return $end.nodeBefore?.isTextblock
        ? tr.setSelection(Selection.near($end, -1))
        : setCaretBehind(tr, end, !splitsLine(before.selection.$to))
    },
    props: {
      // Of an empty clipboard the library makes a field that waits for more, and takes the next
      // letters with it.
      handlePaste(view, event, slice) {
        const { html, text } = readClipboard(event)
        const { $from } = view.state.selection
        if (areAbove && slice.size > 0 && isInFrontOfWords($from)) {
          const tr = makeLineAbove(view, $from)
          view.dispatch(tr.setSelection(TextSelection.create(tr.doc, $from.pos)))
        } else goesOnBelow = false
        if (slice.size > 0) leaveNextLine(view)
        if (areWholeLines) alignEmptyLine(view, slice)
        makeTaskOfEmptyPoint(view, slice)
        endsWithFrame = isFrameAtEnd(slice)
        return text + html === '' && event.clipboardData?.items?.length === 0
      },
      handleDrop(view, _event, { openStart, openEnd }) {
        // A single block finds its place by itself.
        const isBlock = openStart + openEnd === 0
        if (areAbove && !isBlock) view.dispatch(makeLineAbove(view, placeIn(view)))
        return false
      },
      clipboardParser: reader,
      handleDOMEvents: {
        paste(_view, event) {
          plainText = readClipboard(event).text
          return false
        },
        drop(_view, event) {
          drop = event
          plainText = event.dataTransfer?.getData('text/plain') ?? ''
          return false
        },
      },
      transformPastedHTML(html, view) {
        isForeign = !html.includes('data-pm-slice')
        reader.pasted = {
          isLong: html.length > NOTE_PASTE_PAGE_CHARS,
          isForCells: contextInTable(placeIn(view)),
          plainText,
        }
        return isForeign ? keepStyleSheets(html) : html
      },
      transformPasted(pasted, view) {
        const whole = withWholeSections(outOfCell(pasted), isForeign && !view.dragging)
        // In any other form they could take the place of the frame, and of its title.
        const $place = placeIn(view)
        const frame = frameAround($place)
        const placed = (frame && asFrameLines(whole)) || whole
        const selection = selectionIn(view)
        const isDropped = Boolean(drop?.eventPhase)
        areWholeLines = isForeign || !isOneLine(placed.content)
        const isBeside = isDropped || selection.empty
        areAbove = isBeside && areLinesAbove($place, placed)
        const isAbove = isBeside ? areAbove : endsAtNextLine(selection)
        const isEntry = $place.parent.type.name === 'checklist_item' && !isDropped
        // In a checklist the end of a single line would tear the list in two.
        const isLine =
          isEntry && asFrameLines(withoutLineEnd(withOpenLines(placed)))?.content.childCount === 1
        const lines = isLine || (areAbove && !frame) ? withOpenLines(placed) : placed
        const slice = isAbove || isLine ? withoutLineEnd(lines) : lines
        goesOnBelow = isAbove && slice !== lines
        if (!isAbove && comesAsWords($place, isDropped ? $place : selection.$to, slice)) {
          const words = asFrameLines(withOpenLines(slice))
          if (words) return words
        }
        const block = slice.content.childCount === 1 ? slice.content.firstChild : null
        if (!block?.isTextblock || !block.textContent.includes('\n')) {
          if (isEntry) return asEntries(slice) ?? slice
          // In front of words it ends a line of its own.
          const isBeforeWords = !isForeign && isInFrontOfWords($place)
          return contextInTable($place) && !isBeforeWords ? withoutBlankEnd(slice) : slice
        }
        const apart = new Slice(plainLines(block.textContent), 0, 0)
        return (isEntry && asEntries(apart)) || apart
      },
    },
  })
}
