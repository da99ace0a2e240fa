import type { Node } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import { type Decoration, DecorationSet } from 'prosemirror-view'
import { rowStart, type TablePlace, tablesIn } from '../contents/table-place'

// What is drawn on the rows of tables. With a key in a long table one row is drawn anew, not all.

export interface RowPlace extends TablePlace {
  row: number
  // Before the row.
  pos: number
}

export interface RowLook {
  decorate(place: RowPlace): Decoration[]
  // Whether the rows that did not change look the same in the changed table.
  isSame(before: Node, now: Node): boolean
}

export interface ChangedTable extends TablePlace {
  // Null for a table that is new.
  before: Node | null
  beforePos: number
}

const changes = new WeakMap<Transaction, readonly ChangedTable[]>()

export function changedTables(tr: Transaction): readonly ChangedTable[] {
  let changed = changes.get(tr)
  if (!changed) {
    const old = new Map(
      tablesIn(tr.before).map(place => [tr.mapping.map(place.tablePos, -1), place]),
    )
    changed = tablesIn(tr.doc).flatMap(place => {
      const before = old.get(place.tablePos)
      if (before?.table === place.table) return []
      return { ...place, before: before?.table ?? null, beforePos: before?.tablePos ?? -1 }
    })
    changes.set(tr, changed)
  }
  return changed
}

export function decorateRows(doc: Node, look: RowLook): DecorationSet {
  const decorations = tablesIn(doc).flatMap(place => rowsOf(place).flatMap(look.decorate))
  return DecorationSet.create(doc, decorations)
}

// Each step moves every decoration behind it: a column more in a long table has a step a row.
const MANY_STEPS = 50

export function updateRows(set: DecorationSet, tr: Transaction, look: RowLook): DecorationSet {
  if (!tr.docChanged) return set
  if (tr.steps.length > MANY_STEPS) return decorateRows(tr.doc, look)
  let next = set.map(tr.mapping, tr.doc)
  for (const place of changedTables(tr)) {
    const { table, before } = place
    // With a table that was replaced, all that was drawn on it is gone.
    const isKept = !tr.mapping.mapResult(place.beforePos + 1).deletedAcross
    const isAlike =
      isKept &&
      before !== null &&
      before.childCount === table.childCount &&
      look.isSame(before, table)
    if (!isAlike) {
      next = redrawRows(next, tr.doc, place, look)
      continue
    }
    let [from, to] = [0, table.childCount - 1]
    while (from <= to && before.child(from) === table.child(from)) from++
    while (to > from && before.child(to) === table.child(to)) to--
    next = redrawRows(next, tr.doc, place, look, from, to)
  }
  return next
}

// From one row of a table to another.
export function redrawRows(
  set: DecorationSet,
  doc: Node,
  place: TablePlace,
  look: RowLook,
  from = 0,
  to = place.table.childCount - 1,
): DecorationSet {
  const rows = rowsOf(place, from, to)
  const [first, last] = [rows[0], rows.at(-1)]
  if (!first || !last) return set
  const end = last.pos + place.table.child(last.row).nodeSize
  // A search also finds what only touches these rows.
  const stale = set
    .find(first.pos, end)
    .filter(each => each.from >= first.pos && each.from < end && each.to <= end)
  // Tables inside these rows lost theirs with them.
  const inner = tablesIn(place.table)
    .map(({ table, tablePos }) => ({ table, tablePos: place.tablePos + 1 + tablePos }))
    .filter(({ tablePos }) => tablePos > first.pos && tablePos < end)
    .flatMap(each => rowsOf(each))
  return set.remove(stale).add(doc, [...rows, ...inner].flatMap(look.decorate))
}

function rowsOf({ table, tablePos }: TablePlace, from = 0, to = table.childCount - 1): RowPlace[] {
  const rows: RowPlace[] = []
  let pos = rowStart(table, tablePos, from)
  for (let row = from; row <= to; row++) {
    rows.push({ table, tablePos, row, pos })
    pos += table.child(row).nodeSize
  }
  return rows
}
