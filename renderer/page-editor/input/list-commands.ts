/*
 * Editor commands for lists and checklists, together with two tests that tell whether a position
 * lies in a list or a table. The commands return false where they don't apply, before anything is
 * dispatched, so that a key can fall through to the next one. Checklists have commands of their
 * own, which first ask for the item and list around the selection; an empty item leads two of them
 * to one shared way out. Two commands for selected list items build on each other in the same
 * manner.
 */
import type { ResolvedPos } from 'prosemirror-model'
import { type Command, Selection, TextSelection, type Transaction } from 'prosemirror-state'
import { canJoin, canSplit, findWrapping } from 'prosemirror-transform'
import { endOfLines, endsAtNextLine } from '../core/whole-lines'

export function isInListContext($pos: ResolvedPos): boolean {
  return hasAncestor($pos, ['list_item', 'checklist', 'checklist_item'])
}

export function isInTableContext($pos: ResolvedPos): boolean {
  return hasAncestor($pos, ['zelkora_table'])
}

/**
 * The node that holds the position counts too; the page itself, at depth 0, is not asked.
 */
function hasAncestor($pos: ResolvedPos, names: readonly string[]): boolean {
  for (let depth = $pos.depth; depth > 0; depth--) {
    if (names.includes($pos.node(depth).type.name)) return true
  }
  return false
}

const TAB_MARKER_RE = /^(?:\d{1,2}[.)]|[-*+])$/

// "1." and Tab: a list. Any other number stays what it is.
export const markerTabToList: Command = (state, dispatch) => {
  const { $from, empty } = state.selection
  const isPlainParagraph =
    empty &&
    $from.parent.type.name === 'paragraph' &&
    !isInTableContext($from) &&
    !isInListContext($from)
  if (!isPlainParagraph) return false
  // An object before the caret becomes a sign that the pattern refuses, so it can't be deleted
  // along with the marker. Text behind the caret is not looked at and goes into the new item.
  const marker = $from.parent.textBetween(0, $from.parentOffset, undefined, '\ufffc')
  if (!TAB_MARKER_RE.test(marker)) return false
  const listType = state.schema.nodes[/^\d/.test(marker) ? 'ordered_list' : 'bullet_list']
  const tr = state.tr.delete($from.start(), $from.pos)
  const range = tr.doc.resolve($from.start()).blockRange()
  const order = /^\d/.test(marker) ? Number.parseInt(marker, 10) : 1
  const wrapping = listType && range && findWrapping(range, listType, { order })
  if (!wrapping) return false
  tr.wrap(range, wrapping)
  const before = tr.doc.resolve(range.start).nodeBefore
  // A list that begins at 3 and has 2 items is continued by "5."; "1." and dashes join whatever
  // list of their type stands right above. Without a node above the sum is NaN and equals nothing.
  const goesOn = order === 1 || before?.attrs.order + before?.childCount === order
  if (before?.type === listType && goesOn && canJoin(tr.doc, range.start)) tr.join(range.start)
  dispatch?.(tr.scrollIntoView())
  return true
}

// The library begins both parts of a list that it divides with the same number.
export function countingOn(divide: Command): Command {
  return (state, dispatch, view) => {
    // Stands in for dispatch, so the number is set in the same transaction that divides the list
    // and one undo takes back both.
    const goOn = (tr: Transaction) => {
      const { selection } = tr
      const range = selection.$from.blockRange(endOfLines(selection))
      const above = range?.parent.maybeChild(range.startIndex - 1)
      const below = range?.parent.maybeChild(range.endIndex)
      const isDivided =
        above?.type.name === 'ordered_list' && below?.hasMarkup(above.type, above.attrs)
      // Lifting the third of five items leaves 1 and 2 above: the part below gets 1 + 2 = 3. Equal
      // attributes above and below are the sign of a division.
      if (isDivided) tr.setNodeAttribute(range!.end, 'order', above.attrs.order + above.childCount)
      dispatch?.(tr)
    }
    return divide(state, dispatch && goOn, view)
  }
}

/**
 * Null also when the selection reaches from one item into another.
 */
function checklistContext({ $from, $to }: Selection) {
  const isInItem =
    $from.parent.type.name === 'checklist_item' &&
    $from.sameParent($to) &&
    $from.node(-1).type.name === 'checklist'
  return isInItem ? { $from, item: $from.parent, list: $from.node(-1) } : null
}

export const splitChecklistItem: Command = (state, dispatch) => {
  const context = checklistContext(state.selection)
  if (!context) return false
  const { $from, item, list } = context
  const isLast = $from.index(-1) === list.childCount - 1
  if (item.childCount === 0 && isLast) return exitChecklist(state, dispatch)
  if (state.selection.empty && item.childCount > 0 && $from.parentOffset === 0) {
    // A line above it: the tick stays with its text.
    dispatch?.(state.tr.insert($from.before(), item.type.create()).scrollIntoView())
    return true
  }
  if (dispatch) {
    const tr = state.tr.deleteSelection()
    // The new half is always open: splitting a ticked item leaves the tick on the first half.
    tr.split(tr.selection.from, 1, [{ type: item.type, attrs: { done: false } }])
    dispatch(tr.scrollIntoView())
  }
  return true
}

/**
 * Both callers come with an empty item. It is dropped whole, so any text in it would be lost.
 */
const exitChecklist: Command = (state, dispatch) => {
  const context = checklistContext(state.selection)
  const paragraph = state.schema.nodes.paragraph?.create()
  if (!context || !paragraph) return false
  const { $from, list } = context
  if (dispatch) {
    const { tr } = state
    const start = $from.before(-1)
    if (list.childCount === 1) {
      tr.replaceWith(start, $from.after(-1), paragraph)
      tr.setSelection(TextSelection.create(tr.doc, start + 1))
    } else {
      tr.delete($from.before(), $from.after())
      // The end of the list has moved by the deleted item: 20 becomes 18 for an empty one.
      const after = tr.mapping.map($from.after(-1))
      tr.insert(after, paragraph)
      tr.setSelection(TextSelection.create(tr.doc, after + 1))
    }
    dispatch(tr.scrollIntoView())
  }
  return true
}

// Backspace in an empty item takes the item away.
export const checklistBackspaceExit: Command = (state, dispatch) => {
  const context = checklistContext(state.selection)
  if (!context || !state.selection.empty || context.item.childCount > 0) return false
  const { $from, list } = context
  if (list.childCount === 1) return exitChecklist(state, dispatch)
  if (dispatch) {
    const isFirst = $from.index(-1) === 0
    // Either before the list or at the end of the item above. Both lie ahead of the deleted range,
    // so they need no mapping.
    const place = isFirst ? $from.before(-1) : $from.before() - 1
    const tr = state.tr.delete($from.before(), $from.after())
    dispatch(tr.setSelection(Selection.near(tr.doc.resolve(place), -1)).scrollIntoView())
  }
  return true
}

// Backspace before the text of the first item makes a line of it, as in other lists. The
// library would select the block before the list, and the next key would delete that.
export const liftFirstChecklistItem: Command = (state, dispatch) => {
  const context = checklistContext(state.selection)
  if (!context || !state.selection.empty) return false
  const { $from, item, list } = context
  const line = state.schema.nodes.paragraph?.create(null, item.content)
  const isAtStart = $from.parentOffset === 0 && $from.index(-1) === 0
  if (!isAtStart || !line) return false
  const start = $from.before(-1)
  // Empty when the list had one item; then the line alone replaces it.
  const rest = list.content.cut(item.nodeSize)
  const tr = state.tr.replaceWith(
    start,
    $from.after(-1),
    rest.childCount > 0 ? [line, list.copy(rest)] : line,
  )
  dispatch?.(tr.setSelection(TextSelection.create(tr.doc, start + 1)).scrollIntoView())
  return true
}

// Of selected items one stays, empty. The library would take the whole list away and leave
// the caret in the text behind it. Up to the next line it does well.
export const deleteSelectedItems: Command = (state, dispatch) => {
  const { $from, $to, empty } = state.selection
  // The deepest node around both ends is the list itself only when they lie in different items.
  const list = $from.node($from.sharedDepth($to.pos)).type.name
  if (empty || !['bullet_list', 'ordered_list'].includes(list)) return false
  if (endsAtNextLine(state.selection)) return false
  dispatch?.(state.tr.delete($from.pos, $to.pos).scrollIntoView())
  return true
}

// What followed the selected items goes on in an item of its own.
export const splitSelectedItems: Command = (state, dispatch) => {
  let canDo = false
  // The callback catches the transaction instead of dispatching it, so the split is tested on the
  // text after the deletion, even when the command is only asked whether it can run. Depth 2
  // divides the line and the item around it.
  deleteSelectedItems(state, tr => {
    const { from } = tr.selection
    canDo = canSplit(tr.doc, from, 2)
    if (canDo) dispatch?.(tr.split(from, 2).scrollIntoView())
  })
  return canDo
}
