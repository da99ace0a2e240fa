/*
 * Offers a new column or row at the cell border nearest the pointer while it is close to the top
 * or left edge of a table. On each mouse move over the editor, resolve answers with an offer or
 * with one of two ways to hide, and InsertHandle applies that to a single layer in the document
 * body. One timer delays the first appearance, another the hiding. A click on the button inserts
 * at the target shown last, which is forgotten as soon as the layer hides.
 */
import { Plugin } from 'prosemirror-state'
import { columnResizingPluginKey } from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import { translateCached } from '../../../ui'
import { execInsertColumnAtCell, execInsertRowAtCell } from '../commands/structure-commands'
import { isSortActive } from '../contents/row-order'
import { tableAround } from '../contents/table-place'
import {
  cellDocPos,
  columnBandRect,
  dataCellAround,
  placeAt,
  rectIntersection,
  tableBandRect,
} from './table-dom'

// From the edge of the table, in pixels.
const BAND = 16
const GUIDE_THICKNESS = 2
/**
 * Counts for the first appearance; while the layer is visible, a new offer replaces the old one at
 * once.
 */
const SHOW_DELAY_MS = 150
const HIDE_DELAY_MS = 90

type InsertTarget =
  | { kind: 'col'; cellPos: number; side: 'left' | 'right' }
  | { kind: 'row'; cellPos: number; side: 'above' | 'below' }

/**
 * All coordinates are those of the viewport, which is why any scrolling hides the layer.
 */
interface Offer {
  target: InsertTarget
  guide: DOMRect
  // The middle of the button.
  x: number
  y: number
  // Where the table shows.
  band: DOMRect | null
}

// "hard" hides the button at once, "soft" leaves the pointer time to reach it.
type Resolution = 'hard' | 'soft' | Offer

// Near the upper or left edge of a table a "+" offers a column or a row at the next border.
export function tableInsertHandlePlugin(): Plugin {
  // The handle is itself the plugin's view, so ProseMirror calls its destroy together with the
  // editor's.
  return new Plugin({ view: view => new InsertHandle(view) })
}

class InsertHandle {
  private readonly layer = document.createElement('div')
  private readonly guide = document.createElement('div')
  private readonly handle = document.createElement('button')
  /**
   * Ends the listeners on the editor and the window. Those on the button go with the button.
   */
  private readonly listeners = new AbortController()
  /**
   * The latest move, kept so that the show timer can resolve it again when it fires.
   */
  private pointer: MouseEvent | null = null
  private target: InsertTarget | null = null
  private showTimer: ReturnType<typeof setTimeout> | undefined
  private hideTimer: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly view: EditorView) {
    const { layer, guide, handle } = this
    layer.className = 'note-table-insert-layer'
    layer.hidden = true
    guide.className = 'note-table-insert-guide'
    handle.type = 'button'
    handle.textContent = '+'
    handle.setAttribute('aria-label', translateCached('noteToolbar.insert'))
    layer.append(guide, handle)
    document.body.append(layer)

    const { signal } = this.listeners
    // Moves over cells never reach the handlers of plugins: the borders of columns take them.
    view.dom.addEventListener(
      'mousemove',
      event => {
        this.pointer = event
        this.apply(resolve(view, event))
      },
      { signal },
    )
    // The button lies outside the editor's element, so going to it counts as leaving. Entering the
    // button then cancels the pending hide.
    view.dom.addEventListener('mouseleave', () => this.hideSoon(), { signal })
    for (const type of ['keydown', 'mousedown'] as const) {
      view.dom.addEventListener(type, () => this.hide(), { signal })
    }
    // Scroll events of inner elements do not bubble; capturing is what lets the window hear them.
    window.addEventListener('scroll', () => this.hide(), { signal, capture: true, passive: true })
    handle.addEventListener('mouseenter', () => clearTimeout(this.hideTimer))
    handle.addEventListener('mouseleave', () => this.hideSoon())
    // Without this the press would take the focus and could disturb the selection in the editor.
    handle.addEventListener('mousedown', event => event.preventDefault())
    handle.addEventListener('click', event => {
      event.preventDefault()
      this.insert()
    })
  }

  destroy(): void {
    this.listeners.abort()
    this.hide()
    this.layer.remove()
  }

  private apply(resolution: Resolution, isRested = false): void {
    if (resolution === 'hard') this.hide()
    else if (resolution === 'soft') {
      this.cancelShow()
      // Starts the delay over with each move, so the time counts from the last one.
      if (!this.layer.hidden) this.hideSoon()
    } else if (this.layer.hidden && !isRested) {
      // A timer that runs is kept, so moving along the edge does not put the button off: the delay
      // counts from the first offer.
      this.showTimer ??= setTimeout(() => {
        this.showTimer = undefined
        // The pointer or the table may have changed since, so the offer is worked out anew.
        // Passing true shows it instead of starting another delay.
        if (this.pointer) this.apply(resolve(this.view, this.pointer), true)
      }, SHOW_DELAY_MS)
    } else {
      this.cancelShow()
      this.show(resolution)
    }
  }

  private show({ target, guide, x, y, band }: Offer): void {
    const visible = band ? rectIntersection(guide, band) : guide
    if (!visible) {
      this.hide()
      return
    }
    clearTimeout(this.hideTimer)
    this.target = target
    this.layer.hidden = false
    this.guide.dataset.axis = target.kind
    placeAt(this.guide, visible)
    this.handle.className = `note-table-insert-handle note-table-insert-handle--${target.kind}`
    // The guide is cut to the visible part of the table, but the button is not cut: it goes away
    // when its middle is left or right of that part.
    this.handle.hidden = band !== null && (x < band.left || x > band.right)
    this.handle.style.left = `${x}px`
    this.handle.style.top = `${y}px`
  }

  private insert(): void {
    const { target, view } = this
    // Hiding clears the target, so it has to be read before.
    this.hide()
    if (target?.kind === 'col') execInsertColumnAtCell(view, target.cellPos, target.side)
    else if (target) execInsertRowAtCell(view, target.cellPos, target.side)
    view.focus()
  }

  private hide(): void {
    this.cancelShow()
    clearTimeout(this.hideTimer)
    // At every key: set again, the same value has the browser look for styles once more.
    if (!this.layer.hidden) this.layer.hidden = true
    this.target = null
  }

  private hideSoon(): void {
    this.cancelShow()
    clearTimeout(this.hideTimer)
    this.hideTimer = setTimeout(() => this.hide(), HIDE_DELAY_MS)
  }

  private cancelShow(): void {
    clearTimeout(this.showTimer)
    this.showTimer = undefined
  }
}

function resolve(view: EditorView, event: MouseEvent): Resolution {
  const resizing = columnResizingPluginKey.getState(view.state)
  const isBusy =
    !view.editable ||
    event.buttons !== 0 ||
    view.dom.classList.contains('note-table-row-dragging') ||
    Boolean(resizing && (resizing.dragging || resizing.activeHandle > -1))
  if (isBusy) return 'hard'
  const isOnButton = event.target instanceof Element && event.target.closest('button') !== null
  const element = isOnButton ? null : dataCellAround(view, event.target)
  const table = element?.closest('table')
  if (!element || !table) return 'soft'
  const [cell, box] = [element.getBoundingClientRect(), table.getBoundingClientRect()]
  const { clientX, clientY } = event
  // Distance counts on both sides of the edge, but the pointer must also be over a data cell to
  // get this far.
  const isNearTop = Math.abs(clientY - box.top) <= BAND
  const isNearLeft = Math.abs(clientX - box.left) <= BAND
  // The position in the document is looked up near an edge only, as this runs at every move.
  const cellPos = isNearTop || isNearLeft ? cellDocPos(view, element) : null
  if (cellPos === null) return 'soft'
  const half = GUIDE_THICKNESS / 2
  // In the corner, where both edges are near, the column wins.
  if (isNearTop) {
    // The nearer border is taken, the left one on a tie. In a cell from 100 to 200 a pointer at
    // 140 gives 'left' with x 100, and the guide runs from 99 to 101.
    const side = clientX - cell.left <= cell.right - clientX ? 'left' : 'right'
    const x = cell[side]
    return {
      target: { kind: 'col', cellPos, side },
      guide: new DOMRect(x - half, box.top, GUIDE_THICKNESS, box.height),
      x,
      y: box.top,
      band: columnBandRect(table),
    }
  }
  // A sorted table takes new rows at its end.
  const place = tableAround(view.state.doc.resolve(cellPos))
  if (place && isSortActive(place.table)) return 'soft'
  const isAbove = clientY - cell.top <= cell.bottom - clientY
  const y = isAbove ? cell.top : cell.bottom
  return {
    target: { kind: 'row', cellPos, side: isAbove ? 'above' : 'below' },
    guide: new DOMRect(box.left, y - half, box.width, GUIDE_THICKNESS),
    x: box.left,
    y,
    band: tableBandRect(table),
  }
}
