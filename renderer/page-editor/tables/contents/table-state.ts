import type { EditorState } from 'prosemirror-state'
import { mergeCells, splitCell } from 'prosemirror-tables'
import { useSyncExternalStore } from 'react'
import type { EditorSession } from '../../editor/editor-session'
import { hasMergedBodyCells } from './cells'
import { countTableExemptRows } from './filter-plugin'
import { activeFilters } from './filters'
import { isSortActive, takesMergedCells } from './row-order'
import { featuresOf, firstBodyRow, tableHasHeaderRow } from './table-attrs'
import { type TablePlace, tableAround, tableInfoAtPos } from './table-place'

// What menus and toolbar tell of a table.
export interface TableToolbarState {
  tablePos: number
  hasHeaderRow: boolean
  sortEnabled: boolean
  filterEnabled: boolean
  summaryEnabled: boolean
  rowNumbers: boolean
  stickyFirstCol: boolean
  sortActive: boolean
  // Rows that are shown against the filter.
  exemptCount: number
  canMerge: boolean
  canSplit: boolean
  canUseSortFilter: boolean
}

export function getTableToolbarStateAt(
  state: EditorState,
  tablePos: number,
): TableToolbarState | null {
  const place = tableInfoAtPos(state.doc, tablePos)
  return place && toolbarStateOf(state, place)
}

function toolbarStateOf(state: EditorState, { table, tablePos }: TablePlace): TableToolbarState {
  const features = featuresOf(table)
  const { sortEnabled, filterEnabled, summaryEnabled, rowNumbers, stickyFirstCol } = features
  const sortActive = isSortActive(table)
  const isFree = takesMergedCells(table)
  const canUseSortFilter = !hasMergedBodyCells(table, firstBodyRow(table))
  return {
    tablePos,
    hasHeaderRow: tableHasHeaderRow(table),
    sortEnabled,
    filterEnabled,
    summaryEnabled,
    rowNumbers,
    stickyFirstCol,
    sortActive,
    exemptCount: activeFilters(table) ? countTableExemptRows(state, tablePos) : 0,
    canMerge: isFree && mergeCells(state),
    // A table in which two windows merged cells and sorted at once can always be split again.
    canSplit: (isFree || !canUseSortFilter) && splitCell(state),
    canUseSortFilter,
  }
}

const shown = new WeakMap<EditorSession, TableToolbarState | null>()

// Of the table with the caret. The same object as long as nothing of it has changed: with most
// keys nothing is drawn anew.
export function useTableToolbarState(session: EditorSession): TableToolbarState | null {
  return useSyncExternalStore(session.subscribe, () => {
    const { state } = session.view
    const place = tableAround(state.selection.$from)
    const next = place && toolbarStateOf(state, place)
    const before = shown.get(session) ?? null
    if (before && next && isSame(before, next)) return before
    shown.set(session, next)
    return next
  })
}

function isSame(before: TableToolbarState, next: TableToolbarState): boolean {
  const names = Object.keys(next) as (keyof TableToolbarState)[]
  return names.every(name => before[name] === next[name])
}
