import type { Fragment, Node } from 'prosemirror-model'
import type { EditorView, NodeView } from 'prosemirror-view'

// The library's record of what it has drawn. It isn't part of its interface: the version is
// pinned, and where the record looks different nothing is done.
interface Drawn {
  node?: Node
  dom?: unknown
  children?: Drawn[]
}

const ROW_HEIGHT = 34
const ROWS_A_FRAME = 30

// A table that was sorted has the same rows in another order. The library looks for each row only
// near its place, and would draw thousands of cells anew. So the rows are put in order before it
// looks.
export function reuseMovedRows(
  view: EditorView,
  frame: HTMLElement,
  body: HTMLElement,
  next: Node,
): void {
  const children = drawnRows(frame)
  if (!children || children.length !== next.childCount) return
  if (children.every(({ node }, at) => node?.content === next.child(at).content)) return
  const drawn = new Map<Fragment | undefined, Drawn>()
  for (const row of children) drawn.set(row.node?.content, row)
  const ordered = next.children.flatMap(row => drawn.get(row.content) ?? [])
  const rows = elementsOf(ordered)
  if (new Set(rows).size !== children.length) return
  children.splice(0, children.length, ...ordered)
  const isLong = body.closest('[data-long]') !== null
  const first = isLong && isAtItsTop(view, frame) ? Math.ceil(innerHeight / ROW_HEIGHT) : undefined
  body.replaceChildren(...rows.slice(0, first))
  if (first !== undefined) bringRest(view, frame, body)
  else body.style.paddingBottom = ''
}

function drawnRows(frame: HTMLElement): Drawn[] | undefined {
  return (frame as { pmViewDesc?: Drawn }).pmViewDesc?.children
}

function elementsOf(rows: readonly Drawn[]): HTMLElement[] {
  return rows.flatMap(({ dom }) => (dom instanceof HTMLElement ? dom : []))
}

// Who sorts sees the first rows, and the caret is there.
function isAtItsTop({ state }: EditorView, frame: HTMLElement): boolean {
  const { $head } = state.selection
  return ($head.depth > 1 ? $head.index(1) : 0) < 2 && frame.getBoundingClientRect().top > 0
}

// The browser takes longer than a frame to take in a thousand rows: those below the window follow
// in the next frames. If the library draws the table before, it brings them all.
function bringRest(view: EditorView, frame: HTMLElement, body: HTMLElement): void {
  const done = new AbortController()
  const bring = (count: number) => {
    const missing = elementsOf(drawnRows(frame) ?? []).filter(row => row.parentNode !== body)
    body.append(...missing.slice(0, count))
    const left = Math.max(0, missing.length - count)
    // The page keeps its height.
    body.style.paddingBottom = left > 0 ? `${left * ROW_HEIGHT}px` : ''
    if (left > 0) requestAnimationFrame(() => bring(ROWS_A_FRAME))
    else done.abort()
  }
  // A caret that goes where a row is missing ends in another one, and so does what is typed next.
  const options = { capture: true, signal: done.signal }
  const bringAll = () => bring(Number.POSITIVE_INFINITY)
  const onKey = ({ key, ctrlKey, metaKey }: KeyboardEvent) => {
    if (key.length > 1 || ctrlKey || metaKey) bringAll()
  }
  view.dom.addEventListener('keydown', onKey, options)
  view.dom.addEventListener('pointerdown', bringAll, options)
  bring(0)
}

// Rows that come back are no edit of the page.
export function isReturnOfRows({ type, addedNodes, removedNodes }: MutationRecord): boolean {
  const isDrawn = (row: object) => 'pmViewDesc' in row && row.pmViewDesc !== undefined
  return type === 'childList' && removedNodes.length === 0 && [...addedNodes].every(isDrawn)
}

// A row is drawn the same whatever its number: the library makes a new element for each other one.
export function createRowView(): NodeView {
  const dom = document.createElement('tr')
  return { dom, contentDOM: dom, update: () => true }
}
