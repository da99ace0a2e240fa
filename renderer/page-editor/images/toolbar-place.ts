const GAP = 8
const PADDING = 4

type Size = Pick<DOMRect, 'width' | 'height'>
type Box = Pick<DOMRect, 'top' | 'bottom' | 'left' | 'right'>

// Above the picture, below it where there is no room, and always within what is seen of
// the page. All boxes are the window's; the answer counts from the host's corner.
export function placeImageToolbar(boxes: { figure: Box; host: Box; visible: Box; toolbar: Size }): {
  top: number
  left: number
} {
  const { figure, host, visible, toolbar } = boxes
  const first = Math.max(host.top, visible.top) + PADDING
  const last = Math.min(host.bottom, visible.bottom) - toolbar.height - PADDING
  const above = figure.top - toolbar.height - GAP
  const isScrolledOut = figure.bottom <= first - PADDING + GAP
  const below = figure.bottom + GAP
  // A picture that fills the view has the handle for its size at the lower edge.
  const isFilling = above < first && below > last
  const top = isScrolledOut || isFilling ? first : above < first ? below : above

  const isTooWide = figure.left + toolbar.width > host.right - PADDING
  const left = isTooWide ? figure.right - toolbar.width : figure.left
  return {
    top: within(top, first, last) - host.top,
    left: within(left, host.left + PADDING, host.right - toolbar.width - PADDING) - host.left,
  }
}

// Where there is too little room, the beginning is seen.
function within(value: number, min: number, max: number): number {
  return Math.max(min, Math.min(value, max))
}
