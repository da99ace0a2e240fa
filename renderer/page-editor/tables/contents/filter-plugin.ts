import type { Node, ResolvedPos } from 'prosemirror-model'
import {
  type EditorState,
  Plugin,
  PluginKey,
  Selection,
  TextSelection,
  type Transaction,
} from 'prosemirror-state'
import { cellAround, moveCellForward, TableMap } from 'prosemirror-tables'
import { Decoration, type DecorationSet } from 'prosemirror-view'
import type { Locale } from '../../../../shared/settings/record'
import { DOM_TIP_ATTR, translateCached } from '../../../ui'
import { type Reach, reachOf } from '../../core/reach'
import { TABLE_FILTER_EXEMPT_TR } from '../../core/transaction-metas'
import {
  changedTables,
  decorateRows,
  type RowLook,
  type RowPlace,
  updateRows,
} from '../chrome/row-decorations'
import { shownLocale } from './cells'
import { activeFilters, filterCondition, tableBodyRowHidden } from './filters'
import { featuresOf, firstBodyRow, isNoteTable } from './table-attrs'
import {
  cellPosAt,
  rowStart,
  type TablePlace,
  tableAround,
  tableInfoAtPos,
  tablesIn,
} from './table-place'

// Hides the rows that their table's filter leaves out. A row that is added while a filter is on
// is empty at first and would vanish under the hand: it is exempt, and stays until the filter is
// applied anew. So do rows that stop to fit while they are selected, until the selection leaves them:
// the browser would put the rest of a word into another row, and cells that were cut would come back
// into others.

type ExemptMeta =
  | { clear: 'all' }
  | { clear: 'table'; tablePos: number }
  // The filters moved with their columns, and say the same.
  | { keepExempt: number }
  // A search or a link leads to this place.
  | { show: number }
  // One comes back to the row in which one was.
  | { isBack: true }

interface TableFilterExemptState {
  // Each exempt row by a position in its first cell, before whatever is written there.
  entries: readonly number[]
  // Selected rows that stopped to fit, likewise.
  written: readonly number[]
  // What it compares with depends on it.
  locale: Locale
  decos: DecorationSet
}

const tableFilterExemptKey = new PluginKey<TableFilterExemptState>('zelkoraTableFilterExempt')

export function setTableFilterExemptMeta(tr: Transaction, meta: ExemptMeta): Transaction {
  return tr.setMeta(TABLE_FILTER_EXEMPT_TR, meta)
}

export function tableFeaturesPlugin(): Plugin<TableFilterExemptState> {
  return new Plugin<TableFilterExemptState>({
    key: tableFilterExemptKey,
    state: {
      init: (_config, { doc }) => ({
        entries: [],
        written: [],
        locale: shownLocale(),
        decos: decorateRows(doc, lookFor(new Set())),
      }),
      apply(tr, state) {
        const entries = exemptAfter(tr, state.entries)
        const written = writtenAfter(tr, state.decos)
        const locale = shownLocale()
        const exempt = new Set([...entries, ...written])
        const before = [...state.entries, ...state.written].map(pos => tr.mapping.map(pos, 1))
        const isSame =
          locale === state.locale &&
          new Set(before).size === exempt.size &&
          before.every(pos => exempt.has(pos))
        const look = lookFor(exempt)
        const decos = isSame ? updateRows(state.decos, tr, look) : decorateRows(tr.doc, look)
        return { entries, written, locale, decos }
      },
    },
    appendTransaction(transactions, before, state) {
      const isMove = transactions.some(tr => tr.selectionSet) && before.doc === state.doc
      const selection = isMove ? beyondHiddenRows(before.selection, state) : null
      return selection && state.tr.setSelection(selection).scrollIntoView()
    },
    props: {
      decorations: state => tableFilterExemptKey.getState(state)?.decos,
    },
  })
}

function writtenAfter(tr: Transaction, decos: DecorationSet): readonly number[] {
  const rows = isClearing(tr) ? [] : selectedAgainstFilter(tr)
  if (rows.length === 0) return []
  const hidden = new Set(hiddenIn(decos).map(pos => tr.mapping.map(pos)))
  // Whatever comes with a selection of its own, as undo does, can have written the table anew: of that
  // only the row with the caret is known to be in sight.
  const isNew = tr.docChanged && tr.selectionSet
  const isWritten = tr.docChanged || tr.getMeta(TABLE_FILTER_EXEMPT_TR)?.isBack
  return rows
    .filter(({ pos, hasHead }) => (isWritten && hasHead) || !(isNew || hidden.has(pos)))
    .map(({ pos }) => probeOf(pos))
}

function selectedAgainstFilter({ doc, selection }: Transaction) {
  const rows: { pos: number; hasHead: boolean }[] = []
  if (tablesIn(doc).length === 0) return rows
  const { from, to } = reachOf(selection)
  doc.nodesBetween(from, to, (node, pos, table, row) => {
    const filters = node.type.spec.tableRole === 'row' && table ? activeFilters(table) : null
    if (table && filters && tableBodyRowHidden(table, row, filters)) {
      const { head } = selection
      rows.push({ pos, hasHead: pos < head && head < pos + node.nodeSize })
    }
    return !node.isTextblock
  })
  return rows
}

function isClearing(tr: Transaction): boolean {
  return tr.getMeta(TABLE_FILTER_EXEMPT_TR)?.clear === 'table'
}

// Whether the page shows a row of the table now.
export function isRowHidden(state: EditorState, tablePos: number, row: number): boolean {
  const table = state.doc.nodeAt(tablePos)
  const filters = isNoteTable(table) ? activeFilters(table) : null
  if (!table || !filters || !tableBodyRowHidden(table, row, filters)) return false
  const { entries = [], written = [] } = tableFilterExemptKey.getState(state) ?? {}
  if (entries.length === 0 && written.length === 0) return true
  const probe = probeOf(rowStart(table, tablePos, row))
  return !written.includes(probe) && !entries.includes(probe)
}

// Where the rows begin that the page doesn't show in some part of it.
export function hiddenRows(state: EditorState, { from, to }: Reach): ReadonlySet<number> {
  const { decos } = tableFilterExemptKey.getState(state) ?? {}
  return new Set(decos && hiddenIn(decos, from, to))
}

export function shownRows(state: EditorState, { table, tablePos }: TablePlace): number[] {
  const hidden = hiddenRows(state, { from: tablePos, to: tablePos + table.nodeSize })
  const rows: number[] = []
  table.forEach((_row, offset, row) => {
    if (!hidden.has(tablePos + 1 + offset)) rows.push(row)
  })
  return rows
}

function hiddenIn(decos: DecorationSet, from?: number, to?: number): number[] {
  return decos.find(from, to, ({ isHidden }) => isHidden).map(row => row.from)
}

// Rows of a table that are shown against its filter.
export function countTableExemptRows(state: EditorState, tablePos: number): number {
  const { entries = [] } = tableFilterExemptKey.getState(state) ?? {}
  return entries.filter(pos => {
    const place = resolveExemptRow(state.doc, pos)
    const filters = place?.tablePos === tablePos ? activeFilters(place.table) : null
    return place && filters && tableBodyRowHidden(place.table, place.row, filters)
  }).length
}

function probeOf(rowPos: number): number {
  return rowPos + 2
}

function resolveExemptRow(doc: Node, pos: number): Omit<RowPlace, 'pos'> | null {
  if (pos < 0 || pos > doc.content.size) return null
  const $pos = doc.resolve(pos)
  for (let { depth } = $pos; depth > 1; depth--) {
    if ($pos.node(depth).type.name !== 'table_row') continue
    const [table, row] = [$pos.node(depth - 1), $pos.index(depth - 1)]
    const isBody = row >= firstBodyRow(table)
    return isBody ? { table, tablePos: $pos.before(depth - 1), row } : null
  }
  return null
}

function exemptAfter(tr: Transaction, entries: readonly number[]): readonly number[] {
  const meta: ExemptMeta | undefined = tr.getMeta(TABLE_FILTER_EXEMPT_TR)
  if (meta && 'clear' in meta && meta.clear === 'all') return []
  const clearedAt = meta && 'clear' in meta && meta.clear === 'table' ? meta.tablePos : null
  const keptAt = meta && 'keepExempt' in meta ? meta.keepExempt : null
  const sought = meta && 'show' in meta ? hiddenRowAt(tr.doc, meta.show) : []
  if (!tr.docChanged && clearedAt === null) return [...new Set([...entries, ...sought])]
  const changed = changedTables(tr)
  const kept = entries.flatMap(pos => {
    const { deleted, pos: moved } = tr.mapping.mapResult(pos, 1)
    const place = deleted ? null : resolveExemptRow(tr.doc, moved)
    if (!place || place.tablePos === clearedAt) return []
    const change = changed.find(({ tablePos }) => tablePos === place.tablePos)
    const isRefiltered =
      change !== undefined &&
      place.tablePos !== keptAt &&
      (change.before === null || hasOtherFilters(change.before, change.table))
    return isRefiltered ? [] : [moved]
  })
  return [...new Set([...kept, ...detectBirths(tr), ...sought])]
}

function hiddenRowAt(doc: Node, pos: number): number[] {
  const place = resolveExemptRow(doc, pos)
  const filters = place && activeFilters(place.table)
  const isHidden = filters && tableBodyRowHidden(place.table, place.row, filters)
  return isHidden ? [probeOf(rowStart(place.table, place.tablePos, place.row))] : []
}

function hasOtherFilters(before: Node, now: Node): boolean {
  const [old, own] = [featuresOf(before), featuresOf(now)]
  return old.filterEnabled !== own.filterEnabled || old.filters !== own.filters
}

// Rows that were added under a filter and don't fit it. A table that was written anew, by a paste,
// has no row of before: its last ones are the new ones then.
function detectBirths(tr: Transaction): number[] {
  return changedTables(tr).flatMap(({ table, tablePos, before, beforePos }) => {
    const growth = before ? table.childCount - before.childCount : 0
    const filters = growth > 0 ? activeFilters(table) : null
    if (!before || !filters) return []
    const survivors = new Set<number>()
    let old = beforePos + 1
    for (const row of before.children) {
      const { deleted, pos } = tr.mapping.mapResult(probeOf(old), 1)
      if (!deleted) survivors.add(pos)
      old += row.nodeSize
    }
    let pos = tablePos + 1
    const added: { probe: number; row: number }[] = []
    for (const [row, line] of table.children.entries()) {
      const probe = probeOf(pos)
      if (row >= firstBodyRow(table) && !survivors.has(probe)) added.push({ probe, row })
      pos += line.nodeSize
    }
    return added
      .slice(-growth)
      .filter(({ row }) => tableBodyRowHidden(table, row, filters))
      .map(({ probe }) => probe)
  })
}

function lookFor(exempt: ReadonlySet<number>): RowLook {
  return {
    isSame: (before, now) =>
      firstBodyRow(before) === firstBodyRow(now) &&
      filterCondition(before) === filterCondition(now),
    decorate({ table, row, pos }) {
      const filters = activeFilters(table)
      if (!filters || !tableBodyRowHidden(table, row, filters)) return []
      const isExempt = exempt.has(probeOf(pos))
      const look = isExempt
        ? {
            class: 'note-table-row-exempt',
            [DOM_TIP_ATTR]: translateCached('noteTable.rowExemptTip'),
          }
        : { class: 'note-table-row-hidden' }
      const end = pos + table.child(row).nodeSize
      return [Decoration.node(pos, end, look, { isHidden: !isExempt })]
    },
  }
}

interface CellPlace {
  tablePos: number
  row: number
  column: number
}

function cellPlaceAt(doc: Node, pos: number): CellPlace | null {
  const $cell = cellAround(doc.resolve(pos))
  const place = $cell && tableAround($cell)
  if (!place) return null
  const { left, top } = TableMap.get(place.table).findCell($cell.pos - place.tablePos - 1)
  return { tablePos: place.tablePos, row: top, column: left }
}

function isInHiddenRow(state: EditorState, pos: number): boolean {
  const place = tablesIn(state.doc).length > 0 ? cellPlaceAt(state.doc, pos) : null
  return place !== null && isRowHidden(state, place.tablePos, place.row)
}

// A caret that moves passes over hidden rows. Null: there is nothing to pass.
function beyondHiddenRows(before: Selection, state: EditorState): Selection | null {
  const { doc, selection } = state
  // Of several cells others can be shown.
  const others = selection.ranges.slice(1).map(({ $from }) => $from.pos)
  if (![selection.head, ...others].every(pos => isInHiddenRow(state, pos))) return null
  const place = cellPlaceAt(doc, selection.head)
  const info = place && tableInfoAtPos(doc, place.tablePos)
  if (!place || !info) return null
  const from = cellPlaceAt(doc, before.head)
  const isStay = from?.tablePos === place.tablePos && from.row === place.row
  if (isStay) return null
  const dir = selection.head >= before.head ? 1 : -1
  let { row } = place
  while (row >= 0 && row < info.table.childCount && isRowHidden(state, place.tablePos, row)) {
    row += dir
  }
  const cellPos = cellPosAt(info, row, place.column)
  if (cellPos !== null) {
    const $cell = doc.resolve(cellPos)
    // Tab selects what a cell holds. Whoever came here otherwise would write over it.
    const $hidden = cellAround(selection.$head)
    const isTab = $hidden && wholeCell($hidden).eq(selection)
    return isTab ? wholeCell($cell) : Selection.near(doc.resolve(cellPos + 1), 1)
  }
  const edge = dir > 0 ? place.tablePos + info.table.nodeSize : place.tablePos
  const beside = Selection.near(doc.resolve(edge), dir)
  // Nothing stands there.
  return isInHiddenRow(state, beside.head) ? before : beside
}

function wholeCell($cell: ResolvedPos): Selection {
  return TextSelection.between($cell, moveCellForward($cell))
}
