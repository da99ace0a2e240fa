import type { Fragment, Node } from 'prosemirror-model'
import { cellAround } from 'prosemirror-tables'
import type { EditorView, NodeView } from 'prosemirror-view'

// The library's record of what it has drawn. It isn't part of its interface: the version is
// pinned, and where the record looks different nothing is done.
interface Drawn {
  node?: Node
  dom?: unknown
  children?: Drawn[]
}

const ROW_HEIGHT = 34
// What comes into sight soon is drawn at once, and costs more than the rest.
const [ROWS_NEAR, ROWS_FAR] = [10, 160]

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
  if (isLong && isAtItsTop(view, frame)) orderByAndBy(view, frame, body, countInSight(rows))
  else order(body, rows)
}

function drawnRows(frame: HTMLElement): Drawn[] | undefined {
  return (frame as { pmViewDesc?: Drawn }).pmViewDesc?.children
}

function elementsOf(rows: readonly Drawn[]): HTMLElement[] {
  return rows.flatMap(({ dom }) => (dom instanceof HTMLElement ? dom : []))
}

// Who sorts sees the first rows, and the caret is there.
function isAtItsTop({ state }: EditorView, frame: HTMLElement): boolean {
  const row = cellAround(state.selection.$head)?.index(-1) ?? 0
  return row < 2 && frame.getBoundingClientRect().top > 0
}

// Those that a filter hides take no room.
function countInSight(rows: readonly HTMLElement[]): number {
  const shown = rows.filter(row => !row.classList.contains('note-table-row-hidden'))
  const next = shown[Math.ceil(innerHeight / ROW_HEIGHT)]
  return next ? rows.indexOf(next) : rows.length
}

// The browser takes longer than a frame to move a thousand rows: those below the window follow in
// the next ones. If the library draws the table before, it puts all in order.
function orderByAndBy(
  view: EditorView,
  frame: HTMLElement,
  body: HTMLElement,
  inSight: number,
): void {
  const done = new AbortController()
  const go = (count: number, next = ROWS_NEAR) => {
    if (order(body, elementsOf(drawnRows(frame) ?? []), count)) done.abort()
    // Once that is painted.
    else requestAnimationFrame(() => setTimeout(go, 0, next, Math.min(2 * next, ROWS_FAR)))
  }
  // A caret that goes where another row still stands ends in that one, and so does what is typed next.
  const options = { capture: true, signal: done.signal }
  const orderAll = () => go(Number.POSITIVE_INFINITY)
  const onKey = ({ key, ctrlKey, metaKey }: KeyboardEvent) => {
    if (key.length > 1 || ctrlKey || metaKey) orderAll()
  }
  view.dom.addEventListener('keydown', onKey, options)
  view.dom.addEventListener('pointerdown', orderAll, options)
  // What is seen then is what the next press means.
  window.addEventListener('scroll', orderAll, options)
  go(inSight)
}

// Puts so many rows in their places. True: all are there.
function order(body: HTMLElement, rows: readonly HTMLElement[], count = rows.length): boolean {
  const from = rows.findIndex((row, at) => row !== body.children[at])
  if (from < 0) return true
  // If those that stand there were only pushed down, the page would follow them.
  if (from + count < rows.length) body.append(...[...body.children].slice(from, from + count))
  body.children[from]?.before(...rows.slice(from, from + count))
  return from + count >= rows.length
}

// Rows that change places are no edit of the page.
export function isMoveOfRows(record: MutationRecord): boolean {
  const { type, target, addedNodes, removedNodes } = record
  return (
    type === 'childList' &&
    [...addedNodes, ...removedNodes].every(
      row => row.parentNode === target && 'pmViewDesc' in row && row.pmViewDesc !== undefined,
    )
  )
}

// A row is drawn the same whatever its number: the library makes a new element for each other one.
export function createRowView(): NodeView {
  const dom = document.createElement('tr')
  return { dom, contentDOM: dom, update: () => true }
}
