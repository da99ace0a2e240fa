import type { Node } from 'prosemirror-model'
import { type EditorState, NodeSelection, Selection, type Transaction } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { findAnchorPos } from '../../../shared/editor/anchors'
import { flashAnchorTarget } from '../../ui'
import { SCROLL_SUPPRESS_TR } from '../core/transaction-metas'
import { setTableFilterExemptMeta } from '../tables/contents/filter-plugin'
import { findHeadingNamed } from './doc-outline'
import { holdScroll } from './hold-scroll'
import { SCROLL_MARGIN_VERTICAL } from './scroll-plugins'

export interface AnchorTarget {
  pos: number
  node: Node
}

// False: no block of the page has this anchor.
export function revealAnchorInView(
  view: EditorView,
  scroller: HTMLElement,
  anchorId: string,
): boolean {
  const { doc } = view.state
  const pos = findAnchorPos(doc, anchorId) ?? findHeadingNamed(doc, anchorId)
  if (pos === null) return false
  const { tr } = view.state
  unfoldAround(tr, pos)
  const $inside = tr.doc.resolve(Math.min(pos + 1, tr.doc.content.size))
  const caret = Selection.findFrom($inside, 1, true) ?? Selection.findFrom($inside, -1, true)
  if (caret) tr.setSelection(caret)
  view.dispatch(tr.setMeta(SCROLL_SUPPRESS_TR, true))

  const element = blockElement(view, pos)
  if (!element) return false
  showPlace(scroller, element)
  return true
}

export function revealTitle(view: EditorView, scroller: HTMLElement): void {
  const { tr } = view.state
  const caret = Selection.findFrom(tr.doc.resolve(0), 1, true)
  if (caret) view.dispatch(tr.setSelection(caret).setMeta(SCROLL_SUPPRESS_TR, true))
  scroller.scrollTop = 0
}

// Opens the folded sections that the place lies in, and shows its row where a filter hides it.
export function unfoldAround(tr: Transaction, pos: number): void {
  setTableFilterExemptMeta(tr, { show: pos })
  const $pos = tr.doc.resolve(pos)
  for (let depth = $pos.depth; depth > 0; depth--) {
    const node = $pos.node(depth)
    const isFolded = node.type.name === 'section' && node.attrs.collapsed
    if (isFolded) tr.setNodeAttribute($pos.before(depth), 'collapsed', false)
  }
}

// At once, and again while the page still grows.
export function showPlace(scroller: HTMLElement, element: HTMLElement): void {
  const top = () => (element.isConnected ? offsetIn(scroller, element) : null)
  scroller.scrollTop = top() ?? 0
  flashAnchorTarget(element)
  holdScroll(scroller, top)
}

// A table is drawn within a frame that scrolls.
export function blockElement(view: EditorView, pos: number): HTMLElement | null {
  const dom = view.nodeDOM(pos)
  if (!(dom instanceof HTMLElement)) return null
  return dom.querySelector<HTMLElement>(':scope > table') ?? dom
}

// Where the scroller must stand to show the element at its top.
export function offsetIn(scroller: HTMLElement, element: HTMLElement): number {
  const distance = element.getBoundingClientRect().top - scroller.getBoundingClientRect().top
  return scroller.scrollTop + distance - SCROLL_MARGIN_VERTICAL
}

// The block that a link to this place leads to.
export function anchorTargetFromSelection({ selection }: EditorState): AnchorTarget | null {
  if (selection instanceof NodeSelection && canHaveAnchor(selection.node)) {
    return { pos: selection.from, node: selection.node }
  }
  const { $from } = selection
  // Of a block that one writes in, as in code, the page's caret stands behind it.
  const { nodeBefore } = $from
  if (nodeBefore?.isBlock && canHaveAnchor(nodeBefore)) {
    return { pos: $from.pos - nodeBefore.nodeSize, node: nodeBefore }
  }
  for (let depth = $from.depth; depth > 0; depth--) {
    const node = $from.node(depth)
    if (canHaveAnchor(node)) return { pos: $from.before(depth), node }
  }
  return null
}

function canHaveAnchor({ attrs }: Node): boolean {
  return 'anchorId' in attrs
}
