/*
 * Records the selection, table cell and link that a context menu is about, for a mouse press, for
 * the parts beside a table's cells and for the menu key. The plugin makes the capture before other
 * handling of the press and passes it to the callback. It also counts changes of document and
 * selection, so that a capture can be compared with the live state. While the pin it shares
 * between its handlers is set, transactions that would merely end a cell selection are turned
 * away.
 */
import {
  AllSelection,
  EditorState,
  NodeSelection,
  Plugin,
  PluginKey,
  TextSelection,
  type Transaction,
} from 'prosemirror-state'
import { CellSelection, cellAround } from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import { isFileHref } from '../../../shared/pages/web-links'
import {
  type ContextMenuSnapshot,
  isSecondaryPointerGesture,
  type RichContextHit,
  type SnapshotSelection,
  type SurfaceLiveState,
  uiPlatform,
} from '../../ui'
import { SCROLL_SUPPRESS_TR } from '../core/transaction-metas'
import { forLines } from '../core/whole-lines'
import { linkTargetAtPos } from '../links/link-ranges'
import { lineOfPart } from '../tables/chrome/pressed-line'
import { cellDocPos, dataCellAround } from '../tables/chrome/table-dom'
import { caretIntoCellTr, tableAround } from '../tables/contents/table-place'
import { getTableToolbarStateAt } from '../tables/contents/table-state'

// What lay under the pointer when a menu was asked for. The press itself moves the caret
// and can end a selection of cells: it is looked at before anything else happens.

export interface RichContextCapture {
  snapshot: ContextMenuSnapshot
  // In the link that the menu is about.
  linkPos: number | null
  client: { x: number; y: number }
}

/**
 * Both the plugin and richLiveState use this one key; a state without the plugin reads as zero for
 * both counters.
 */
const contextSnapshotPluginKey = new PluginKey<SurfaceLiveState>('zelkora-context-snapshot')

export function richLiveState(state: EditorState): SurfaceLiveState {
  return contextSnapshotPluginKey.getState(state) ?? { docVersion: 0, selectionVersion: 0 }
}

// Comes before table editing, which would take the press for the beginning of a selection.
export function contextSnapshotPlugin(onSnapshot: (capture: RichContextCapture) => void): Plugin {
  // The selected cells stay selected while a menu is open over them.
  let isPinned = false
  const unpin = () => {
    isPinned = false
  }
  return new Plugin({
    key: contextSnapshotPluginKey,
    state: {
      init: () => ({ docVersion: 0, selectionVersion: 0 }),
      // A change of the document also raises the selection version, even if no selection was set.
      // From 0 and 0, typing gives 1 and 1, and moving the caret then gives 1 and 2.
      apply: ({ docChanged, selectionSet }, live) => ({
        docVersion: live.docVersion + Number(docChanged),
        selectionVersion: live.selectionVersion + Number(docChanged || selectionSet),
      }),
    },
    filterTransaction(tr, state) {
      // An edit always goes through and lifts the pin, as the cells it was set for may have
      // changed.
      if (tr.docChanged) unpin()
      const endsCells =
        tr.selectionSet && !tr.docChanged && !(tr.selection instanceof CellSelection)
      // Only a change from a cell selection to another kind is refused; one cell selection may
      // still replace another.
      return !(isPinned && endsCells && state.selection instanceof CellSelection)
    },
    // What stands beside the cells of a table keeps its presses to itself. A menu there is about the
    // row or column, which one sees selected.
    view(view) {
      const onMenu = (event: MouseEvent) => {
        const line = lineOfPart(view, event)
        if (!line) return
        const { state } = view
        // If both ends of the line are already among the selected cells, the selection stays, so a
        // menu over several rows is about all of them.
        const isSelected = [line.$anchorCell, line.$headCell].every(({ pos }) =>
          hasCell(state, pos),
        )
        if (!isSelected) {
          // Dispatched ahead of the capture, which reads the view's state and so reports the line
          // as selected.
          view.dispatch(state.tr.setSelection(line).setMeta(SCROLL_SUPPRESS_TR, true))
        }
        isPinned = true
        view.focus()
        onSnapshot(captureAt(view, event, line.$anchorCell.pos))
      }
      // In the capture phase this runs before the mousedown handler below: every press drops the
      // old pin first, and a secondary press over selected cells sets it anew.
      view.dom.addEventListener('mousedown', unpin, true)
      view.dom.addEventListener('contextmenu', onMenu, true)
      return {
        destroy() {
          view.dom.removeEventListener('mousedown', unpin, true)
          view.dom.removeEventListener('contextmenu', onMenu, true)
        },
      }
    },
    props: {
      handleDOMEvents: {
        mousedown(view, event) {
          if (!isSecondaryPointerGesture(event, uiPlatform())) return false
          // Taken before anything is prevented or focused, so that it shows the selection as the
          // press found it.
          const capture = captureAt(view, event)
          onSnapshot(capture)
          const { hasCellSelection, clickedInsideSelection } = capture.snapshot.selection
          // Pins whenever the press lies in selected cells; captureAt has already checked that the
          // pressed cell is one of them.
          isPinned = hasCellSelection
          // Where a selection begins or ends at a picture, Chrome takes no place in it for a part
          // of it, and would put the caret there.
          const isKept = clickedInsideSelection && !(view.state.selection instanceof NodeSelection)
          // False leaves the press to the editor and the browser, which may move the caret to it.
          if (!isPinned && !isKept) return false
          event.preventDefault()
          // With the default prevented the browser no longer moves the focus, so it is done by
          // hand.
          if (!isPinned) view.focus()
          return true
        },
        keydown: unpin,
        blur: unpin,
      },
    },
  })
}

/**
 * The cell is normally found from the event's target. The menu beside the cells passes its own,
 * because there the target is a part of the table's chrome.
 */
function captureAt(
  view: EditorView,
  event: MouseEvent,
  cellPos = pressedCell(view, event),
): RichContextCapture {
  const { state } = view
  // Null if the press hits no place in the document; it then counts as inside only if it lies in
  // selected cells.
  const pos = view.posAtCoords({ left: event.clientX, top: event.clientY })?.pos ?? null
  const anchor = event.target instanceof Element ? event.target.closest('a[href]') : null
  const linkPos = anchor ? view.posAtDOM(anchor, 0) : null
  const isInCells =
    cellPos !== null && state.selection instanceof CellSelection && hasCell(state, cellPos)
  // What is chosen in the menu of another cell is done there, and not at the caret.
  const pressed =
    isInCells || cellPos === null ? state : EditorState.create(caretIntoCellTr(state.tr, cellPos))
  // These come from the real selection, not from the state with the caret moved into the pressed
  // cell. Both ends count: with 5 to 9 selected, a press at 5 or at 9 is inside.
  const { from, to, empty } = state.selection
  const isInside = isInCells || (!empty && pos !== null && from <= pos && pos <= to)
  return {
    linkPos,
    client: { x: event.clientX, y: event.clientY },
    snapshot: {
      invokedBy: 'mouse',
      selection: selectionSnapshot(state, isInside, isInCells),
      locked: 'no',
      surface: {
        kind: 'rich',
        hit: {
          ...tableHit(pressed, cellPos),
          ...(linkPos !== null && linkHit(state, linkPos)),
        },
      },
    },
  }
}

function pressedCell(view: EditorView, { target }: MouseEvent): number | null {
  const cell = dataCellAround(view, target)
  return cell && cellDocPos(view, cell)
}

/**
 * The state may be the temporary one that captureAt makes for a cell outside the selection, so
 * that merging and splitting are judged for that cell. Outside a table the result is empty and
 * adds nothing to the hit.
 */
function tableHit(state: EditorState, cellPos: number | null): RichContextHit {
  const place = cellPos === null ? null : tableAround(state.doc.resolve(cellPos))
  const table = place && getTableToolbarStateAt(state, place.tablePos)
  if (!table) return {}
  const { tablePos, canMerge, canSplit, sortActive } = table
  return { tableCell: { tablePos, cellPos, canMerge, canSplit, sortActive } }
}

// For the menu key. Null while something else has the focus.
export function buildRichKeyboardCapture(view: EditorView): RichContextCapture | null {
  if (!view.hasFocus()) return null
  const { state } = view
  const { head } = state.selection
  // The menu opens at the moving end of the selection, not at its start.
  const { left, top, right, bottom } = view.coordsAtPos(head)
  const link = linkTargetAtPos(state, head)
  // No pointer is involved, so nothing counts as clicked inside. The width is kept from going
  // negative, should the right edge lie left of the left one.
  return {
    linkPos: link?.from ?? null,
    client: { x: left, y: top },
    snapshot: {
      invokedBy: 'keyboard',
      caretRect: { x: left, y: top, width: Math.max(0, right - left), height: bottom - top },
      selection: selectionSnapshot(state, false, state.selection instanceof CellSelection),
      locked: 'no',
      surface: {
        kind: 'rich',
        hit: { ...tableHit(state, cellPosAt(state, head)), ...(link && linkHit(state, link.from)) },
      },
    },
  }
}

function selectionSnapshot(
  state: EditorState,
  clickedInsideSelection: boolean,
  hasCellSelection: boolean,
): SnapshotSelection {
  const { selection } = state
  // Only the test for whole blocks uses the selection as forLines gives it; the other answers come
  // from the selection as it stands.
  const { $from, $to, empty, from, to } = forLines(state).selection
  // Depth 1 is the top-level block: the selection has to start where the content of its first
  // block starts and end where that of its last one ends. Half a paragraph fails at one of the
  // two.
  const isWhole =
    !empty &&
    $from.depth > 0 &&
    from === $from.start(1) &&
    // Behind a picture.
    ($to.depth === 0 || to === $to.end(1))
  return {
    empty: selection.empty,
    wholeBlocks: isWhole,
    hasTextSelection:
      !selection.empty && (selection instanceof TextSelection || selection instanceof AllSelection),
    clickedInsideSelection,
    hasCellSelection,
  }
}

function linkHit(state: EditorState, pos: number): RichContextHit {
  const link = linkTargetAtPos(state, pos)
  if (!link) return {}
  const { href, zelkoraItemId } = link
  // An item link may have no id yet, so its address counts as well; the id is then given as an
  // empty string.
  const isItem = zelkoraItemId !== null || /^zelkora:/i.test(href)
  return isItem
    ? { chip: { href, itemId: zelkoraItemId ?? '' } }
    : { webLink: { href, isFile: isFileHref(href) } }
}

/**
 * Null outside a table, which tableHit takes as no cell.
 */
function cellPosAt({ doc }: EditorState, pos: number): number | null {
  return cellAround(doc.resolve(pos))?.pos ?? null
}

function hasCell({ selection }: Pick<Transaction, 'selection'>, cellPos: number): boolean {
  let isSelected = false
  if (selection instanceof CellSelection) {
    // The walk over the cells can't be stopped early, so a match once found is kept through the
    // rest.
    selection.forEachCell((_cell, pos) => {
      isSelected ||= pos === cellPos
    })
  }
  return isSelected
}
