import type { Fragment, Node } from 'prosemirror-model'
import type { NodeView } from 'prosemirror-view'

// The library's record of what it has drawn. It isn't part of its interface: the version is
// pinned, and where the record looks different nothing is done.
interface Drawn {
  node?: Node
  dom?: unknown
  children?: Drawn[]
}

// A table that was sorted has the same rows in another order. The library looks for each row only
// near its place, and would draw thousands of cells anew. So the rows are put in order before it
// looks.
export function reuseMovedRows(frame: HTMLElement, body: HTMLElement, next: Node): void {
  const { children } = (frame as { pmViewDesc?: Drawn }).pmViewDesc ?? {}
  if (!children || children.length !== next.childCount) return
  if (children.every(({ node }, at) => node?.content === next.child(at).content)) return
  const drawn = new Map<Fragment | undefined, Drawn>()
  for (const row of children) drawn.set(row.node?.content, row)
  const ordered = next.children.flatMap(row => drawn.get(row.content) ?? [])
  const rows = ordered.flatMap(({ dom }) => (dom instanceof HTMLElement ? dom : []))
  if (new Set(rows).size !== children.length) return
  children.splice(0, children.length, ...ordered)
  body.replaceChildren(...rows)
}

// A row is drawn the same whatever its number: the library makes a new element for each other one.
export function createRowView(): NodeView {
  const dom = document.createElement('tr')
  return { dom, contentDOM: dom, update: () => true }
}
