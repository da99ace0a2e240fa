import { GapCursor, gapCursor } from 'prosemirror-gapcursor'
import type { Node, ResolvedPos } from 'prosemirror-model'
import { NodeSelection, Plugin, type Selection, TextSelection } from 'prosemirror-state'
import type { Mappable } from 'prosemirror-transform'
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view'
import { isObjectBlock } from '../../../shared/editor/canonical'
import { focusedText, giveFocusBack, isPassingByTab } from '../../ui'
import { SCROLL_SUPPRESS_TR } from './transaction-metas'

// Code, a caption, a title and a page that is shown in another have a caret of their own. That of
// the page comes along to the block, so that whatever is done "at the caret" is done there, and
// not where one wrote before.
export function bringCaretTo(view: EditorView, pos: number | undefined): void {
  const { doc, selection, tr } = view.state
  const block = pos === undefined ? null : doc.nodeAt(pos)
  if (pos === undefined || !block) return
  // A picture with its tools stays selected while its caption is written.
  if (selection instanceof NodeSelection && selection.from === pos) return
  const behind = new BehindBlock(doc.resolve(pos + block.nodeSize))
  view.dispatch(tr.setSelection(behind).setMeta(SCROLL_SUPPRESS_TR, true))
}

const PASSING_KEYS = ['Tab', 'Shift', 'F6']

// To the block in which a text has just got the focus. Whoever only passes it by keys goes on where he
// wrote before.
export function bringCaretToFocus(view: EditorView, getPos: () => number | undefined): void {
  const text = isPassingByTab ? document.activeElement : null
  if (!text) {
    bringCaretTo(view, getPos())
    return
  }
  const waiting = new AbortController()
  const use = (event: Event) => {
    if (event instanceof KeyboardEvent && PASSING_KEYS.includes(event.key)) return
    waiting.abort()
    if (event.type !== 'blur') bringCaretTo(view, getPos())
  }
  for (const type of ['keydown', 'beforeinput', 'pointerdown', 'blur']) {
    text.addEventListener(type, use, { capture: true, signal: waiting.signal })
  }
}

// The library's own would go into the text below with the next change.
class BehindBlock extends GapCursor {
  override map(doc: Node, mapping: Mappable): Selection {
    const { pos, deletedBefore } = mapping.mapResult(this.head, -1)
    return deletedBefore ? super.map(doc, mapping) : new BehindBlock(doc.resolve(pos))
  }
}

// The library's own draws it anew with every letter, also of the code that is written beside it.
export function gapCursorPlugin(): Plugin {
  const decorations = ({ doc, selection }: EditorView['state']) =>
    selection instanceof GapCursor
      ? DecorationSet.create(doc, [
          Decoration.widget(selection.head, drawGapCursor, { key: 'gapcursor' }),
        ])
      : null
  return new Plugin({ props: { ...gapCursor().props, decorations } })
}

function drawGapCursor(): HTMLElement {
  const element = document.createElement('div')
  element.className = 'ProseMirror-gapcursor'
  return element
}

// What was selected there. From behind such a block the next text can be that of another column, and
// from where a last line stood that of another block.
export function selectionBetween($anchor: ResolvedPos, $head: ResolvedPos): Selection {
  const behind = $anchor.pos === $head.pos ? caretBehindBlock($head) : null
  const { nodeBefore, nodeAfter } = $head
  const isBelowText = nodeBefore?.isTextblock && !nodeAfter?.isTextblock
  return behind ?? TextSelection.between($anchor, $head, nodeAfter && !isBelowText ? 1 : -1)
}

export function caretBehindBlock($pos: ResolvedPos): Selection | null {
  const block = $pos.nodeBefore
  const isBlock = block && (isObjectBlock(block) || block.type.name === 'section')
  return isBlock ? new BehindBlock($pos) : null
}

// Where a line begins that comes above all others.
export function beforePage(doc: Node): Selection {
  return new GapCursor(doc.resolve(0))
}

// After formatting, which reaches none of them: whoever writes there, or in the title, goes on there.
export function goOnInText(view: EditorView): void {
  if (!focusedText()) view.focus()
}

// Whoever closes what he opened beside his text goes on where he wrote, which may be one of these.
export function goBackTo(text: Element | null, view: EditorView): void {
  if (text?.isConnected && text !== view.dom) giveFocusBack(text)
  else view.focus()
}

export function goToEndOf(line: HTMLElement): void {
  line.focus()
  const text = line.lastChild ?? line
  getSelection()?.collapse(text, text.textContent?.length)
}

// From a title or caption into the text. By Tab the browser would go to a button, and the next words
// be lost there. Right after an Escape it still does, as from the text.
export function leadsOn(event: KeyboardEvent): boolean {
  const { ctrlKey, key, shiftKey } = event
  const isTab = key === 'Tab' && !ctrlKey
  if (isTab) event.preventDefault()
  return key === 'Enter' || (isTab && !shiftKey)
}

// The browser would select the whole page, and the next letter replace it.
export function selectWholeLine(line: HTMLElement, event: KeyboardEvent): boolean {
  if (event.code !== 'KeyA' || !(event.ctrlKey || event.metaKey)) return false
  event.preventDefault()
  getSelection()?.selectAllChildren(line)
  return true
}
