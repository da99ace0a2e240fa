import type { Mark, MarkType, Node } from 'prosemirror-model'
import type { EditorState } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { zelkoraSchema } from '../../../shared/editor/schema/schema'
import { NOTE_BASE_FONT_PX } from '../core/active-format'
import { goOnInText } from '../core/own-carets'
import { COLOR_GESTURE_TR } from '../core/transaction-metas'
import { setDefaultFontSize } from '../input/default-font-size'

// What the toolbar does to the selected letters.

const { marks } = zelkoraSchema

// At a caret the size is that of the page from here on. The slider keeps the keyboard.
export function setFontSize(view: EditorView, px: number, onSetBase: (px: number) => void): void {
  const mark = px === NOTE_BASE_FONT_PX ? null : marks.fontSize.create({ size: `${px}px` })
  if (!view.state.selection.empty) {
    view.dispatch(withAttrMark(view.state, marks.fontSize, mark))
    return
  }
  onSetBase(px)
  const tr = setDefaultFontSize(view.state.tr, px)
  view.dispatch(mark ? tr.addStoredMark(mark) : tr.removeStoredMark(marks.fontSize))
}

// Colours that are chosen in one go share a gesture, and are undone in one.
export function setTextColor(view: EditorView, color: string, gesture?: string): void {
  setAttrMark(view, marks.textColor, color ? marks.textColor.create({ color }) : null, gesture)
}

export function setHighlight(view: EditorView, color: string, gesture?: string): void {
  setAttrMark(view, marks.highlight, color ? marks.highlight.create({ color }) : null, gesture)
}

export function setUnderlineColor(view: EditorView, color: string, gesture?: string): void {
  setAttrMark(view, marks.underline, marks.underline.create({ color: color || null }), gesture)
}

export function removeUnderline(view: EditorView): void {
  setAttrMark(view, marks.underline, null)
}

function setAttrMark(view: EditorView, type: MarkType, mark: Mark | null, gesture?: string): void {
  const tr = withAttrMark(view.state, type, mark)
  if (gesture) tr.setMeta(COLOR_GESTURE_TR, gesture)
  view.dispatch(tr)
  goOnInText(view)
}

// One mark of its kind at most: a colour over another colour leaves one.
function withAttrMark({ tr, selection }: EditorState, type: MarkType, mark: Mark | null) {
  if (selection.empty) {
    if (mark) tr.addStoredMark(mark)
    else tr.removeStoredMark(type)
  } else {
    for (const { $from, $to } of selection.ranges) {
      tr.removeMark($from.pos, $to.pos, type)
      if (mark) tr.addMark($from.pos, $to.pos, mark)
    }
  }
  return tr
}

// A link is no formatting.
export function clearInlineFormatting(view: EditorView): void {
  const { tr, selection } = view.state
  for (const { $from, $to } of selection.ranges) {
    for (const type of Object.values(marks)) {
      if (type !== marks.link && type.name !== 'mention') tr.removeMark($from.pos, $to.pos, type)
    }
  }
  if (tr.docChanged) view.dispatch(tr)
  goOnInText(view)
}

export type TextCase = 'upper' | 'lower' | 'title' | 'sentence'

function transformCase(text: string, kind: TextCase): string {
  if (kind === 'upper') return text.toUpperCase()
  const lower = text.toLowerCase()
  if (kind === 'lower') return lower
  const start = kind === 'title' ? /(^|\s)(\p{L})/gu : /(^\s*|[.!?]\s+)(\p{L})/gu
  return lower.replace(start, (_, before: string, letter: string) => before + letter.toUpperCase())
}

interface Piece {
  from: number
  text: string
  node: Node
}

// The text of a range is one text, whatever is bold in it; each piece keeps its marks.
export function applyTextCase(view: EditorView, kind: TextCase): void {
  const { tr, selection, schema } = view.state
  // The last first: some letters become two.
  for (const { $from, $to } of selection.ranges.toSorted((a, b) => b.$from.pos - a.$from.pos)) {
    const pieces: Piece[] = []
    tr.doc.nodesBetween($from.pos, $to.pos, (node, pos) => {
      if (!node.isText) return
      const from = Math.max(pos, $from.pos)
      const text = node.text?.slice(from - pos, $to.pos - pos) ?? ''
      if (text) pieces.push({ from, text, node })
    })
    const before = pieces.map(({ text }) => text).join('')
    const after = transformCase(before, kind)
    // Some letters become two: then every piece is turned for itself, and none is lost.
    const isAligned = after.length === before.length
    let at = 0
    const turned = pieces.map(piece => {
      const { length } = piece.text
      const text = isAligned ? after.slice(at, at + length) : transformCase(piece.text, kind)
      at += length
      return { ...piece, turned: text }
    })
    for (const { from, text, node, turned: next } of turned.reverse()) {
      if (next !== text) {
        tr.replaceWith(from, from + text.length, schema.text(next, node.marks))
      }
    }
  }
  if (tr.docChanged) view.dispatch(tr)
  goOnInText(view)
}
