import { EditorView as CodeView } from '@codemirror/view'
import { NodeSelection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import type { WritingPlace } from '../../workspace'
import { codePanesAt } from '../blocks/code/registry'

// Code, captions and titles of sections have a caret of their own, and that of the page rests beside
// them. Whoever wrote there before he turned to something else goes on there.

export interface BlockCaret {
  // Which text of a comparison. -1: a caption or title.
  pane: number
  anchor: number
  head: number
}

interface Field {
  element: HTMLElement
  // In a caption or title. Code knows its own.
  caret: number
}

const TITLES = 'figcaption, .note-section-title'
export const FIELDS = `${TITLES}, .cm-content`

// Of each page, until its own text gets the keyboard.
const lastFields = new WeakMap<EditorView, Field>()

// Answers how to stop.
export function followFields(view: EditorView): () => void {
  const follow = ({ target, type }: Event) => {
    if (type === 'keydown' && target === lastFields.get(view)?.element) return
    if (target === view.dom) lastFields.delete(view)
    if (!(target instanceof HTMLElement) || !target.matches(FIELDS)) return
    // A page that is shown in this one has fields, too.
    if (target.parentElement?.closest('.ProseMirror') !== view.dom) return
    // Whoever only passes one by keys leaves the caret of the page where it was.
    if (blockAround(view, target) === null) return
    lastFields.set(view, { element: target, caret: caretIn(target) })
  }
  const types = ['focusin', 'keydown', 'focusout']
  for (const type of types) view.dom.addEventListener(type, follow)
  return () => {
    for (const type of types) view.dom.removeEventListener(type, follow)
  }
}

// False: one was in the text of the page, or the field can't be seen.
export function goToLastField(view: EditorView, place?: WritingPlace): boolean {
  const field = lastFields.get(view)
  if (!field?.element.checkVisibility() || blockAround(view, field.element) === null) return false
  const { element, caret } = field
  const code = element.matches('.cm-content') && CodeView.findFromDOM(element)
  if (code) {
    if (place === 'caret') code.dispatch({ selection: { anchor: code.state.selection.main.head } })
    code.focus()
  } else {
    element.focus({ preventScroll: true })
    const text = element.firstChild
    getSelection()?.collapse(text ?? element, Math.min(caret, text?.textContent?.length ?? 0))
    // The focus came before the caret.
    lastFields.set(view, field)
  }
  return true
}

// Null: the caret is in the text of the page.
export function caretInBlock(view: EditorView): { behind: number; inBlock: BlockCaret } | null {
  const field = lastFields.get(view)
  const pos = field ? blockAround(view, field.element) : null
  if (!field || pos === null) return null
  const { element } = field
  const panes = codePanesAt(view, pos)
  const pane = panes.findIndex(each => each.isDrawn && each.code.contentDOM === element)
  const caret = element === document.activeElement ? caretIn(element) : field.caret
  const { anchor, head } = panes[pane]?.code.state.selection.main ?? { anchor: caret, head: caret }
  const behind = pos + (view.state.doc.nodeAt(pos)?.nodeSize ?? 0)
  return { behind, inBlock: { pane, anchor, head } }
}

// The caret of the page is beside the block already.
export function restoreCaretInBlock(view: EditorView, { pane, anchor, head }: BlockCaret): void {
  const pos = blockAtCaret(view)
  if (pos === null) return
  const code = codePanesAt(view, pos)[pane]?.code
  const block = view.nodeDOM(pos)
  const title = block instanceof HTMLElement ? block.querySelector<HTMLElement>(TITLES) : null
  const element = pane < 0 ? title : code?.contentDOM
  if (!element) return
  const end = code?.state.doc.length ?? 0
  code?.dispatch({ selection: { anchor: Math.min(anchor, end), head: Math.min(head, end) } })
  lastFields.set(view, { element, caret: head })
  if (view.hasFocus()) goToLastField(view)
}

function blockAround(view: EditorView, field: HTMLElement): number | null {
  const pos = blockAtCaret(view)
  return pos !== null && view.nodeDOM(pos)?.contains(field) ? pos : null
}

function blockAtCaret({ state: { selection } }: EditorView): number | null {
  if (selection instanceof NodeSelection) return selection.from
  const { pos, nodeBefore } = selection.$from
  return nodeBefore?.isBlock ? pos - nodeBefore.nodeSize : null
}

function caretIn(field: HTMLElement): number {
  const { focusNode, focusOffset = 0 } = getSelection() ?? {}
  return field.contains(focusNode ?? null) ? focusOffset : 0
}
