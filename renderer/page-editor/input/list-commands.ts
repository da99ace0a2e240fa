import type { ResolvedPos } from 'prosemirror-model'
import { type Command, Selection, TextSelection } from 'prosemirror-state'
import { canJoin, findWrapping } from 'prosemirror-transform'

export function isInListContext($pos: ResolvedPos): boolean {
  return hasAncestor($pos, ['list_item', 'checklist', 'checklist_item'])
}

export function isInTableContext($pos: ResolvedPos): boolean {
  return hasAncestor($pos, ['zelkora_table'])
}

function hasAncestor($pos: ResolvedPos, names: readonly string[]): boolean {
  for (let depth = $pos.depth; depth > 0; depth--) {
    if (names.includes($pos.node(depth).type.name)) return true
  }
  return false
}

const TAB_MARKER_RE = /^(?:\d{1,2}[.)]|[-*+])$/

// "1." and Tab: a list.
export const markerTabToList: Command = (state, dispatch) => {
  const { $from, empty } = state.selection
  const isPlainParagraph =
    empty &&
    $from.parent.type.name === 'paragraph' &&
    !isInTableContext($from) &&
    !isInListContext($from)
  if (!isPlainParagraph) return false
  const marker = $from.parent.textBetween(0, $from.parentOffset, undefined, '\ufffc')
  if (!TAB_MARKER_RE.test(marker)) return false
  const listType = state.schema.nodes[/^\d/.test(marker) ? 'ordered_list' : 'bullet_list']
  const tr = state.tr.delete($from.start(), $from.pos)
  const range = tr.doc.resolve($from.start()).blockRange()
  const wrapping = listType && range && findWrapping(range, listType)
  if (!wrapping) return false
  tr.wrap(range, wrapping)
  const before = tr.doc.resolve(range.start).nodeBefore
  if (before?.type === listType && canJoin(tr.doc, range.start)) tr.join(range.start)
  dispatch?.(tr.scrollIntoView())
  return true
}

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
  if (dispatch) {
    const tr = state.tr.deleteSelection()
    tr.split(tr.selection.from, 1, [{ type: item.type, attrs: { done: false } }])
    dispatch(tr.scrollIntoView())
  }
  return true
}

export const exitChecklist: Command = (state, dispatch) => {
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
    const place = isFirst ? $from.before(-1) : $from.before() - 1
    const tr = state.tr.delete($from.before(), $from.after())
    dispatch(tr.setSelection(Selection.near(tr.doc.resolve(place), -1)).scrollIntoView())
  }
  return true
}
