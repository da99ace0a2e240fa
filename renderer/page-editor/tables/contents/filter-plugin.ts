import type { Node, ResolvedPos } from 'prosemirror-model'
import {
  type EditorState,
  Plugin,
  PluginKey,
  Selection,
  TextSelection,
  type Transaction,
} from 'prosemirror-state'
import { CellSelection, cellAround, moveCellForward, TableMap } from 'prosemirror-tables'
import { Decoration, type DecorationSet } from 'prosemirror-view'
import type { Locale } from '../../../../shared/settings/record'
import { DOM_TIP_ATTR, translateCached } from '../../../ui'
import { TABLE_FILTER_EXEMPT_TR } from '../../core/transaction-metas'
import {
  changedTables,
  decorateRows,
  type RowLook,
  type RowPlace,
  redrawRows,
  updateRows,
} from '../chrome/row-decorations'
import { shownLocale } from './cells'
import { activeFilters, tableBodyRowHidden } from './filters'
import { featuresOf, firstBodyRow, isNoteTable } from './table-attrs'
import { cellPosAt, rowStart, tableAround, tableInfoAtPos, tablesIn } from './table-place'

// Hides the rows that their table's filter leaves out. A row that is added while a filter is on
// is empty at first and would vanish under the hand: it is exempt, and stays until the filter is
// applied anew. So does a row that stops to fit while it is written in, until the caret leaves
// it: the browser would put the rest of the word into another row.

type ExemptMeta =
  | { clear: 'all' }
  | { clear: 'table'; tablePos: number }
  // The filters moved with their columns, and say the same.
  | { keepExempt: number }
  // A search or a link leads to this place.
  | { show: number }

interface TableFilterExemptState {
  // Each exempt row by a position in its first cell, before whatever is written there.
  entries: readonly number[]
  // The row that is written in, likewise.
  written: number | null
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
        written: null,
        locale: shownLocale(),
        decos: decorateRows(doc, lookFor([], null)),
      }),
      apply(tr, state) {
        const entries = exemptAfter(tr, state.entries)
        const written = writtenAfter(tr, state.written)
        const locale = shownLocale()
        const isSame =
          locale === state.locale &&
          entries.length === state.entries.length &&
          entries.every((pos, at) => pos === tr.mapping.map(state.entries[at] ?? -1, 1))
        const look = lookFor(entries, written)
        let decos = isSame ? updateRows(state.decos, tr, look) : decorateRows(tr.doc, look)
        const left = state.written === null ? null : tr.mapping.map(state.written, 1)
        if (left !== written) {
          for (const pos of [left, written]) decos = redrawRow(decos, tr.doc, pos, look)
        }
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

function redrawRow(
  decos: DecorationSet,
  doc: Node,
  pos: number | null,
  look: RowLook,
): DecorationSet {
  const place = pos === null ? null : resolveExemptRow(doc, pos)
  return place ? redrawRows(decos, doc, place, look, place.row, place.row) : decos
}

// Any change, an undone one too, can leave the caret in a row that doesn't fit any more.
function writtenAfter(tr: Transaction, written: number | null): number | null {
  if (tablesIn(tr.doc).length === 0) return null
  const place = cellPlaceAt(tr.doc, tr.selection.head)
  const info = place && tableInfoAtPos(tr.doc, place.tablePos)
  const isFiltered = info && activeFilters(info.table) && !isClearing(tr)
  if (!isFiltered) return null
  const pos = probeOf(rowStart(info.table, place.tablePos, place.row))
  return tr.docChanged || pos === written ? pos : null
}

function isClearing(tr: Transaction): boolean {
  return tr.getMeta(TABLE_FILTER_EXEMPT_TR)?.clear === 'table'
}

// Whether the page shows a row of the table now.
export function isRowHidden(state: EditorState, tablePos: number, row: number): boolean {
  const table = state.doc.nodeAt(tablePos)
  const filters = isNoteTable(table) ? activeFilters(table) : null
  if (!table || !filters || !tableBodyRowHidden(table, row, filters)) return false
  const { entries = [], written = null } = tableFilterExemptKey.getState(state) ?? {}
  if (entries.length === 0 && written === null) return true
  const probe = probeOf(rowStart(table, tablePos, row))
  return probe !== written && !entries.includes(probe)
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

function lookFor(entries: readonly number[], written: number | null): RowLook {
  const exempt = new Set([...entries, written])
  return {
    isSame: (before, now) =>
      !hasOtherFilters(before, now) &&
      firstBodyRow(before) === firstBodyRow(now) &&
      (activeFilters(before) === null) === (activeFilters(now) === null),
    decorate({ table, row, pos }) {
      const filters = activeFilters(table)
      if (!filters || !tableBodyRowHidden(table, row, filters)) return []
      const look = exempt.has(probeOf(pos))
        ? {
            class: 'note-table-row-exempt',
            [DOM_TIP_ATTR]: translateCached('noteTable.rowExemptTip'),
          }
        : { class: 'note-table-row-hidden' }
      return [Decoration.node(pos, pos + table.child(row).nodeSize, look)]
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

function isInHiddenRow(state: EditorState, { head }: Selection): boolean {
  const place = tablesIn(state.doc).length > 0 ? cellPlaceAt(state.doc, head) : null
  return place !== null && isRowHidden(state, place.tablePos, place.row)
}

// A caret that moves passes over hidden rows. Null: there is nothing to pass.
function beyondHiddenRows(before: Selection, state: EditorState): Selection | null {
  const { doc, selection } = state
  if (!isInHiddenRow(state, selection)) return null
  const head = selection instanceof CellSelection ? selection.$headCell.pos + 1 : selection.head
  const place = cellPlaceAt(doc, head)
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
    if (selection instanceof CellSelection) {
      return new CellSelection(selection.$anchorCell, doc.resolve(cellPos))
    }
    const $cell = doc.resolve(cellPos)
    // Tab selects what a cell holds. Whoever came here otherwise would write over it.
    const $hidden = cellAround(selection.$head)
    const isTab = $hidden && wholeCell($hidden).eq(selection)
    return isTab ? wholeCell($cell) : Selection.near(doc.resolve(cellPos + 1), 1)
  }
  if (selection instanceof CellSelection) return before
  const edge = dir > 0 ? place.tablePos + info.table.nodeSize : place.tablePos
  return Selection.near(doc.resolve(edge), dir)
}

function wholeCell($cell: ResolvedPos): Selection {
  return TextSelection.between($cell, moveCellForward($cell))
}
