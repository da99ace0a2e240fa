import type { EditorView } from '@codemirror/view'

// A tall code block scrolls by itself, inside a page that scrolls too.

// Answers how to stop.
export function wireNoteCodeViewport(view: EditorView, scrollBox: HTMLElement): () => void {
  const { scrollDOM } = view
  const mark = () => markOverflow(scrollDOM, scrollBox)
  scrollDOM.addEventListener('scroll', mark, { passive: true })
  scrollDOM.addEventListener('wheel', event => passWheelOn(event, scrollBox), { passive: false })
  if (typeof ResizeObserver === 'undefined') return () => {}
  const sizes = new ResizeObserver(mark)
  sizes.observe(scrollDOM)
  sizes.observe(view.contentDOM)
  return () => sizes.disconnect()
}

// Less than this is rounding.
const TOLERANCE_PX = 2

// Where lines are hidden, for the stylesheet.
function markOverflow(scroller: HTMLElement, scrollBox: HTMLElement): void {
  const { scrollTop, scrollHeight, clientHeight } = scroller
  const isLong = scrollHeight - clientHeight > TOLERANCE_PX
  const hasAbove = isLong && scrollTop > TOLERANCE_PX
  const hasBelow = isLong && scrollTop + clientHeight < scrollHeight - TOLERANCE_PX
  const overflow = hasAbove && hasBelow ? 'both' : hasAbove ? 'top' : hasBelow ? 'bottom' : null
  if (overflow) scrollBox.dataset.overflow = overflow
  else delete scrollBox.dataset.overflow
}

const LINE_PX = 16

// A block in which nobody writes doesn't stop somebody who scrolls past it.
function passWheelOn(event: WheelEvent, scrollBox: HTMLElement): void {
  const { deltaX, deltaY, deltaMode } = event
  const hasFocus = scrollBox.contains(document.activeElement)
  if (event.ctrlKey || hasFocus || Math.abs(deltaX) >= Math.abs(deltaY)) return
  const page = noteScrollAncestor(scrollBox) ?? document.scrollingElement
  if (!page) return
  event.preventDefault()
  const unit =
    deltaMode === WheelEvent.DOM_DELTA_LINE
      ? LINE_PX
      : deltaMode === WheelEvent.DOM_DELTA_PAGE
        ? page.clientHeight
        : 1
  page.scrollTop += deltaY * unit
}

function noteScrollAncestor(element: Element): Element | null {
  for (let each = element.parentElement; each; each = each.parentElement) {
    const isScroller = /^(auto|scroll)$/.test(getComputedStyle(each).overflowY)
    if (isScroller && each.scrollHeight > each.clientHeight) return each
  }
  return null
}
