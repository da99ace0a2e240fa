import { NodeSelection, Plugin, PluginKey, Selection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { SCROLL_SUPPRESS_TR } from '../core/transaction-metas'

export const SCROLL_MARGIN_VERTICAL = 40
export const SCROLL_MARGIN_HORIZONTAL = 20
const LINE_STEP_PX = 24

type GetScrollContainer = () => HTMLElement | null

const scrollPluginKey = new PluginKey<boolean>('zelkora-scroll')

// The caret stays in view, wherever a key or a command puts it. While the mouse is pressed, its place is
// in view already: only the browser scrolls, when one selects beyond the edge.
export function scrollPlugin(getScrollContainer: GetScrollContainer): Plugin {
  return new Plugin({
    key: scrollPluginKey,
    state: {
      init: () => false,
      apply: tr => Boolean(tr.getMeta(SCROLL_SUPPRESS_TR) || tr.getMeta('pointer')),
    },
    view({ dom }) {
      let frame = 0
      let isPressed = false
      const listeners = new AbortController()
      const options = { capture: true, signal: listeners.signal }
      dom.addEventListener('mousedown', () => (isPressed = true), options)
      for (const end of ['mouseup', 'keydown']) {
        window.addEventListener(end, () => (isPressed = false), options)
      }
      return {
        update(view, before) {
          const isSettled =
            isPressed ||
            scrollPluginKey.getState(view.state) ||
            before.selection.eq(view.state.selection)
          if (isSettled) return
          cancelAnimationFrame(frame)
          frame = requestAnimationFrame(() => scrollCursorToView(view, getScrollContainer()))
        },
        destroy() {
          listeners.abort()
          cancelAnimationFrame(frame)
        },
      }
    },
  })
}

export function scrollCursorToView(view: EditorView, scroller: HTMLElement | null): void {
  const { selection } = view.state
  const isPicture =
    selection instanceof NodeSelection && selection.node.type.name === 'image_figure'
  if (isPicture || !scroller || view.isDestroyed) return
  showInTable(view, selection.head)
  const caret = view.coordsAtPos(selection.head)
  const { bottom, left, right } = scroller.getBoundingClientRect()
  const top = topInSight(view, selection.head, scroller)
  const over = (start: number, end: number, min: number, max: number, most: number) => {
    // Without room for both margins each letter would scroll the other way.
    const margin = Math.max(0, Math.min(most, (max - min - (end - start)) / 2))
    return Math.max(end + margin - max, Math.min(0, start - margin - min))
  }
  const down = over(caret.top, caret.bottom, top, bottom, SCROLL_MARGIN_VERTICAL)
  // Back at the beginning one sees the title as well.
  const isAtStart = selection.head === Selection.atStart(view.state.doc).head
  const hasRoom = caret.bottom + scroller.scrollTop + SCROLL_MARGIN_VERTICAL < bottom
  scroller.scrollTop = isAtStart && hasRoom ? 0 : scroller.scrollTop + down
  scroller.scrollLeft += over(caret.left, caret.right, left, right, SCROLL_MARGIN_HORIZONTAL)
}

// The search lies over the page, and the head of a long table over its rows.
function topInSight(view: EditorView, position: number, scroller: HTMLElement): number {
  const search = Number.parseFloat(scroller.style.scrollPaddingTop) || 0
  const { node } = view.domAtPos(position)
  const frame = (node instanceof Element ? node : node.parentElement)?.closest('.note-table-frame')
  const head = frame?.querySelector('.note-table-sticky-head')?.firstElementChild
  const { top } = scroller.getBoundingClientRect()
  return Math.max(top + search, head?.getBoundingClientRect().bottom ?? top)
}

// A wide table scrolls by itself, and its first column can stay in place, over the others. One sees the
// whole cell, or where one is in it when it is wider than the room.
export function showInTable(view: EditorView, position: number): void {
  const { node } = view.domAtPos(position)
  const cell = (node instanceof Element ? node : node.parentElement)?.closest('td, th')
  const wrapper = cell?.closest('.tableWrapper')
  const pinned = cell?.parentElement?.querySelector('.note-table-stickycol-cell')
  if (!cell || !wrapper || pinned === cell) return
  const band = wrapper.getBoundingClientRect()
  const box = cell.getBoundingClientRect()
  const caret = view.coordsAtPos(position)
  const left = pinned?.getBoundingClientRect().right ?? band.left
  const right = band.right - SCROLL_MARGIN_HORIZONTAL
  if (caret.right > right) {
    wrapper.scrollLeft += Math.max(
      caret.right - right,
      Math.min(box.right - right, box.left - left),
    )
  } else if (pinned || caret.left < left) {
    wrapper.scrollLeft -= Math.max(0, Math.min(left - box.left, right - caret.right))
  }
}

// Scrolls by a line and leaves the caret.
export function scrollWithoutCursorPlugin(getScrollContainer: GetScrollContainer): Plugin {
  return new Plugin({
    props: {
      handleKeyDown(_view, { key, ctrlKey, metaKey }) {
        const isLineKey = key === 'ArrowUp' || key === 'ArrowDown'
        const scroller = getScrollContainer()
        if (!isLineKey || !(ctrlKey || metaKey) || !scroller) return false
        scroller.scrollTop += key === 'ArrowUp' ? -LINE_STEP_PX : LINE_STEP_PX
        return true
      },
    },
  })
}
