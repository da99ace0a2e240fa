import type { Node } from 'prosemirror-model'
import type { EditorView } from 'prosemirror-view'
import { observeSize } from '../../../ui'
import { selectInsideCell } from '../commands/structure-commands'
import { featuresOf, tableHasHeaderRow } from '../contents/table-attrs'
import { lineOfPart } from './pressed-line'
import { GUTTER_SIZE, STICKY_CLONE_CLASS } from './table-dom'

// In the copy of the head these buttons would look alive and do nothing.
const CONTROLS = '.note-table-sort, .note-table-filter-btn, .note-table-rownum-badge'

// Keeps the header in sight while a long table scrolls by. The real row can't stick: the table
// scrolls sideways in a box of its own. So a copy of it lies over the table's top.
export function createStickyHead(
  view: EditorView,
  frame: HTMLElement,
  wrapper: HTMLElement,
  table: HTMLTableElement,
) {
  // Marks the upper edge of the table.
  const sentinel = document.createElement('div')
  sentinel.className = 'note-table-sticky-sentinel'
  const layer = document.createElement('div')
  layer.className = 'note-table-sticky-head'
  frame.prepend(sentinel, layer)

  let node: Node | null = null
  let clone: HTMLTableElement | null = null
  let isStuck = false
  let isDirty = true
  let frameId = 0

  function draw() {
    isDirty = false
    const row = node && tableHasHeaderRow(node) ? table.tBodies[0]?.rows[0] : null
    clone?.remove()
    clone = row ? copyOf(table, row) : null
    if (!clone) return
    layer.append(clone)
    follow()
  }

  // A copy takes its time, and while nobody sees it typing must not wait for it. The new row is
  // drawn only after the update that tells of it.
  function refreshSoon() {
    isDirty = true
    if (!isStuck || frameId) return
    frameId = requestAnimationFrame(() => {
      frameId = 0
      if (isDirty) draw()
    })
  }

  function setStuck(next: boolean) {
    if (next === isStuck) return
    isStuck = next
    if (isStuck && isDirty) draw()
    layer.classList.toggle('is-stuck', isStuck)
  }

  function follow() {
    if (!clone) return
    const { scrollLeft } = wrapper
    clone.style.translate = `${GUTTER_SIZE - scrollLeft}px`
    const first = clone.rows[0]?.cells[0]
    const isPinned = node !== null && featuresOf(node).stickyFirstCol
    // As the column below it, which stays where the strip beside the table would begin.
    const shift = isPinned ? Math.max(0, scrollLeft - GUTTER_SIZE) : 0
    if (first) first.style.translate = `${shift}px`
  }

  const keepFocus = (event: Event) => event.preventDefault()
  // To the head itself: what is typed next would go where the caret was, out of sight.
  const goToHead = (event: MouseEvent) => {
    const column = lineOfPart(view, event)
    if (!column) return
    selectInsideCell(view, column.$anchorCell.pos)
    view.focus()
  }
  layer.addEventListener('mousedown', keepFocus)
  layer.addEventListener('click', goToHead)
  wrapper.addEventListener('scroll', follow, { passive: true })
  const stopSizes = observeSize([table], refreshSoon)
  const stopEdge = observeUpperEdge(view.dom, sentinel, wrapper, setStuck)

  return {
    update(next: Node) {
      const isSameHead = node?.firstChild === next.firstChild && node.attrs === next.attrs
      node = next
      if (!isSameHead) refreshSoon()
    },
    destroy() {
      cancelAnimationFrame(frameId)
      stopSizes()
      stopEdge()
      wrapper.removeEventListener('scroll', follow)
      layer.removeEventListener('mousedown', keepFocus)
      layer.removeEventListener('click', goToHead)
    },
  }
}

// A table again: a row alone would find other widths.
function copyOf(table: HTMLTableElement, row: HTMLTableRowElement): HTMLTableElement {
  const copy = document.createElement('table')
  copy.className = `${table.className} ${STICKY_CLONE_CLASS}`
  copy.setAttribute('aria-hidden', 'true')
  copy.contentEditable = 'false'
  const columns = copy.appendChild(document.createElement('colgroup'))
  const widths: string[] = []
  let width = 0
  for (const cell of row.cells) {
    const own = cell.getBoundingClientRect().width
    const column = document.createElement('col')
    column.span = cell.colSpan
    column.style.width = `${own / cell.colSpan}px`
    columns.append(column)
    widths.push(`${own}px`)
    width += own
  }
  copy.style.width = `${width}px`
  copy.toggleAttribute('data-long', table.hasAttribute('data-long'))
  copy.style.setProperty('--columns', widths.join(' '))
  copy.style.setProperty('--number-chars', table.style.getPropertyValue('--number-chars'))
  const head = row.cloneNode(true) as HTMLTableRowElement
  for (const control of head.querySelectorAll(CONTROLS)) control.remove()
  for (const cell of head.cells) cell.classList.remove('selectedCell')
  copy.appendChild(document.createElement('tbody')).append(head)
  return copy
}

// Tells whether the edge has left the page's view at its top, and the rows have not. At the end of a
// page with hundreds of tables, each of them would else measure the page for a head that nobody sees.
function observeUpperEdge(
  page: Element,
  edge: Element,
  rows: Element,
  onChange: (isStuck: boolean) => void,
): () => void {
  if (typeof IntersectionObserver === 'undefined') return () => {}
  let isAbove = false
  let isInView = false
  const observer = new IntersectionObserver(
    entries => {
      for (const { target, isIntersecting, boundingClientRect, rootBounds } of entries) {
        if (target === rows) isInView = isIntersecting
        else if (rootBounds) isAbove = !isIntersecting && boundingClientRect.top < rootBounds.top
      }
      onChange(isAbove && isInView)
    },
    { root: resolveScrollRoot(page) },
  )
  observer.observe(edge)
  observer.observe(rows)
  return () => observer.disconnect()
}

// None: the window scrolls.
function resolveScrollRoot(element: Element): Element | null {
  for (let box = element.parentElement; box && box !== document.body; box = box.parentElement) {
    const { overflowY } = getComputedStyle(box)
    if (overflowY !== 'visible' && overflowY !== 'clip') return box
  }
  return null
}
