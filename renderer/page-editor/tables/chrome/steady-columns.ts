import type { Node } from 'prosemirror-model'
import type { EditorView } from 'prosemirror-view'
import { tableAround } from '../contents/table-place'

// The browser gives each column the room that its words ask for, so every letter would move all
// of them. Where somebody writes, they stay as wide as they were when the caret came.
export function createSteadyColumns(
  view: EditorView,
  table: HTMLTableElement,
  colgroup: HTMLElement,
) {
  let shown: number[] = []
  let stored = ''
  let frame = 0
  // The library empties the widths that aren't stored at each change, and while one drags a border.
  const emptied = new MutationObserver(draw)
  emptied.observe(colgroup, { attributes: true, subtree: true })

  function hold() {
    frame = 0
    shown = [...colgroup.children].map(column => column.getBoundingClientRect().width)
  }

  function draw() {
    const columns = [...colgroup.querySelectorAll('col')]
    const free = columns.filter(column => column.style.width === '')
    const sum = shown.reduce((total, width) => total + width, 0)
    // Beside a column of a size of its own, the last one takes what is left.
    const isShared = free.length === columns.length
    for (const column of isShared ? free : free.slice(0, -1)) {
      const width = shown[columns.indexOf(column)]
      if (width) column.style.width = isShared ? `${(100 * width) / sum}%` : `${width}px`
    }
    emptied.takeRecords()
  }

  return {
    update(node: Node) {
      const isLong = table.hasAttribute('data-long')
      const now = storedWidths(node)
      // Undo takes back a size that was given by hand, and what the others had beside it.
      const given = stored.split(',')
      const isFreed = now.split(',').some((width, at) => !width && given[at])
      if (isLong || isFreed || shown.length !== colgroup.childElementCount) shown = []
      draw()
      const isNew = shown.length === 0 || stored !== now
      stored = now
      const isWritten = tableAround(view.state.selection.$head)?.table === node
      if (isNew && isWritten && !isLong) frame ||= requestAnimationFrame(hold)
    },
    destroy() {
      cancelAnimationFrame(frame)
      emptied.disconnect()
    },
  }
}

function storedWidths({ firstChild: row }: Node): string {
  return String(row?.children.map(({ attrs }) => attrs.colwidth))
}
