import { Fragment, type ResolvedPos, Slice } from 'prosemirror-model'
import { NodeSelection, Plugin, TextSelection } from 'prosemirror-state'
import { CellSelection, isInTable, selectedRect, TableMap } from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import { zelkoraSchema } from '../../../shared/editor/schema/schema'
import { isLinkableUrl } from '../../../shared/pages/web-links'
import {
  copiedTableOf,
  gridFromTable,
  insertGridAsTable,
  insertTable,
  isCleanHtmlTablePayload,
  isTable,
  NOTE_PASTE_PAGE_CHARS,
  paragraphsAsColumnGrid,
  parseClipboardGrid,
  pasteGridIntoTable,
} from '../clipboard-grid'
import { setCaretBehind } from '../core/document-rules'
import { applyLinkToRange } from '../links/link-ranges'
import { visibleCells } from '../tables/commands/feature-commands'
import { activeFilters } from '../tables/contents/filters'
import { parseClipboardColWidths } from './column-widths'
import { ForeignReader } from './foreign-markup'
import { settleStyleSheets } from './foreign-styles'
import { parseMarkerLines } from './marker-lines'

function readClipboard({ clipboardData }: ClipboardEvent): { html: string; text: string } {
  return {
    html: clipboardData?.getData('text/html') ?? '',
    text: clipboardData?.getData('text/plain') ?? '',
  }
}

// A table from elsewhere is written at its own size, from the cell where the caret stands.
// Must see a paste before table editing does, which would fill every selected cell with it, and
// write over rows that a filter hides.
export function tablePastePlugin(): Plugin {
  return new Plugin({
    props: {
      handlePaste(view, event, slice) {
        const { html, text } = readClipboard(event)
        const { state, dispatch } = view
        const isInCells = isInTable(state)
        // Copied from a page, it keeps its own form.
        const isForeign = !html.includes('data-pm-slice') && html.length <= NOTE_PASTE_PAGE_CHARS
        const table = isForeign ? copiedTableOf(slice.content) : null
        const isFiltered = isInCells && activeFilters(selectedRect(state).table) !== null
        const cells = isFiltered ? copiedTableOf(slice.content) : null
        if (cells) return pasteGridIntoTable(state, dispatch, gridFromTable(cells))
        if (table && !isInCells) {
          const { width } = TableMap.get(table)
          const widths = parseClipboardColWidths(html, width, bandWidthAt(view)) ?? undefined
          return insertTable(state, dispatch, table, widths)
        }
        // Among other things it is placed along with them.
        if (!isInCells && isForeign && slice.content.content.some(isTable)) return false
        const grid = parseClipboardGrid(html, text)
        if (!isInCells) return grid !== null && insertGridAsTable(state, dispatch, grid)
        if (grid) {
          const isOthersWork =
            !(state.selection instanceof CellSelection) && isCleanHtmlTablePayload(html)
          const own = table ? gridFromTable(table) : grid
          return !isOthersWork && pasteGridIntoTable(state, dispatch, own)
        }
        if (Math.max(html.length, text.length) > NOTE_PASTE_PAGE_CHARS) return false
        const column = paragraphsAsColumnGrid(slice.content)
        if (column) return pasteGridIntoTable(state, dispatch, column)
        return isFiltered && fillShownCells(view, slice)
      },
    },
  })
}

function fillShownCells({ state, dispatch }: EditorView, slice: Slice): boolean {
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
        return (
          isOverWords &&
          isLinkableUrl(text) &&
          applyLinkToRange(view, selection.from, selection.to, text)
        )
      },
    },
  })
}

export function listPastePlugin(): Plugin {
  return new Plugin({
    props: {
      clipboardTextParser(text, $context, isPlain) {
        const isOrdinary =
          isPlain || text.length > NOTE_PASTE_PAGE_CHARS || contextInTable($context)
        // Without an answer the library reads the text itself; its types don't say so.
        return (isOrdinary ? null : parseMarkerLines(text)) as Slice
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

// Lines are paragraphs, also where they come as one block.
export function pastePlugin(): Plugin {
  const reader = new ForeignReader()
  return new Plugin({
    // A pasted block comes selected: the next letter would take its place.
    appendTransaction(transactions, _before, state) {
      const isPasted = transactions.some(tr => tr.getMeta('paste'))
      const { selection, tr } = state
      if (!isPasted || !(selection instanceof NodeSelection)) return null
      return setCaretBehind(tr, selection.to)
    },
    props: {
      clipboardParser: reader,
      transformPastedHTML(html, view) {
        reader.isLong = html.length > NOTE_PASTE_PAGE_CHARS
        reader.isForCells = isInTable(view.state)
        return settleStyleSheets(html)
      },
      transformPasted(slice, view) {
        const block = slice.content.childCount === 1 ? slice.content.firstChild : null
        if (!block?.isTextblock || !block.textContent.includes('\n')) {
          return isInTable(view.state) ? withoutBlankEnd(slice) : slice
        }
        const lines = block.textContent
          .split('\n')
          .map(line =>
            zelkoraSchema.node('paragraph', null, line ? [zelkoraSchema.text(line)] : []),
          )
        return new Slice(Fragment.from(lines), 0, 0)
      },
    },
  })
}
