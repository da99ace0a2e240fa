/*
 * Wraps the library's table view in a frame and hangs parts around it that follow the table node.
 * The constructor builds the frame and the parts once and draws. Each accepted update lets the
 * library go first, then reuses moved rows and draws again. draw sets the DOM attributes before
 * the parts run, in the order of their list.
 */
import type { Node } from 'prosemirror-model'
import { TableView } from 'prosemirror-tables'
import type { EditorView, ViewMutationRecord } from 'prosemirror-view'
import { createLongLayout } from './long-table'
import { isMoveOfRows, reuseMovedRows } from './row-reuse'
import { createTableGutter } from './selection-gutter'
import { createSteadyColumns } from './steady-columns'
import { createStickyHead } from './sticky-head'
import { createSummaryRow } from './summary-row'
import { syncTableDomAttrs } from './table-dom'

interface Part {
  update(node: Node): void
  destroy(): void
}

// What stands around the rows of a table: a frame in which a wide table scrolls sideways, the
// header that stays in sight, strips that select rows and columns, and the totals.
export class ZelkoraTableView extends TableView {
  private readonly parts: readonly Part[]

  constructor(
    node: Node,
    defaultCellMinWidth: number,
    private readonly view: EditorView,
  ) {
    super(node, defaultCellMinWidth)
    const wrapper = this.dom
    this.dom = document.createElement('div')
    this.dom.className = 'note-table-frame'
    this.dom.append(wrapper)
    const { table } = this
    this.parts = [
      createLongLayout(table, this.colgroup, this.contentDOM),
      createSteadyColumns(view, table, this.colgroup),
      createSummaryRow(view, table),
      createTableGutter(view, wrapper, table),
      createStickyHead(view, this.dom, wrapper, table),
    ]
    this.draw(node)
  }

  override update(node: Node): boolean {
    // False tells the editor that this view can't show the node, so the parts are left as they
    // are.
    if (!super.update(node)) return false
    reuseMovedRows(this.view, this.dom, this.contentDOM, node)
    this.draw(node)
    return true
  }

  // Everything outside the rows is ours.
  override ignoreMutation(record: ViewMutationRecord): boolean {
    if (record.type === 'selection') return false
    if (!this.contentDOM.contains(record.target)) return true
    // A change of the row list itself is ignored only when it is a move of rows. Anything else in
    // contentDOM is left for the editor to read.
    return record.target === this.contentDOM && isMoveOfRows(record)
  }

  destroy(): void {
    // The totals, for one, stay subscribed to the language until then.
    for (const part of this.parts) part.destroy()
  }

  private draw(node: Node): void {
    syncTableDomAttrs(this.table, node)
    for (const part of this.parts) part.update(node)
  }
}
