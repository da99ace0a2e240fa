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
export function createLongLayout(table: HTMLTableElement, columns: HTMLElement, body: HTMLElement) {
  let shares: number[] = []
  // While a border is dragged the library writes the widths here.
  const widths = new MutationObserver(draw)
  // The browser remembers how high a row was. None is left out before all were drawn, as wide as they are
  // now: nothing moves when it comes into sight.
  let drawnWidth = 0
  const stopSizes = observeSize([table], () => {
    const width = table.hasAttribute('data-long') ? table.offsetWidth : 0
    const isOutdated = table.hasAttribute('data-drawn') && width !== drawnWidth
    drawnWidth = width
    if (isOutdated) requestAnimationFrame(() => table.removeAttribute('data-drawn'))
    else leaveOut()
  })

  // So is each row that comes later. One that was gone for a while is new to the browser.
  const arrivals = new MutationObserver(records => {
    if (!table.hasAttribute('data-drawn')) return
    const moved = new Set(records.flatMap(({ removedNodes }) => [...removedNodes]))
    for (const row of records.flatMap(({ addedNodes }) => [...addedNodes])) {
      if (!(row instanceof HTMLElement) || moved.has(row)) continue
      row.animate({ contentVisibility: ['visible', 'visible'] }, 1)
    }
  })
  arrivals.observe(body, { childList: true })

  // Of selected rows none is out of sight for Chromium, and it takes seconds to find that out for all.
  function leaveOut() {
    if (table.hasAttribute('data-drawn')) return
    if (drawnWidth > 0 && getSelection()?.isCollapsed) table.setAttribute('data-drawn', '')
  }

  function draw() {
    const tracks = [...columns.children].map((column, at) => {
      const width = column instanceof HTMLElement ? column.style.width : ''
      return width || `minmax(${TABLE_COL_MIN_WIDTH}px, ${shares[at] ?? MIN_CHARS}fr)`
    })
    table.style.setProperty('--columns', tracks.join(' '))
    table.removeAttribute('data-drawn')
  }

  return {
    update(node: Node) {
      const isLong = isLongTable(node)
      const wasLong = table.hasAttribute('data-long')
      if (isLong && (!wasLong || shares.length !== columns.childElementCount)) {
        // A table that grows keeps the columns that it has.
        shares = wasLong || !table.isConnected ? sharesOf(node) : shownWidths(table)
        draw()
      } else leaveOut()
      if (isLong === wasLong) return
      drawnWidth = 0
      table.removeAttribute('data-drawn')
      table.toggleAttribute('data-long', isLong)
      if (isLong) widths.observe(columns, { attributes: true, childList: true, subtree: true })
      else widths.disconnect()
    },
    destroy() {
      widths.disconnect()
      arrivals.disconnect()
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
