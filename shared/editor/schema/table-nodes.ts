/*
 * Defines the table, its rows and its two kinds of cells, and carries the settings of the table's
 * tools through HTML. Those settings are attributes of the table node: `parseZelkoraTableDomAttrs`
 * reads them from data attributes and `zelkoraTableDomAttrs` writes them under the same names, so
 * the two must change together. Both kinds of cells share their attributes, their reader and their
 * writer, and differ in tag, role and class.
 */
import type { Node, NodeSpec } from 'prosemirror-model'
import { cssBackground, cssColor, styleOf } from '../css-value'
import { wholeNumber } from './atom-nodes'

/**
 * Cells with this class are skipped when a table is read; see the first rule of `tableCell`.
 */
export const ROW_NUMBER_CLASS = 'note-table-row-num'
// The totals are drawn below the rows and are no part of the table.
export const TOTALS_CLASS = 'note-table-summary'

// What the table's tools keep with it.
export interface TableFeatures {
  sortEnabled: boolean
  filterEnabled: boolean
  sortCol: number | null
  sortDir: 'asc' | 'desc' | null
  /**
   * Kept as text and not interpreted here; an empty string is read and written as null. The same
   * holds for `aggs` and `formats`.
   */
  filters: string | null
  rowNumbers: boolean
  summaryEnabled: boolean
  aggs: string | null
  formats: string | null
  stickyFirstCol: boolean
}

/**
 * Also the source of the schema's attributes and their defaults. The type demands that a new
 * feature be named here and in the reader, but nothing demands it of `zelkoraTableDomAttrs`, where
 * a forgotten one would be lost on writing.
 */
const noFeatures: TableFeatures = {
  sortEnabled: false,
  filterEnabled: false,
  sortCol: null,
  sortDir: null,
  filters: null,
  rowNumbers: false,
  summaryEnabled: false,
  aggs: null,
  formats: null,
  stickyFirstCol: false,
}

/**
 * A flag is on only for the exact word "true", and a direction other than "asc" or "desc" counts
 * as none.
 */
function parseZelkoraTableDomAttrs(table: Element): TableFeatures {
  const isSet = (name: string) => table.getAttribute(name) === 'true'
  const sortDir = table.getAttribute('data-sort-dir')
  return {
    sortEnabled: isSet('data-table-sort'),
    filterEnabled: isSet('data-table-filter'),
    sortCol: wholeNumber(table, 'data-sort-col'),
    sortDir: sortDir === 'asc' || sortDir === 'desc' ? sortDir : null,
    filters: table.getAttribute('data-note-filters') || null,
    rowNumbers: isSet('data-row-numbers'),
    summaryEnabled: isSet('data-table-summary'),
    aggs: table.getAttribute('data-note-aggs') || null,
    formats: table.getAttribute('data-note-formats') || null,
    stickyFirstCol: isSet('data-sticky-col'),
  }
}

export function zelkoraTableDomAttrs(node: Node): Record<string, string | null> {
  // The schema gives a table exactly these attributes.
  const features = node.attrs as unknown as TableFeatures
  const flag = (isOn: boolean) => (isOn ? 'true' : null)
  const isPinned = features.sortEnabled || features.filterEnabled
  // A null value leaves its attribute out. `sortCol` is compared with null instead of being tested
  // for truth, so that column 0 is still written as "0".
  return {
    class: isPinned ? 'note-table note-table--pinned' : 'note-table',
    'data-table-sort': flag(features.sortEnabled),
    'data-table-filter': flag(features.filterEnabled),
    'data-sort-col': features.sortCol === null ? null : String(features.sortCol),
    'data-sort-dir': features.sortDir,
    'data-note-filters': features.filters || null,
    'data-row-numbers': flag(features.rowNumbers),
    'data-table-summary': flag(features.summaryEnabled),
    'data-note-aggs': features.aggs || null,
    'data-note-formats': features.formats || null,
    'data-sticky-col': flag(features.stickyFirstCol),
    // For style sheets only; it is known from the cells.
    'data-header-row': flag(node.firstChild?.firstChild?.type.name === 'table_header'),
  }
}

const table: NodeSpec = {
  group: 'block',
  content: 'table_row+',
  tableRole: 'table',
  isolating: true,
  traits: { isGrid: true },
  attrs: Object.fromEntries(
    Object.entries(noFeatures).map(([name, value]) => [name, { default: value }]),
  ),
  parseDOM: [{ tag: 'table', getAttrs: element => ({ ...parseZelkoraTableDomAttrs(element) }) }],
  // All rows go into one `tbody`, header cells included, since the `th` tag alone tells those
  // apart.
  toDOM: node => ['table', zelkoraTableDomAttrs(node), ['tbody', 0]],
}

/**
 * The content may be empty, so a row without cells of its own is valid.
 */
const tableRow: NodeSpec = {
  content: '(table_cell | table_header)*',
  tableRole: 'row',
  traits: { isGrid: true },
  // The row's place before the table was sorted.
  attrs: { rowIdx: { default: null } },
  parseDOM: [
    { tag: 'tr', getAttrs: element => ({ rowIdx: wholeNumber(element, 'data-row-idx') }) },
  ],
  // Row 0 is a real place and is written; only null leaves the attribute out.
  toDOM: ({ attrs }) =>
    attrs.rowIdx === null ? ['tr', 0] : ['tr', { 'data-row-idx': String(attrs.rowIdx) }, 0],
}

function parseCellAttrs(cell: Element) {
  const colspan = Math.max(1, wholeNumber(cell, 'colspan') ?? 1)
  const widths = cell.getAttribute('data-colwidth') ?? ''
  // Takes digits and commas only, and below the list must have one width for each spanned column:
  // "120,80" gives [120, 80] for a colspan of 2, but null for a colspan of 3.
  const colwidth = /^\d+(,\d+)*$/.test(widths) ? widths.split(',').map(Number) : null
  return {
    colspan,
    rowspan: Math.max(1, wholeNumber(cell, 'rowspan') ?? 1),
    colwidth: colwidth?.length === colspan ? colwidth : null,
    background: backgroundOf(cell),
  }
}

function backgroundOf(cell: Element): string | null {
  // The cell's own style wins; the old `bgcolor` attribute is asked only when the style gives no
  // background.
  return cssBackground(styleOf(cell)) ?? cssColor(cell.getAttribute('bgcolor'))
}

/**
 * Spans of 1 are left out because the reader assumes them. Widths are rounded because its pattern
 * refuses a decimal point: 120.6 is written as "121", where "120.6" would lose the widths of the
 * whole cell.
 */
function cellDomAttrs({ attrs }: Node): Record<string, string | null> {
  return {
    colspan: attrs.colspan > 1 ? String(attrs.colspan) : null,
    rowspan: attrs.rowspan > 1 ? String(attrs.rowspan) : null,
    'data-colwidth': attrs.colwidth?.length ? attrs.colwidth.map(Math.round).join(',') : null,
    style: attrs.background ? `background-color: ${attrs.background}` : null,
  }
}

const cellAttrs = {
  colspan: { default: 1 },
  rowspan: { default: 1 },
  colwidth: { default: null },
  background: { default: null },
}

/**
 * The ignoring rule must stand before the plain `td` rule, since the first match decides;
 * otherwise old row numbers would come in as a column of content.
 */
const tableCell: NodeSpec = {
  content: 'block+',
  tableRole: 'cell',
  isolating: true,
  attrs: cellAttrs,
  parseDOM: [
    // Numbers of earlier times. They are drawn now, on paste too.
    { tag: `td.${ROW_NUMBER_CLASS}, th.${ROW_NUMBER_CLASS}`, ignore: true },
    { tag: 'td', getAttrs: parseCellAttrs },
  ],
  toDOM: node => ['td', cellDomAttrs(node), 0],
}

const tableHeader: NodeSpec = {
  content: 'block+',
  tableRole: 'header_cell',
  isolating: true,
  attrs: cellAttrs,
  parseDOM: [{ tag: 'th', getAttrs: parseCellAttrs }],
  // The class is for looks only and isn't read back.
  toDOM: node => [
    'th',
    { ...cellDomAttrs(node), class: 'note-table-header-cell note-table-header-cell--emphasis' },
    0,
  ],
}

/**
 * `table_cell` has to come before `table_header`, so that its ignoring rule sees a numbered `th`
 * before the general `th` rule does. `zelkoraTableDomAttrs` also looks for `table_header` by name.
 */
export const tableNodes = {
  zelkora_table: table,
  table_row: tableRow,
  table_cell: tableCell,
  table_header: tableHeader,
} satisfies Record<string, NodeSpec>
