import type { Node } from 'prosemirror-model'
import { TableMap } from 'prosemirror-tables'
import { observeSize } from '../../../ui'
import { cellText, gridCell } from '../contents/cells'
import { TABLE_COL_MIN_WIDTH } from '../contents/table-attrs'

const LONG_TABLE_ROWS = 100
const SAMPLE_ROWS = 30
const [MIN_CHARS, MAX_CHARS] = [6, 40]

// The browser lays out every cell of a table to place one of them: with thousands, each key takes
// tenths of a second. So the rows of a long table are boxes of their own that share their columns,
// and those out of sight are left out. Merged cells need a real table.
export function createLongLayout(table: HTMLTableElement, columns: HTMLElement) {
  let shares: number[] = []
  // While a border is dragged the library writes the widths here.
  const widths = new MutationObserver(draw)
  // The browser remembers how high a row was. None is left out before all were drawn: nothing moves when
  // it comes into sight.
  let isDrawn = false
  const stopSizes = observeSize([table], () => {
    isDrawn = table.hasAttribute('data-long') && table.offsetHeight > 0
    leaveOut()
  })

  // Of selected rows none is out of sight for Chromium, and it takes seconds to find that out for all.
  function leaveOut() {
    if (isDrawn && getSelection()?.isCollapsed) table.setAttribute('data-drawn', '')
  }

  function draw() {
    const tracks = [...columns.children].map((column, at) => {
      const width = column instanceof HTMLElement ? column.style.width : ''
      return width || `minmax(${TABLE_COL_MIN_WIDTH}px, ${shares[at] ?? MIN_CHARS}fr)`
    })
    table.style.setProperty('--columns', tracks.join(' '))
  }

  return {
    update(node: Node) {
      const isLong = isLongTable(node)
      const wasLong = table.hasAttribute('data-long')
      if (isLong && (!wasLong || shares.length !== columns.childElementCount)) {
        // A table that grows keeps the columns that it has.
        shares = wasLong || !table.isConnected ? sharesOf(node) : shownWidths(table)
        draw()
      }
      if (isLong === wasLong) {
        leaveOut()
        return
      }
      isDrawn = false
      table.removeAttribute('data-drawn')
      table.toggleAttribute('data-long', isLong)
      if (isLong) widths.observe(columns, { attributes: true, childList: true, subtree: true })
      else widths.disconnect()
    },
    destroy() {
      widths.disconnect()
      stopSizes()
    },
  }
}

function isLongTable(node: Node): boolean {
  const { width } = TableMap.get(node)
  return node.childCount > LONG_TABLE_ROWS && node.children.every(row => row.childCount === width)
}

// By the longest thing that its first rows say.
function sharesOf(node: Node): number[] {
  const rows = Math.min(node.childCount, SAMPLE_ROWS)
  return Array.from({ length: TableMap.get(node).width }, (_, column) => {
    const lengths = Array.from({ length: rows }, (_, row) => {
      return cellText(gridCell(node, row, column)).written.length
    })
    return Math.min(MAX_CHARS, Math.max(MIN_CHARS, ...lengths))
  })
}

function shownWidths(table: HTMLTableElement): number[] {
  return [...(table.rows[0]?.cells ?? [])].map(cell => cell.getBoundingClientRect().width)
}
