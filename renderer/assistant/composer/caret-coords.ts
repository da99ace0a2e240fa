// Where a text field draws the caret. The field doesn't say: a copy of it, drawn unseen, does.

export interface CaretCoords {
  /**
   * In pixels from the edge of the viewport, which is what a fixed element is placed by.
   */
  left: number
  // Of the caret's line.
  top: number
  bottom: number
}

/**
 * These decide where lines break and how wide the letters run. If one were lacking, the copy could
 * wrap elsewhere and the caret would be off.
 */
const COPIED = [
  'direction',
  'boxSizing',
  'width',
  'height',
  'overflowX',
  'overflowY',
  'borderTopWidth',
  'borderRightWidth',
  'borderBottomWidth',
  'borderLeftWidth',
  'paddingTop',
  'paddingRight',
  'paddingBottom',
  'paddingLeft',
  'fontFamily',
  'fontSize',
  'fontWeight',
  'fontStyle',
  'letterSpacing',
  'textTransform',
  'textIndent',
  'wordBreak',
  'lineHeight',
] as const satisfies readonly (keyof CSSStyleDeclaration)[]

export function caretCoords(field: HTMLTextAreaElement, caret: number): CaretCoords {
  const style = getComputedStyle(field)
  const mirror = document.createElement('div')
  for (const name of COPIED) mirror.style[name] = style[name]
  Object.assign(mirror.style, {
    position: 'absolute',
    visibility: 'hidden',
    whiteSpace: 'pre-wrap',
    overflowWrap: 'break-word',
    top: '0',
    left: '-9999px',
    width: `${field.offsetWidth}px`,
  })
  const marker = document.createElement('span')
  // The rest of the text follows the caret, so a word it stands in wraps as a whole, as in the
  // field. At the end of the text a dot gives the marker something to measure.
  marker.textContent = field.value.slice(caret) || '.'
  mirror.append(field.value.slice(0, caret), marker)
  document.body.append(mirror)
  const [from, to] = [mirror.getBoundingClientRect(), marker.getClientRects()[0]]
  mirror.remove()

  const { left, top } = field.getBoundingClientRect()
  // A line height of "normal" parses to NaN, so it is estimated: 16px letters give 19.2.
  const lineHeight = Number.parseFloat(style.lineHeight) || Number.parseFloat(style.fontSize) * 1.2
  const caretTop = top + (to?.top ?? from.top) - from.top - field.scrollTop
  return {
    left: left + (to?.left ?? from.left) - from.left - field.scrollLeft,
    top: caretTop,
    bottom: caretTop + lineHeight,
  }
}

const GAP = 4
const EDGE = 8

// Above the caret's line only when there is more room than below it.
export function placeAtCaret(
  caret: CaretCoords,
  { width, maxHeight }: { width: number; maxHeight: number },
  view: { width: number; height: number },
) {
  // With a view 800 high, a caret from 700 to 720 and a list of up to 320, 80 is left below, so
  // the list goes above with bottom 104.
  const below = view.height - caret.bottom
  const isAbove = below < maxHeight + GAP && caret.top > below
  // The left edge wins when the list is wider than the view.
  return {
    left: Math.max(EDGE, Math.min(caret.left, view.width - EDGE - width)),
    maxHeight: Math.min(maxHeight, (isAbove ? caret.top : below) - 2 * GAP),
    ...(isAbove ? { bottom: view.height - caret.top + GAP } : { top: caret.bottom + GAP }),
  }
}
