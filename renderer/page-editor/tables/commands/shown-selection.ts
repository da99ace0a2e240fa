import type { ResolvedPos } from 'prosemirror-model'
import { type EditorState, Plugin, type Selection, SelectionRange } from 'prosemirror-state'
import { CellSelection, nextCell } from 'prosemirror-tables'
import { Transform } from 'prosemirror-transform'
import { deleteAcrossCells } from '../../blocks/layout/layout-cells'
import { reachOf } from '../../core/reach'
import { SCROLL_SUPPRESS_TR } from '../../core/transaction-metas'
import { hiddenRows } from '../contents/filter-plugin'

// No selection holds rows that a filter hides: marks, lists and the like go by its ranges, and copying
// by its content, so that none of them has to ask. Hidden rows are only deleted with their whole table.
export function shownSelectionPlugin(): Plugin {
  return new Plugin({
    appendTransaction(transactions, _before, state) {
      const selection = shownSelection(state)
      const isInSight = transactions.some(
        tr => tr.getMeta('pointer') || tr.getMeta(SCROLL_SUPPRESS_TR),
      )
      return selection && state.tr.setSelection(selection).setMeta(SCROLL_SUPPRESS_TR, isInSight)
    },
  })
}

// Null: it holds none.
function shownSelection(state: EditorState): Selection | null {
  const { selection } = state
  const hidden = selection.empty ? null : hiddenRows(state, reachOf(selection))
  if (!hidden?.size) return null
  const isCells = selection instanceof CellSelection
  const ranges = isCells
    ? selection.ranges.filter(({ $from }) => !hidden.has($from.before(-1)))
    : shownRanges(selection, hidden)
  if (ranges.length === 0 || placesOf(ranges) === placesOf(selection.ranges)) return null
  const whole = isCells ? betweenShownCells(selection, hidden) : selection
  // Of its own kind for whoever asks, and as it was again once the page changes.
  const { $from, $to } = selection
  return Object.create(whole, {
    ranges: { value: ranges },
    content: { value: () => shownContent(state, whole, hidden) },
    ...(!isCells && {
      ...{ $from: { value: $from }, $to: { value: $to } },
      replace: { value: whole.replace.bind(whole) },
      replaceWith: { value: whole.replaceWith.bind(whole) },
    }),
  })
}

function placesOf(ranges: readonly SelectionRange[]): string {
  return ranges.map(({ $from, $to }) => `${$from.pos}-${$to.pos}`).join()
}

// One types into the cell where the selection began, and goes on from where it ends.
function betweenShownCells(selection: CellSelection, hidden: ReadonlySet<number>): CellSelection {
  const { $anchorCell, $headCell } = selection
  const dir = $anchorCell.pos < $headCell.pos ? 1 : -1
  const $anchor = shownCell($anchorCell, dir, hidden)
  const $head = shownCell($headCell, -dir, hidden)
  return $anchor && $head ? new CellSelection($anchor, $head) : selection
}

// This one, or the next in its column.
export function shownCell(
  $cell: ResolvedPos | null,
  dir: number,
  hidden: ReadonlySet<number>,
): ResolvedPos | null {
  let $shown = $cell
  while ($shown && hidden.has($shown.before())) $shown = nextCell($shown, 'vert', dir)
  return $shown
}

// Where a table has hidden rows, each of its cells is a range for itself.
function shownRanges({ $from, from, to }: Selection, hidden: ReadonlySet<number>) {
  const { doc } = $from
  const ranges: SelectionRange[] = []
  const add = (start: number, end: number) => {
    if (start < end) ranges.push(new SelectionRange(doc.resolve(start), doc.resolve(end)))
  }
  let outside = from
  doc.nodesBetween(from, to, (node, pos) => {
    const end = pos + node.nodeSize
    const role = node.type.spec.tableRole
    if (hidden.has(pos)) return false
    if (pos < from && to < end) return true
    if (role === 'table') {
      if (![...hidden].some(row => pos < row && row < end)) return false
      add(outside, pos)
      outside = end
    }
    const isCell = role?.endsWith('cell')
    if (isCell) add(Math.max(from, pos + 1), Math.min(to, end - 1))
    return !isCell && !node.isTextblock
  })
  add(outside, to)
  return ranges
}

// As if the page were without those rows, and without the filter that would still tell of them. What is cut
// or dragged away takes them along where they go with their table.
function shownContent(state: EditorState, selection: Selection, hidden: ReadonlySet<number>) {
  const isLeaving = /^(?:cut|dragstart)$/.test(window.event?.type ?? '')
  const left = isLeaving ? (deleteAcrossCells(state) ?? state.tr.deleteSelection()) : null
  const page = new Transform(state.doc)
  for (const pos of [...hidden].sort((one, other) => other - one)) {
    if (left?.mapping.mapResult(pos + 1).deleted) continue
    page.delete(pos, pos + (page.doc.nodeAt(pos)?.nodeSize ?? 0))
    const $place = page.doc.resolve(pos)
    if ($place.parent.attrs.filters) page.setNodeAttribute($place.before(), 'filters', null)
  }
  return selection.map(page.doc, page.mapping).content()
}
