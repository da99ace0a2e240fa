/*
 * Builds transactions for changes to the page and dispatches them, in most cases from the
 * selection that forLines gives. Work on selected lines goes through wrapSelected, which hands a
 * callback one range at a time with a shared transaction. New blocks come in behind the selection
 * by insertBlock, which leaves the caret behind them, or by insertAndEnter, which puts it inside.
 * Slower inserts come through insertAt, which has to reckon with a caret that has moved on
 * meanwhile.
 */
import { toggleMark } from 'prosemirror-commands'
import { GapCursor } from 'prosemirror-gapcursor'
import {
  type Attrs,
  Fragment,
  type Node,
  type NodeRange,
  type NodeType,
  Slice,
} from 'prosemirror-model'
import { wrapRangeInList } from 'prosemirror-schema-list'
import {
  AllSelection,
  type Command,
  type EditorState,
  Selection,
  TextSelection,
  type Transaction,
} from 'prosemirror-state'
import { findWrapping } from 'prosemirror-transform'
import type { EditorView } from 'prosemirror-view'
import { resolveNoteCodeLanguage } from '../../shared/code/detection/block-language'
import { isFocusLost, translateCached, useToastStore } from '../ui'
import { codeEditorAt } from './blocks/code/registry'
import { emptyParagraph, holdsOnlyText } from './core/document-rules'
import { goOnInText } from './core/own-carets'
import type { Reach } from './core/reach'
import { forLines, withSelection } from './core/whole-lines'
import { textWidth } from './images/image-size'
import { emptySelected, putOver } from './input/across-cells'
import { makeHeadings, makeText, quoteLines } from './line-styles'
import { changeListKind, replaceLines } from './list-kinds'
import { putAndGoOn, putBlocks } from './put-lines'

// What toolbar, menus and views do to the page. The editor has the focus afterwards.

export function execToggleMark(view: EditorView, markName: string): void {
  // A mark that the schema lacks is passed over, while typeOf throws for a missing node.
  const mark = view.state.schema.marks[markName]
  if (mark) run(view, toggleMark(mark))
}

export function execHeading(view: EditorView, level: 1 | 2 | 3): void {
  changeLines(view, (tr, range) => makeHeadings(tr, range, level))
}

/**
 * Goes past the check in changeLines, so lines in a frame are handed to makeText too.
 */
export function execParagraph(view: EditorView): void {
  wrapSelected(view, makeText)
}

export function execBlockquote(view: EditorView): void {
  changeLines(view, quoteLines)
}

export function toggleBulletList(view: EditorView): void {
  wrapInList(view, typeOf(view, 'bullet_list'))
}

export function toggleOrderedList(view: EditorView): void {
  wrapInList(view, typeOf(view, 'ordered_list'))
}

export function setBlockAlign(
  view: EditorView,
  align: 'left' | 'center' | 'right' | 'justify',
): void {
  // Left is stored as null, so a line without an alignment needs no step for it.
  const { doc, selection, tr } = forLines(view.state)
  const wanted = align === 'left' ? null : align
  for (const { $from, $to } of selection.ranges) {
    doc.nodesBetween($from.pos, $to.pos, (node, pos) => {
      const hasAlign = node.type.name === 'paragraph' || node.type.name === 'heading'
      // An attribute changes no sizes, so positions read from the old document hold for every
      // further step.
      if (hasAlign && node.attrs.align !== wanted) tr.setNodeAttribute(pos, 'align', wanted)
    })
  }
  if (tr.docChanged) view.dispatch(tr)
  goOnInText(view)
}

export function insertNodeAtSelection(view: EditorView, node: Node): void {
  // In the place of what is selected it would cost the text.
  view.dispatch(insertBlock(view.state.tr, node, forLines(view.state).selection.to))
  view.focus()
}

export function insertParagraphBreak(view: EditorView): void {
  insertNodeAtSelection(view, typeOf(view, 'horizontal_rule').create())
}

/**
 * Without a source, selected lines move into the block. With one, or where the selection holds
 * more than lines, the block comes behind the selection and nothing is replaced.
 */
export function insertCodeBlock(
  view: EditorView,
  source?: string,
  options: { language?: string; langPinned?: boolean } = {},
): void {
  const state = forLines(view.state)
  // Whatever else is selected would be lost.
  const takesLines = source === undefined && isOnlyLines(state)
  // The source gets one kind of line end: "a\r\nb\rc" becomes "a\nb\nc".
  const text = (takesLines ? selectedText(state) : (source ?? '')).replace(/\r\n?/g, '\n')
  // A language that is passed in wins over detection, and blank text isn't examined at all.
  const language =
    options.language ??
    (text.trim() === ''
      ? 'plaintext'
      : resolveNoteCodeLanguage({ source: text }, { inferStructuredOnSave: true }))
  const block = typeOf(view, 'code_block').create({
    language,
    source: text,
    langPinned: options.langPinned === true,
  })
  if (takesLines) view.dispatch(putOver(state, asPiece(block)))
  else view.dispatch(insertBlock(view.state.tr, block, state.selection.to))
  view.focus()
  // Filled blocks leave the focus on the page. An empty one hands it on to its own editor, if one
  // is found at that place.
  if (text !== '') return
  // What is typed next is for the empty block.
  const pos = positionOf(view.state.doc, block)
  if (pos !== null) codeEditorAt(view, pos)?.focus()
}

// Whether a block of another kind can stand in the place of what is selected.
function isOnlyLines({ doc, selection }: EditorState): boolean {
  // A node selection or selected cells fail here at once, whatever they hold.
  const { from, to } = selection
  let isWhole = selection instanceof TextSelection || selection instanceof AllSelection
  doc.nodesBetween(from, to, ({ type, nodeSize }, pos) => {
    // An isolating block is cut unless both ends lie inside it. One at 10 with size 8 is fine for
    // 12 to 16, but not for 12 to 30, as 18 <= 30. The walk also visits the blocks around the
    // selection, so a frame around it counts too.
    const isCut = type.spec.isolating && (from <= pos || pos + nodeSize <= to)
    isWhole &&= !isCut && !type.spec.traits?.isFrame
    return isWhole
  })
  return isWhole && holdsOnlyText(doc, from, to)
}

export function insertDiagramEmbed(view: EditorView, diagramId: string): void {
  insertNodeAtSelection(view, typeOf(view, 'diagram_embed').create({ diagramId }))
}

export function insertPageEmbed(view: EditorView, pageId: string): void {
  insertNodeAtSelection(view, typeOf(view, 'page_embed').create({ pageId }))
}

export function insertCallout(view: EditorView, kind: string): void {
  const callout = typeOf(view, 'callout')
  const { selection, schema } = view.state
  // wrapIn dispatches by itself, so the state has to be read again below. If it changes nothing,
  // an empty callout is inserted instead.
  if (selection.empty || !wrapIn(view, callout, { kind })) {
    insertAndEnter(view, callout.create({ kind }, emptyParagraph(schema)))
    return
  }
  // Whoever comments on some words writes behind them, not in their place.
  const { selection: words, tr } = forLines(view.state)
  view.dispatch(tr.setSelection(Selection.near(words.$to, -1)))
}

export function setCalloutKind(view: EditorView, pos: number, kind: string): void {
  // Does nothing if another block, or none, stands at the position by now.
  if (view.state.doc.nodeAt(pos)?.type.name !== 'callout') return
  view.dispatch(view.state.tr.setNodeAttribute(pos, 'kind', kind))
}

// Selected lines become its items, and so do the points of another list.
export function insertChecklist(view: EditorView): void {
  const [list, item] = [typeOf(view, 'checklist'), typeOf(view, 'checklist_item')]
  const { empty } = forLines(view.state).selection
  let hasPoints = false
  const turnLines: Wrap = (tr, range) => {
    const { parent, start, end, startIndex, endIndex } = range
    const lines = parent.children.slice(startIndex, endIndex)
    // Stays set for the remaining ranges: once one of them was a list, plain lines in the others
    // are left alone.
    if (changeListKind(tr, range, list)) hasPoints = true
    if (hasPoints || empty) return
    const areLines = lines.every(({ type }) => type.name === 'paragraph' || type.name === 'heading')
    if (!areLines || !parent.canReplaceWith(startIndex, endIndex, list)) return
    // An item takes over the content of its line alone, so a heading's level and a line's
    // alignment are dropped.
    const items = lines.map(line => item.create(null, line.content))
    replaceLines(tr, start, end, [list.create(null, items)])
  }
  // An empty checklist comes only if nothing was turned. hasPoints counts even where the document
  // stayed the same.
  if (!wrapSelected(view, turnLines) && !hasPoints)
    insertAndEnter(view, list.create(null, item.create()))
}

export function insertSection(view: EditorView, title = ''): void {
  const body = emptyParagraph(view.state.schema)
  insertAndEnter(view, typeOf(view, 'section').create({ title }, body))
}

export function insertLayout(view: EditorView): void {
  const column = () => typeOf(view, 'layout_column').create(null, emptyParagraph(view.state.schema))
  const row = typeOf(view, 'layout_row').create(null, [column(), column()])
  insertAndEnter(view, typeOf(view, 'layout').create(null, row))
}

export function insertTable(view: EditorView, rows = 3, cols = 3): void {
  const { table_cell, table_row, zelkora_table } = view.state.schema.nodes
  // Without one of the three types no table is made, and no error is thrown.
  if (!table_cell || !table_row || !zelkora_table) return
  const cell = () => table_cell.create(null, emptyParagraph(view.state.schema))
  const row = () => table_row.create(null, Array.from({ length: cols }, cell))
  insertAndEnter(view, zelkora_table.create(null, Array.from({ length: rows }, row)))
}

export function selectAll(view: EditorView): void {
  view.dispatch(view.state.tr.setSelection(new AllSelection(view.state.doc)))
}

// As wide as the page shows it, but not narrower than can be seen.
export function defaultInsertImageWidth(view: EditorView, width?: number | null): number {
  const container = textWidth(view.dom) || 640
  // With 700 px of room a given 900 becomes 700 and 300 stays, while no width gives 700. The least
  // of 40 holds where none is given.
  return width && width > 0 ? Math.min(width, container) : Math.max(40, container)
}

/**
 * If the selection still lies within the place, the caret follows the new block. Otherwise only
 * the place changes, and the selection is carried along.
 */
export function insertAt(view: EditorView, place: Reach, node: Node): void {
  const { state } = view
  const { from, to } = forLines(state).selection
  if (place.from <= from && to <= place.to) view.dispatch(putAt(state, place, node))
  else {
    // Whoever writes elsewhere by now stays there.
    const isOver = place.from < place.to
    const tr = isOver ? emptySelected(selecting(state, place)) : state.tr
    // Once the place is emptied, its old numbers no longer count, so the start is read from the
    // transaction.
    putBlocks(tr, isOver ? tr.selection.from : place.from, [node])
    // Mapped from the original state through all steps: if a block of size 1 is added at 10, a
    // caret at 50 goes to 51.
    view.dispatch(tr.setSelection(state.selection.map(tr.doc, tr.mapping)))
  }
  focusWhenFree(view)
}

// In place of what stands there, and with the caret behind it. Between two blocks there is no text to select.
export function putAt(state: EditorState, place: Reach, node: Node): Transaction {
  if (place.from === place.to) return insertBlock(state.tr, node, place.from)
  return putOver(selecting(state, place), asPiece(node))
}

function selecting(state: EditorState, { from, to }: Reach): EditorState {
  const { doc } = state
  const meant = forLines(state).selection
  // An unchanged place keeps the state as it is, and with it a selection that isn't plain text,
  // such as cells. TextSelection.between would turn it into one.
  if (from === meant.from && to === meant.to) return state
  return withSelection(state, TextSelection.between(doc.resolve(from), doc.resolve(to)))
}

// After something that took its time: who writes a title by now goes on writing it.
export function focusWhenFree(view: EditorView): void {
  if (isFocusLost()) view.focus()
}

// One writes on behind the block.
export function insertBlock(tr: Transaction, node: Node, pos: number): Transaction {
  return putAndGoOn(tr, pos, asPiece(node))
}

function asPiece(node: Node): Slice {
  // Open at neither side, the block goes in whole and its content doesn't merge with the text
  // around it.
  return new Slice(Fragment.from(node), 0, 0)
}

// The caret goes to the first line of the new block.
function insertAndEnter(view: EditorView, node: Node): void {
  const { tr } = view.state
  // The start comes from putBlocks, as the block need not stand exactly where it was asked for.
  const { from } = putBlocks(tr, forLines(view.state).selection.to, [node])
  // One past the start is inside the block. From there the search goes forward, in a layout down
  // to the paragraph of its first column.
  view.dispatch(tr.setSelection(TextSelection.near(tr.doc.resolve(from + 1))).scrollIntoView())
  view.focus()
}

/**
 * Compares by identity, so an equal block elsewhere isn't mistaken for this one. The node has to
 * be the very object that was inserted; null if it isn't there.
 */
export function positionOf(doc: Node, node: Node): number | null {
  let found: number | null = null
  doc.descendants((each, pos) => {
    if (each === node) found = pos
    return found === null
  })
  return found
}

function selectedText({ doc, selection }: EditorState): string {
  // Ends of blocks and leaves such as line breaks both become "\n": the paragraphs "a" and "b"
  // give "a\nb".
  return selection.empty ? '' : doc.textBetween(selection.from, selection.to, '\n', '\n')
}

function wrapIn(view: EditorView, type: NodeType, attrs?: Attrs): boolean {
  return wrapSelected(view, (tr, range) => {
    // Null where the schema allows no such wrapping; that range then stays as it is.
    const wrapping = findWrapping(range, type, attrs)
    if (wrapping) tr.wrap(range, wrapping)
  })
}

function wrapInList(view: EditorView, type: NodeType): void {
  changeLines(view, (tr, range) => {
    // Lists are changed in place first, and only what isn't handled that way is wrapped in a new
    // one.
    if (!changeListKind(tr, range, type)) wrapRangeInList(tr, range, type)
  })
}

// Callouts and sections hold nothing but text.
function changeLines(view: EditorView, change: Wrap): void {
  wrapSelected(view, (tr, range) => {
    // Asked for each range, so cells beside a refused one are still changed.
    if (!range.parent.type.spec.traits?.isFrame) change(tr, range)
    else useToastStore.getState().push(translateCached('richEditor.onlyTextHere'), 'info')
  })
}

/**
 * Adds its steps to the shared transaction. It must not change anything in front of its range,
 * because the ranges there are still to come with their old positions.
 */
type Wrap = (tr: Transaction, lines: NodeRange) => void

// Each of several selected cells gets its own block. The last comes first, so that the places of
// the others stay.
function wrapSelected(view: EditorView, wrap: Wrap): boolean {
  // With ranges at 5 and 40, 40 is wrapped first. The other way round, the two tokens of the first
  // wrapping would have moved it to 42.
  const { selection, tr } = forLines(view.state)
  for (const { $from, $to } of selection.ranges.toSorted((a, b) => b.$from.pos - a.$from.pos)) {
    // Beside a block that one writes in there is no line: all that is around it would change.
    const range = selection instanceof GapCursor ? null : $from.blockRange($to)
    if (range) wrap(tr, range)
  }
  if (tr.docChanged) view.dispatch(tr.scrollIntoView())
  goOnInText(view)
  // False tells insertCallout and insertChecklist that they have to insert a block of their own.
  return tr.docChanged
}

function run(view: EditorView, command: Command): void {
  // The command dispatches by itself. Its result isn't needed, since the caret goes back to the
  // text either way.
  command(view.state, view.dispatch, view)
  goOnInText(view)
}

function typeOf(view: EditorView, name: string) {
  const type = view.state.schema.nodes[name]
  if (!type) throw new Error(`The page's schema has no ${name}`)
  return type
}
