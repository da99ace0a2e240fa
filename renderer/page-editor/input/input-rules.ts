import {
  InputRule,
  inputRules,
  textblockTypeInputRule,
  wrappingInputRule,
} from 'prosemirror-inputrules'
import { wrapRangeInList } from 'prosemirror-schema-list'
import { type Plugin, TextSelection } from 'prosemirror-state'
import { zelkoraSchema } from '../../../shared/editor/schema/schema'
import { isWebHref } from '../../../shared/pages/web-links'
import { changeListKind } from '../list-kinds'
import { isInTableContext } from './list-commands'
import { autoPairRules, type IsTypographyOn, typographyRules } from './typography'

// What typed signs turn into. Only what is typed: pasted text stays as it is.
export function buildInputRules(isTypographyOn: IsTypographyOn): Plugin {
  const { nodes } = zelkoraSchema
  return inputRules({
    rules: [
      ...cellSignRules(),
      ...autoPairRules(isTypographyOn),
      wrappingInputRule(/^\s*>\s$/, nodes.blockquote),
      wrappingInputRule(/^\s*([-+*])\s$/, nodes.bullet_list),
      loneNumberRule(),
      wrappingInputRule(
        /^(\d{1,9})\.\s$/,
        nodes.ordered_list,
        match => ({ order: Number(match[1]) }),
        (match, before) => before.childCount + before.attrs.order === Number(match[1]),
      ),
      checklistInputRule(),
      textblockTypeInputRule(/^(#{1,3})\s$/, nodes.heading, match => ({
        level: match[1]?.length,
      })),
      webLinkInputRule(),
      ...typographyRules(isTypographyOn),
    ],
  })
}

// In a cell "- 5", "> 100", "1. May" and "# 12" are values: only the letter or box behind a dash tells that a
// list begins.
function cellSignRules(): InputRule[] {
  const sign = new InputRule(
    /^\s*(?:[-+*>]|#{1,3}|\d{1,9}\.)\s$/,
    (state, _match, start, end, text) =>
      isInTableContext(state.doc.resolve(start))
        ? state.tr.insertText(text, state.selection.from, end)
        : null,
    { undoable: false },
  )
  const list = new InputRule(LIST_IN_CELL, (state, [, words = ''], start, end) => {
    if (!isInTableContext(state.doc.resolve(start))) return null
    const tr = state.tr.insertText(words, start, end)
    const range = tr.doc.resolve(start).blockRange()
    return range && wrapRangeInList(tr, range, zelkoraSchema.nodes.bullet_list) ? tr : null
  })
  return [sign, list]
}

// What can become "CHF 1500" or "руб. 5" waits for the sign behind it.
const UNIT = '(?:[A-Z]{1,3}|[Рр](?:уб?)?)\\.?\\s?'
const LIST_IN_CELL = new RegExp(
  `^\\s*[-+*]\\s(?!${UNIT}$)([\\p{L}[]|${UNIT}[^\\d\\s.\\p{Sc}])$`,
  'u',
)

// Also in a list, as "- [ ] " is typed.
function checklistInputRule(): InputRule {
  const { checklist, checklist_item: item } = zelkoraSchema.nodes
  return new InputRule(/^\[([ xX]?)\]\s$/, (state, match, start, end) => {
    const $start = state.doc.resolve(start)
    if ($start.parent.type.name !== 'paragraph' || $start.parentOffset !== 0) return null
    const $end = state.doc.resolve(end)
    const text = $start.parent.content.cut($end.parentOffset)
    const isDone = match[1]?.toLowerCase() === 'x'
    const range = $start.node(-1).type.name === 'list_item' && $start.blockRange()
    if (range) {
      const tr = state.tr.delete(start, end)
      const $text = tr.doc.resolve(start)
      if (!changeListKind(tr, $text.blockRange() ?? range, checklist)) return null
      const { $from } = tr.selection
      return isDone ? tr.setNodeAttribute($from.before(), 'done', true) : tr
    }
    const list = checklist.create(null, item.create({ done: isDone }, text))
    const from = $start.before()
    if (!$start.node(-1).canReplaceWith($start.index(-1), $start.indexAfter(-1), checklist)) {
      return null
    }
    const tr = state.tr.replaceWith(from, $start.after(), list)
    return tr.setSelection(TextSelection.create(tr.doc, from + 2))
  })
}

// A list begins with a one, right below another list, or where that goes on. Elsewhere a number can be a
// day or a year: in a list no search would find it, and it would change with the lines above.
function loneNumberRule(): InputRule {
  return new InputRule(
    /^(\d{1,9})\.\s$/,
    (state, [, number = ''], start, end, text) => {
      const $line = state.doc.resolve(start)
      const above = $line.node(-1).children.slice(0, $line.index(-1))
      const list = above.findLast(({ type }) => type.name === 'ordered_list')
      const goesOn = list && number === String(list.attrs.order + list.childCount)
      const beginsList = /^[01]$/.test(number) || goesOn || (list && list === above.at(-1))
      return beginsList ? null : state.tr.insertText(text, state.selection.from, end)
    },
    { undoable: false },
  )
}

function webLinkInputRule(): InputRule {
  const { link, code } = zelkoraSchema.marks
  return new InputRule(/(https?:\/\/[^\s<>"')\]]+)(\s)$/i, (state, match, start, end) => {
    const address = (match[1] ?? '').replace(/[.,;:!?)»“]+$/, '')
    const to = start + address.length
    const isLinked =
      state.doc.rangeHasMark(start, to, link) || state.doc.rangeHasMark(start, to, code)
    if (!isWebHref(address) || isLinked) return null
    const tr = state.tr.insertText(' ', state.selection.from, end)
    return tr.addMark(start, to, link.create({ href: address })).removeStoredMark(link)
  })
}
