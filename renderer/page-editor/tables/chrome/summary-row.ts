import type { Node } from 'prosemirror-model'
import { TOTALS_CLASS } from '../../../../shared/editor/schema/table-nodes'
import { DEFAULT_LOCALE } from '../../../../shared/settings/record'
import { readCachedLocale, setDomTip, translateCached } from '../../../ui'
import { computeTableSummary, type SummaryCell } from '../contents/summary'
import { featuresOf, parseTableFormats } from '../contents/table-attrs'

// The totals below the rows. They are computed from the cells and never stored.
export function createSummaryRow(table: HTMLTableElement) {
  let foot: HTMLElement | null = null
  let shown = ''
  return {
    update(node: Node) {
      const { summaryEnabled, stickyFirstCol, formats: raw } = featuresOf(node)
      if (!summaryEnabled) {
        foot?.remove()
        foot = null
        return
      }
      const locale = readCachedLocale() ?? DEFAULT_LOCALE
      const cells = computeTableSummary(node, locale)
      const next = JSON.stringify([cells, stickyFirstCol, raw, locale])
      if (foot && next === shown) return
      shown = next
      if (!foot) {
        foot = document.createElement('tfoot')
        foot.className = TOTALS_CLASS
        foot.contentEditable = 'false'
        table.append(foot)
      }
      const row = document.createElement('tr')
      const formats = parseTableFormats(raw)
      for (const cell of cells) {
        const drawn = row.appendChild(drawCell(cell))
        drawn.classList.toggle('note-table-number', formats[cell.column] === 'number')
      }
      if (stickyFirstCol) row.firstElementChild?.classList.add('note-table-stickycol-cell')
      foot.replaceChildren(row)
    },
    destroy() {},
  }
}

function drawCell({ column, kind, value }: SummaryCell): HTMLElement {
  const cell = document.createElement('td')
  cell.className = 'note-table-summary-cell'
  cell.dataset.col = String(column)
  if (kind === 'none') {
    cell.classList.add('note-table-summary-cell--empty')
    cell.textContent = '—'
    setDomTip(cell, translateCached('tableAgg.pickTip'))
    return cell
  }
  const prefix = document.createElement('span')
  prefix.className = 'note-table-summary-prefix'
  prefix.textContent = translateCached(`tableAgg.${kind}.prefix`)
  cell.append(prefix, ` ${value ?? ''}`)
  setDomTip(
    cell,
    translateCached('tableAgg.changeTip', { label: translateCached(`tableAgg.${kind}`) }),
  )
  return cell
}
