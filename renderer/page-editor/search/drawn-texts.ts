import type { EditorView } from 'prosemirror-view'
import { TOTALS_CLASS } from '../../../shared/editor/schema/table-nodes'
import type { TextRange } from './block-texts'

// What a shown page and the totals of a table say stands in the page without being of it: it is sought as it
// is drawn.

export interface DrawnText {
  pos: number
  text: string
  rangeOf(place: TextRange): Range
}

const SHOWN_PAGE = '.note-page-embed-mount'
const LINE = 'p, li, h1, h2, h3, td, th, pre, div'

export function drawnTexts(view: EditorView): DrawnText[] {
  const places = view.dom.querySelectorAll(`${SHOWN_PAGE}, .${TOTALS_CLASS} td`)
  return [...places].flatMap(place => {
    const pos = view.posAtDOM(place, 0, -1)
    return linesIn(place).map(parts => ({
      pos,
      text: parts.map(({ data }) => data).join(''),
      rangeOf: range => rangeIn(parts, range),
    }))
  })
}

function linesIn(place: Element): Text[][] {
  const lines: Text[][] = []
  const walker = document.createTreeWalker(place, NodeFilter.SHOW_TEXT)
  let line: Element | null | undefined
  while (walker.nextNode()) {
    const part = walker.currentNode as Text // nothing else was asked for
    const around = part.parentElement?.closest(LINE)
    if (around !== line) lines.push([])
    line = around
    lines.at(-1)?.push(part)
  }
  return lines
}

function rangeIn(parts: readonly Text[], { from, to }: TextRange): Range {
  const range = document.createRange()
  let start = 0
  for (const part of parts) {
    const end = start + part.length
    if (from >= start && from < end) range.setStart(part, from - start)
    if (to > start && to <= end) range.setEnd(part, to - start)
    start = end
  }
  return range
}

// A long page scrolls in its frame.
export function scrollInFrame(range: Range): void {
  const frame = range.startContainer.parentElement?.closest(SHOWN_PAGE)
  if (!frame) return
  const { top, height } = frame.getBoundingClientRect()
  frame.scrollTop += range.getBoundingClientRect().top - top - height / 3
}
