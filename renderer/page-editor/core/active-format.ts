/*
 * Sums up the formatting at the selection in one flat record. getActiveFormat asks markActive for
 * the marks that are on or off, uniformMarkValue for those with a value, and activeBlock for the
 * kind of line. The record holds only plain values, so sameFormat can compare two of them field by
 * field.
 */
import type { Attrs, MarkType, Node, ResolvedPos } from 'prosemirror-model'
import type { EditorState } from 'prosemirror-state'
import { forLines } from './whole-lines'

// What the style sheet gives the text of a page (--text-page).
export const NOTE_BASE_FONT_PX = 15

export type BlockStyle = 'h1' | 'h2' | 'h3' | 'paragraph' | 'blockquote'

// What applies at the selection; null where it differs.
export interface NoteActiveFormat {
  /**
   * True as soon as some of the selected text has the mark, whereas a value has to be the same
   * throughout.
   */
  bold: boolean
  italic: boolean
  underline: boolean
  strike: boolean
  code: boolean
  fontSize: number | null
  textColor: string | null
  highlight: string | null
  block: BlockStyle | null
}

export const EMPTY_ACTIVE_FORMAT: NoteActiveFormat = {
  bold: false,
  italic: false,
  underline: false,
  strike: false,
  code: false,
  fontSize: null,
  textColor: null,
  highlight: null,
  block: null,
}

export function sameFormat(a: NoteActiveFormat, b: NoteActiveFormat): boolean {
  // The keys come from the empty format, so a new field is compared once it has its entry there.
  const keys = Object.keys(EMPTY_ACTIVE_FORMAT) as (keyof NoteActiveFormat)[]
  return keys.every(key => a[key] === b[key])
}

/**
 * Marks are read from the state's own selection, the block from the one that forLines gives, so
 * the two may cover different text.
 */
export function getActiveFormat(
  state: EditorState,
  baseFontPx = NOTE_BASE_FONT_PX,
): NoteActiveFormat {
  const { marks } = state.schema
  const isActive = (name: string) => marks[name] !== undefined && markActive(state, marks[name])
  // `plain` stands for selected text without the mark. With a base of 15, plain text beside "15px"
  // gives 15, beside "20px" null.
  const value = <Value>(name: string, read: (attrs: Attrs) => Value, plain: Value | null) =>
    marks[name] ? uniformMarkValue(state, marks[name], read, plain) : null
  const color = (attrs: Attrs) => (typeof attrs.color === 'string' ? attrs.color : null)
  return {
    bold: isActive('bold'),
    italic: isActive('italic'),
    underline: isActive('underline'),
    strike: isActive('strike'),
    code: isActive('code'),
    fontSize: value('fontSize', attrs => parsePx(attrs.size), baseFontPx),
    textColor: value('textColor', color, null),
    highlight: value('highlight', color, null),
    block: activeBlock(forLines(state)),
  }
}

function markActive(state: EditorState, type: MarkType): boolean {
  const { selection, storedMarks, doc } = state
  // Stored marks apply to what is typed next and go before those of the text. Even an empty set
  // counts, as ?? passes over null alone.
  if (selection.empty) return type.isInSet(storedMarks ?? selection.$from.marks()) !== undefined
  return selection.ranges.some(({ $from, $to }) => doc.rangeHasMark($from.pos, $to.pos, type))
}

function parsePx(text: unknown): number | null {
  // "14.6px" gives 15 and " 12PX " gives 12; other units, and anything that isn't a string, give
  // null.
  const found = /^\s*(\d+(?:\.\d+)?)px\s*$/i.exec(typeof text === 'string' ? text : '')
  return found ? Math.round(Number(found[1])) : null
}

function uniformMarkValue<Value>(
  state: EditorState,
  type: MarkType,
  read: (attrs: Attrs) => Value,
  plain: Value | null,
): Value | null {
  const { selection, storedMarks, doc } = state
  if (selection.empty) {
    const mark = type.isInSet(storedMarks ?? selection.$from.marks())
    return mark ? read(mark.attrs) : null
  }
  const values = new Set<Value | null>()
  for (const { $from, $to } of selection.ranges) {
    doc.nodesBetween($from.pos, $to.pos, node => {
      // Two different values settle the answer, so no further block is entered.
      if (!node.isText) return values.size < 2
      const mark = type.isInSet(node.marks)
      values.add(mark ? read(mark.attrs) : plain)
      return false
    })
  }
  // Null also if no text was selected.
  return values.size === 1 ? ([...values][0] ?? null) : null
}

function activeBlock(state: EditorState): BlockStyle | null {
  const { selection, doc } = state
  if (selection.empty) {
    const { $from } = selection
    // Between two blocks the caret is in no line, so there is no style.
    return $from.parent.isTextblock ? styleOf($from.parent, $from) : null
  }
  const styles = new Set<BlockStyle | null>()
  for (const { $from, $to } of selection.ranges) {
    doc.nodesBetween($from.pos, $to.pos, (node, pos) => {
      if (!node.isTextblock) return styles.size < 2
      const start = pos + 1
      // A block that the selection only touches doesn't count. With five letters from 11 to 16, a
      // selection from 16 to 25 leaves it out, as 16 < 16 fails.
      const isInRange = $to.pos > start && $from.pos < start + node.content.size
      if (isInRange) styles.add(styleOf(node, doc.resolve(start)))
      return false
    })
  }
  return styles.size === 1 ? ([...styles][0] ?? null) : null
}

function styleOf(block: Node, $inside: ResolvedPos): BlockStyle | null {
  if (block.type.name === 'heading') {
    const { level } = block.attrs
    // A heading keeps its level even in a quote; levels beyond 3 have no style here.
    return level === 1 ? 'h1' : level === 2 ? 'h2' : level === 3 ? 'h3' : null
  }
  if (block.type.name !== 'paragraph') return 'paragraph'
  // Starts above the line itself and ends below the page, at depth 1, so a quote further out is
  // found too.
  for (let depth = $inside.depth - 1; depth > 0; depth--) {
    if ($inside.node(depth).type.name === 'blockquote') return 'blockquote'
  }
  return 'paragraph'
}
