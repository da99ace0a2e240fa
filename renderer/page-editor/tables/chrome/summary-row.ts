/*
 * Keeps the totals line of one table in step with its node. update works out the cells from the
 * node and the rows that show, and draws them into a tfoot that it adds, reuses or removes. The
 * last node is kept, so that a change of language can run the same update again. Drawing is
 * skipped while a serialized copy of what goes into it stays the same.
 */
import type { Node } from 'prosemirror-model'
import type { EditorView } from 'prosemirror-view'
import { TOTALS_CLASS } from '../../../../shared/editor/schema/table-nodes'
import { setDomTip, subscribeLocale, translateCached } from '../../../ui'
import { shownLocale } from '../contents/cells'
import { shownRows } from '../contents/filter-plugin'
import { computeTableSummary, type SummaryCell } from '../contents/summary'
import { featuresOf, parseTableFormats } from '../contents/table-attrs'
import { tablesIn } from '../contents/table-place'

// The totals below the rows. They are computed from the cells and never stored.
export function createSummaryRow(view: EditorView, table: HTMLTableElement) {
  let foot: HTMLTableSectionElement | null = null
  let shown = ''
  let current: Node | null = null
  const row = {
    update(node: Node) {
      current = node
      const { summaryEnabled, stickyFirstCol, formats: raw } = featuresOf(node)
      if (!summaryEnabled) {
        foot?.remove()
        foot = null
        return
      }
      const locale = shownLocale()
      const place = tablesIn(view.state.doc).find(each => each.table === node)
      const cells = computeTableSummary(node, place ? shownRows(view.state, place) : [], locale)
      const next = JSON.stringify([cells, stickyFirstCol, raw, locale])
      // The key alone is not enough: after totals are switched off and on again it may be
      // unchanged while the foot is gone, and then the line must be drawn anew.
      if (foot && next === shown) return
      shown = next
      if (!foot) {
        foot = document.createElement('tfoot')
        foot.className = TOTALS_CLASS
        foot.contentEditable = 'false'
        table.append(foot)
      }
      const line = foot.rows[0] ?? foot.insertRow()
      const formats = parseTableFormats(raw)
      // Each stays the same: keys may stand on it while its menu is open.
      for (const [at, cell] of cells.entries()) {
        const drawn = line.cells[at] ?? line.appendChild(createCell())
        drawCell(drawn, cell)
        drawn.classList.toggle('note-table-number', formats[cell.column] === 'number')
      }
      while (line.cells.length > cells.length) line.deleteCell(-1)
      // drawCell has just overwritten className, so this class is added again after each draw and
      // needs no removal when the option is off.
      if (stickyFirstCol) line.firstElementChild?.classList.add('note-table-stickycol-cell')
    },
    destroy: subscribeLocale(() => current && row.update(current)),
  }
  return row
}

function createCell(): HTMLTableCellElement {
  const cell = document.createElement('td')
  cell.role = 'button'
  cell.tabIndex = 0
  // A td has no keys of its own as a button does, so Enter and Space become a click. Without
  // preventDefault Space could also scroll the page.
  cell.addEventListener('keydown', event => {
    if (event.key !== 'Enter' && event.key !== ' ') return
    event.preventDefault()
    cell.click()
  })
  return cell
}

function drawCell(cell: HTMLElement, { column, kind, value, leftOut }: SummaryCell): void {
  cell.className = 'note-table-summary-cell'
  cell.dataset.col = String(column)
  if (kind === 'none') {
    cell.classList.add('note-table-summary-cell--empty')
    cell.textContent = '—'
    setDomTip(cell, translateCached('tableAgg.pickTip'))
    return
  }
  const prefix = document.createElement('span')
  prefix.className = 'note-table-summary-prefix'
  prefix.textContent = translateCached(`tableAgg.${kind}.prefix`)
  // Replaces the dash or the hint of an earlier draw too. A null value leaves just the prefix and
  // a space.
  cell.replaceChildren(prefix, ` ${value ?? ''}`)
  setDomTip(
    cell,
    translateCached('tableAgg.changeTip', { label: translateCached(`tableAgg.${kind}`) }),
  )
  if (leftOut) {
    const { count, text } = leftOut
    const hint = cell.appendChild(document.createElement('span'))
    hint.className = 'note-table-summary-left-out'
    hint.textContent = translateCached('tableAgg.leftOut', { count })
    setDomTip(hint, translateCached('tableAgg.leftOutTip', { text }))
  }
}
