/*
 * Decorates the rows of tables with sort and filter buttons, row numbers, an ink attribute for
 * coloured cells and the look of a sticky first column. The plugin state is one decoration set:
 * decorateRows builds it whole, and updateRows carries it through ordinary transactions with the
 * help of the look object. The buttons and badges are widgets whose handlers find their cell again
 * from the DOM when pressed, then select a row, sort, or hand a filter request to the caller. Two
 * further props keep the caret from landing behind a button.
 */
import type { Node, ResolvedPos } from 'prosemirror-model'
import { type EditorState, Plugin, PluginKey, Selection } from 'prosemirror-state'
import { CellSelection, TableMap } from 'prosemirror-tables'
import { Decoration, type DecorationSet, type EditorView } from 'prosemirror-view'
import { inkOn } from '../../../../shared/editor/ink'
import { parseTableFilters } from '../../../../shared/editor/row-filters'
import type { TableFeatures } from '../../../../shared/editor/schema/table-nodes'
import { setDomTip, subscribeLocale, translateCached } from '../../../ui'
import { SCROLL_SUPPRESS_TR } from '../../core/transaction-metas'
import { isCovered } from '../contents/cells'
import { canReorderRows, execToggleSortColumn } from '../contents/row-order'
import { featuresOf, firstBodyRow, tableHasHeaderRow } from '../contents/table-attrs'
import { type TablePlace, tableAround } from '../contents/table-place'
import type { TableRequest } from '../menus/table-requests'
import { decorateRows, type RowLook, type RowPlace, updateRows } from './row-decorations'
import { cellDocPos } from './table-dom'

const SORT_ICON = { none: '⇅', asc: '▲', desc: '▼' } as const

const SHOWN_FEATURES = [
  'sortEnabled',
  'filterEnabled',
  'rowNumbers',
  'stickyFirstCol',
  'sortCol',
  'sortDir',
  'filters',
] as const satisfies (keyof TableFeatures)[]

const tableChromePluginKey = new PluginKey<DecorationSet>('zelkoraTableChrome')

// The buttons in the header and the numbers of the rows. They are no part of the page.
export function tableChromePlugin(onRequest: (request: TableRequest) => void): Plugin {
  const look: RowLook = {
    // Compares the facts of the whole table that the decorations of a single row draw on. Whatever
    // else decorate comes to read from the table has to be compared here too, or be listed in
    // SHOWN_FEATURES.
    isSame: (before, now) =>
      SHOWN_FEATURES.every(name => featuresOf(before)[name] === featuresOf(now)[name]) &&
      firstBodyRow(before) === firstBodyRow(now) &&
      canReorderRows(before) === canReorderRows(now) &&
      hasSameNumbers(before, now),
    decorate: place => [
      ...inkOfCells(place),
      ...firstCellChrome(place),
      ...headerChrome(place, onRequest),
    ],
  }
  return new Plugin<DecorationSet>({
    key: tableChromePluginKey,
    state: {
      init: (_config, { doc }) => decorateRows(doc, look),
      apply: (tr, set) =>
        tr.getMeta(tableChromePluginKey) ? decorateRows(tr.doc, look) : updateRows(set, tr, look),
    },
    // Its hints are in the language of the interface.
    view: view => {
      const redraw = () => view.dispatch(view.state.tr.setMeta(tableChromePluginKey, true))
      return { destroy: subscribeLocale(redraw) }
    },
    props: {
      decorations: (state: EditorState) => tableChromePluginKey.getState(state),
      // Only a collapsed selection is corrected; null leaves the choice to the editor's default.
      createSelectionBetween: (_view, $anchor, $head) =>
        $anchor.pos === $head.pos ? caretBesideButton($head) : null,
      // With cells selected the editor asks nobody else.
      handleClick({ state, dispatch }, pos, event) {
        // A click with Shift extends a selection, so it is not turned into a caret.
        const caret = event.shiftKey ? null : caretBesideButton(state.doc.resolve(pos))
        if (caret) dispatch(state.tr.setSelection(caret))
        return caret !== null
      },
    },
  })
}

// Beside the word in a header the browser puts the caret behind the button of the cell. From there the
// editor would look for a text further on, and one would write into the next column.
function caretBesideButton($pos: ResolvedPos): Selection | null {
  // Matches the roles cell and header_cell. The parent is the cell itself only when the position
  // lies between its blocks, not inside a paragraph. With a node before and none after, it is the
  // end of the cell, and the search goes backwards into that last block.
  const isInCell = $pos.parent.type.spec.tableRole?.endsWith('cell')
  return isInCell && $pos.nodeBefore && !$pos.nodeAfter ? Selection.near($pos, -1) : null
}

function inkOfCells({ table, row, pos }: RowPlace): Decoration[] {
  const looks: Decoration[] = []
  table.child(row).forEach((cell, offset) => {
    const ink = cell.attrs.background && inkOn(cell.attrs.background)
    // One step past the row's start is its first cell. For a row at 10 whose first cell has size
    // 8, the cells start at 11 and 19.
    const from = pos + 1 + offset
    if (ink) looks.push(Decoration.node(from, from + cell.nodeSize, { 'data-ink': ink }))
  })
  return looks
}

function firstCellChrome({ table, row, pos }: RowPlace): Decoration[] {
  const { rowNumbers, stickyFirstCol } = featuresOf(table)
  const cell = table.child(row).firstChild
  const map = TableMap.get(table)
  // Where a merged cell from above covers the first column, the row's first child stands in a
  // later column and must get neither number nor sticky look.
  if (!cell || (!rowNumbers && !stickyFirstCol) || isCovered(map, row, 0)) return []
  const [from, to] = [pos + 1, pos + 1 + cell.nodeSize]
  const names = [
    rowNumbers && 'note-table-rownum-cell',
    stickyFirstCol && 'note-table-stickycol-cell',
  ]
  const { background } = cell.attrs
  // The colours of cells are faint: the others would shine through as they scroll below it.
  const layers = [background, 'var(--color-editor-bg)'].map(
    color => `linear-gradient(${color} 0 0)`,
  )
  // The first layer is painted on top, so the cell's colour lies over the editor's. Without a
  // colour of its own the cell gets no inline style.
  const look = Decoration.node(from, to, {
    class: names.filter(Boolean).join(' '),
    ...(stickyFirstCol && background && { style: `background-image: ${layers.join()}` }),
  })
  return rowNumbers ? [look, rowNumberBadge(table, row, from + 1)] : [look]
}

function rowNumberBadge(table: Node, row: number, pos: number): Decoration {
  // Rows above the body count as 0 and give index -1, shown as '#'. With a first body row of 1,
  // row 0 shows '#', and row 1 has index 0 and shows '1'.
  const index = numberOf(table, row) - 1
  const text = index < 0 ? '#' : String(index + 1)
  const isMovable = index >= 0 && canReorderRows(table)
  const draw = (view: EditorView) => {
    const badge = document.createElement('span')
    badge.className = 'note-table-rownum-badge'
    badge.classList.toggle('note-table-rownum-badge--draggable', isMovable)
    badge.contentEditable = 'false'
    if (index >= 0) badge.dataset.bodyIndex = String(index)
    badge.textContent = text
    setDomTip(
      badge,
      translateCached(isMovable ? 'tableChrome.rowDragToMove' : 'tableMenu.selectRow'),
    )
    onPress(badge, () => selectRowOf(view, badge))
    return badge
  }
  // ProseMirror may keep the element of a widget whose key is unchanged. The number and the
  // movable state are therefore in the key, as the badge's text, class and body index depend on
  // them.
  return Decoration.widget(pos, draw, { ...WIDGET, side: -1, key: `row ${text} ${isMovable}` })
}

// A row into whose first place a merged cell reaches has none, and the next one goes on.
function numberOf(table: Node, row: number): number {
  const map = TableMap.get(table)
  // With a first body row of 1 and row 2 covered, row 3 counts rows 1 and 3 and gets number 2. A
  // row above the body never enters the loop and gets 0.
  let number = 0
  for (let at = firstBodyRow(table); at <= row; at++) if (!isCovered(map, at, 0)) number++
  return number
}

/**
 * Merging or splitting cells in the first column shifts the numbers of rows further down whose own
 * nodes did not change.
 */
function hasSameNumbers(before: Node, now: Node): boolean {
  const [old, own] = [TableMap.get(before), TableMap.get(now)]
  return now.children.every((_, row) => isCovered(old, row, 0) === isCovered(own, row, 0))
}

// The editor leaves them alone.
const WIDGET = { ignoreSelection: true, stopEvent: () => true }

// With a press the editor would lose its caret.
function onPress(element: HTMLElement, run: () => void): void {
  element.addEventListener('mousedown', event => event.preventDefault())
  element.addEventListener('click', event => {
    event.preventDefault()
    run()
  })
}

function selectRowOf(view: EditorView, element: Element): void {
  const cell = element.closest('td, th')
  // Null both when the element stands in no cell and when the cell has no known position.
  const pos = cell && cellDocPos(view, cell)
  if (pos === null) return
  const { doc, tr } = view.state
  const line = tr.setSelection(CellSelection.rowSelection(doc.resolve(pos)))
  view.dispatch(line.setMeta(SCROLL_SUPPRESS_TR, true))
  // The prevented mousedown gave the editor no focus, so it is set here.
  view.focus()
}

function headerChrome(
  { table, row, pos }: RowPlace,
  onRequest: (request: TableRequest) => void,
): Decoration[] {
  const { sortEnabled, filterEnabled, sortCol, sortDir, filters: raw } = featuresOf(table)
  // Only the first row carries buttons, and only where it is a header and at least one of the two
  // features is on.
  if (row > 0 || (!sortEnabled && !filterEnabled) || !tableHasHeaderRow(table)) return []
  const filters = parseTableFilters(raw)
  const map = TableMap.get(table)
  const decorations: Decoration[] = []
  // The offset counts from inside the row, while the map counts from inside the table, one token
  // earlier. If the first cell spans two columns and has size 6, the second is looked up at 7 and
  // gives column 2, though it is child 1.
  table.child(0).forEach((cell, offset) => {
    // Behind a merged cell the next one is not the next column.
    const column = map.colCount(offset + 1)
    const start = pos + 1 + offset
    const end = start + cell.nodeSize
    const direction = sortCol === column ? (sortDir ?? 'none') : 'none'
    if (sortEnabled) {
      // The sorted look spans the whole cell from start to end; the buttons go inside it, sorting
      // before the content and filtering after it.
      if (direction !== 'none') {
        const look = { class: 'note-table-header-cell--sorted' }
        decorations.push(Decoration.node(start, end, look))
      }
      decorations.push(sortButton(start + 1, column, direction))
    }
    if (filterEnabled) {
      decorations.push(filterButton(end - 1, column, filters[column] ?? '', onRequest))
    }
  })
  return decorations
}

function sortButton(pos: number, column: number, direction: keyof typeof SORT_ICON): Decoration {
  const draw = (view: EditorView) => {
    const button = headerButton('note-table-sort', column, direction !== 'none')
    button.dataset.sort = direction
    button.textContent = SORT_ICON[direction]
    name(button, translateCached('tableChrome.sortColumn'))
    onPress(button, () => {
      // The table is looked up on each press, because edits above it can move it while the button
      // stays the same element.
      const place = tableOf(view, button)
      if (place) execToggleSortColumn(view, column, place.tablePos)
    })
    return button
  }
  return Decoration.widget(pos, draw, { ...WIDGET, side: -1, key: `sort ${column} ${direction}` })
}

function filterButton(
  pos: number,
  column: number,
  current: string,
  onRequest: (request: TableRequest) => void,
): Decoration {
  // A filter of spaces alone counts as inactive, yet the request still passes its text on
  // unchanged.
  const isActive = current.trim() !== ''
  const draw = (view: EditorView) => {
    const button = headerButton('note-table-filter-btn', column, isActive)
    const icon = button.appendChild(document.createElement('span'))
    icon.className = 'note-table-filter-btn-icon'
    icon.setAttribute('aria-hidden', 'true')
    name(button, translateCached('tableChrome.filterColumn'))
    // The aria-label keeps the general wording; only the hint names the filter in force.
    if (isActive) setDomTip(button, translateCached('tableChrome.filterActive', { value: current }))
    onPress(button, () => {
      const place = tableOf(view, button)
      const anchor = button.getBoundingClientRect()
      if (place) {
        onRequest({ kind: 'filter', tablePos: place.tablePos, column, current, anchor })
      }
    })
    return button
  }
  // The handler holds the column and the filter text, so both belong in the key: a kept button
  // would otherwise send an outdated text with its request.
  return Decoration.widget(pos, draw, { ...WIDGET, side: 1, key: `filter ${column} ${current}` })
}

function headerButton(className: string, column: number, isActive: boolean): HTMLButtonElement {
  const button = document.createElement('button')
  button.type = 'button'
  button.className = isActive ? `${className} ${className}--active` : className
  button.contentEditable = 'false'
  button.dataset.col = String(column)
  return button
}

function name(button: HTMLElement, text: string): void {
  button.setAttribute('aria-label', text)
  setDomTip(button, text)
}

// None in a page that is only read.
function tableOf(view: EditorView, element: Element): TablePlace | null {
  if (!view.editable) return null
  const cell = element.closest('td, th')
  const pos = cell && cellDocPos(view, cell)
  return pos === null ? null : tableAround(view.state.doc.resolve(pos))
}
