import type { ResolvedPos } from 'prosemirror-model'
import {
  type EditorState,
  NodeSelection,
  Plugin,
  type Selection,
  TextSelection,
  type Transaction,
} from 'prosemirror-state'
import {
  CellSelection,
  cellAround,
  fixTables,
  nextCell,
  TableMap,
  tableEditing,
  tableEditingKey,
} from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import { withWholeTables } from '../../../../shared/editor/table-places'
import { OUTSIDE_TR } from '../../core/transaction-metas'
import { hiddenRows } from '../contents/filter-plugin'
import { tablesIn } from '../contents/table-place'
import { shownCell } from './shown-selection'

// The library's editing of tables, but for what it does with selections that leave a cell, with rows
// that are too short, and with what is pasted: it joins cells, and puts values below other headings.
export function tableEditingPlugin(): Plugin {
  // Otherwise a table that was selected to be deleted would only be emptied.
  const { spec } = tableEditing({ allowTableNodeSelection: true })
  return new Plugin({
    ...spec,
    props: {
      ...spec.props,
      handlePaste: undefined,
      // Arrows start at the end of what is selected. To the side the library would go on from the cell, and up
      // and down the browser would, into the one beside it.
      handleKeyDown(view, event) {
        const { selection, tr } = view.state
        if (selection instanceof TextSelection && !selection.empty && cellAround(selection.$head)) {
          const { altKey, ctrlKey, key, metaKey, shiftKey } = event
          const [axis, dir] = ARROWS[key] ?? []
          if (axis !== 'vert' || altKey || ctrlKey || metaKey || shiftKey) return false
          const end = dir === 1 ? selection.to : selection.from
          view.dispatch(tr.setSelection(TextSelection.create(tr.doc, end)))
        }
        return spec.props?.handleKeyDown?.call(this, view, event)
      },
      // Of several cells the browser selects what one holds. It can tell so once the mouse is released, and
      // only that text would stay selected.
      createSelectionBetween(view, $anchor, $head) {
        const { selection } = view.state
        const isTold = $anchor.pos === selection.anchor && $head.pos === selection.head
        const isDragged = tableEditingKey.getState(view.state) != null
        return isDragged || (isTold && selection instanceof CellSelection) ? selection : null
      },
    },
    appendTransaction(transactions, before, state) {
      const isChanged = transactions.some(tr => tr.docChanged && !tr.getMeta(OUTSIDE_TR))
      const filled = isChanged ? fillRows(state) : null
      if (filled) return filled
      const tr = (isChanged && fixTables(state, before)) || state.tr
      const settled = settledSelection(tr.selection)
      if (settled) tr.setSelection(settled)
      return settled || tr.docChanged ? tr : null
    },
  })
}

// Null: they are as long as the others.
function fillRows(state: EditorState): Transaction | null {
  const { tr } = state
  for (const { table, tablePos } of tablesIn(state.doc)) {
    const { problems } = TableMap.get(table)
    if (!problems?.some(({ type }) => type !== 'colwidth mismatch')) continue
    const whole = withWholeTables(table)
    table.forEach((row, offset, at) => {
      const wanted = whole.child(at).children
      const rowPos = tablePos + 1 + offset
      row.forEach((cell, cellOffset, index) => {
        const attrs = wanted[index]?.attrs
        const isSame =
          attrs?.colspan === cell.attrs.colspan && attrs?.rowspan === cell.attrs.rowspan
        const pos = tr.mapping.map(rowPos + 1 + cellOffset)
        if (!isSame) tr.setNodeMarkup(pos, null, attrs)
      })
      const added = wanted.slice(row.childCount)
      const end = tr.mapping.map(rowPos + row.nodeSize - 1)
      if (added.length > 0) tr.insert(end, added)
    })
  }
  return tr.docChanged ? tr : null
}

// Text is selected in one cell, or cells are. Null: it is so.
function settledSelection(selection: Selection): Selection | null {
  const { $anchor, $head } = selection
  if (selection instanceof NodeSelection) {
    const role = selection.node.type.spec.tableRole
    if (role === 'cell' || role === 'header_cell') return new CellSelection($anchor)
    const $first = role === 'row' ? $anchor.doc.resolve(selection.from + 1) : null
    return $first?.nodeAfter ? CellSelection.rowSelection($first) : null
  }
  const cells = selection instanceof TextSelection ? cellsOf(selection) : null
  if (!cells) return null
  const [$own, $other] = cells
  // A double press on an empty cell, or on the last word of one, reaches to the next.
  const isAtStart =
    $head.pos === $head.start() && $head.pos - $other.pos === $head.depth - $other.depth
  const end = $own.pos + ($own.nodeAfter?.nodeSize ?? 0)
  return isAtStart && $other.pos >= end
    ? TextSelection.between($anchor, $anchor.doc.resolve(end - 1), -1)
    : new CellSelection($own, $other)
}

// The cells of one table in which the two ends lie. Null: it is one cell, or no table.
function cellsOf({ $anchor, $head }: TextSelection): [ResolvedPos, ResolvedPos] | null {
  const shared = $anchor.sharedDepth($head.pos)
  const role = $anchor.node(shared).type.spec.tableRole
  const row = role === 'table' ? shared + 1 : role === 'row' ? shared : null
  if (row === null || $anchor.depth <= row || $head.depth <= row) return null
  const { doc } = $anchor
  return [doc.resolve($anchor.before(row + 1)), doc.resolve($head.before(row + 1))]
}

const ARROWS: Readonly<
  Record<string, ['horiz' | 'vert', -1 | 1, 'left' | 'right' | 'up' | 'down']>
> = {
  ArrowLeft: ['horiz', -1, 'left'],
  ArrowRight: ['horiz', 1, 'right'],
  ArrowUp: ['vert', -1, 'up'],
  ArrowDown: ['vert', 1, 'down'],
}

// Shift with an arrow, by words too, leads from the text of a cell to cells.
export function extendToCells(view: EditorView, event: KeyboardEvent): boolean {
  const arrow = event.shiftKey && !event.altKey ? ARROWS[event.key] : undefined
  if (!arrow) return false
  const [axis, dir, side] = arrow
  const { selection, tr } = view.state
  const cells = cellsBeyond(view.state, axis, dir)
  const isLeaving = selection instanceof CellSelection || view.endOfTextblock(side)
  if (cells && isLeaving) view.dispatch(tr.setSelection(cells).scrollIntoView())
  return cells !== null && isLeaving
}

// At the edge of the table all stays as it is: the browser would go on in the row above, or drop the
// selected cells. Null: no cell ends on that side.
export function cellsBeyond(state: EditorState, axis: 'horiz' | 'vert', dir: -1 | 1) {
  const { selection } = state
  const isCells = selection instanceof CellSelection
  const $cell = isCells ? selection.$headCell : cellLeftAt(selection, dir)
  if (!$cell) return null
  const table = { from: $cell.start(-1), to: $cell.end(-1) }
  const $next = shownCell(nextCell($cell, axis, dir), dir, hiddenRows(state, table))
  return $next ? new CellSelection(isCells ? selection.$anchorCell : $cell, $next) : selection
}

// Null: more of the cell lies on that side of the line.
function cellLeftAt(selection: Selection, dir: -1 | 1): ResolvedPos | null {
  const { $head } = selection
  if (!(selection instanceof TextSelection)) return null
  for (let depth = $head.depth - 1; depth > 0; depth--) {
    const { childCount, type } = $head.node(depth)
    const isLast = dir < 0 ? $head.index(depth) === 0 : $head.indexAfter(depth) === childCount
    if (!isLast) return null
    if (type.spec.tableRole?.endsWith('cell')) return $head.doc.resolve($head.before(depth))
  }
  return null
}
