/*
 * Pairs brackets and quotes as they are typed and, while the passed switch is on, turns double
 * quotes, double hyphens and three dots into printed signs. A pairing rule marks its transaction
 * with the plugin's key; the plugin's state reads that mark and follows the end of the added
 * closers from one transaction to the next, so that Enter and Backspace can take them away. Plugin
 * and rules ask the same function who owns a double quote, so it is not both paired and replaced.
 */
import { InputRule } from 'prosemirror-inputrules'
import type { ResolvedPos } from 'prosemirror-model'
import { type EditorState, Plugin, PluginKey, TextSelection } from 'prosemirror-state'
import { ADDED_SIGNS_TR } from '../core/transaction-metas'
import { firstLetter, lastLetter } from './letters'

// Brackets and quotes come in pairs, and on wish quotes, dashes and dots in the form that
// a printed page has.

export type IsTypographyOn = () => boolean

const PAIRS: ReadonlyMap<string, string> = new Map([
  ['"', '"'],
  ["'", "'"],
  ['`', '`'],
  ['(', ')'],
  ['[', ']'],
  ['{', '}'],
])
const CLOSERS: ReadonlySet<string> = new Set(PAIRS.values())
const WORD_BEFORE_RE = /[\p{L}\p{N}]/u
const DASH_BEFORE_RE = /[\p{L}\p{N}\s]/u
const QUOTE_OPENERS_BEFORE = '([{«„—–'

// The closers right behind the caret that nobody has typed: from the caret to this place.
const addedClosersKey = new PluginKey<number | null>('added-closers')

// Types over a closer that stands there already. Must come before the rules: they would
// make a second pair of a quote.
export function autoPairSkipPlugin(isOn: IsTypographyOn): Plugin {
  return new Plugin<number | null>({
    key: addedClosersKey,
    state: {
      init: () => null,
      apply(tr, end, { selection: before }) {
        const { from: caret, empty } = tr.selection
        const isPair = tr.getMeta(addedClosersKey) === true
        if (end === null) return isPair ? caret + 1 : null
        // Going back before the old place ends the stretch; typing does not, as the old place is
        // mapped along. A new pair within a pair is exempt: its two signs push the old place
        // behind its closer, while the caret stands before it.
        const isThere = empty && (isPair || caret >= tr.mapping.map(before.from))
        // Mapped to the left, so that text put in right behind the last closer stays out. With
        // "()" from 1 to 3, a "[" typed at 2 adds two signs, and the end goes from 3 to 5, over
        // "])".
        const to = tr.mapping.map(end, -1)
        return isThere && caret < to ? to : null
      },
    },
    props: {
      // Enter would take them along into the next line, and Backspace leave one without its opener.
      handleKeyDown(view, { key }) {
        const { state } = view
        const { $from } = state.selection
        const end = addedClosersKey.getState(state)
        const isPairTaken = key === 'Backspace' && PAIRS.get(charBefore($from)) === charAfter($from)
        // Takes away closers only. The key is not claimed, so its usual work follows on the
        // changed page: a new line, or the opener deleted. Without a known stretch both signs of a
        // pair are left to that usual work.
        if (end && (key === 'Enter' || isPairTaken)) {
          const tr = state.tr.delete($from.pos, isPairTaken ? $from.pos + 1 : end)
          view.dispatch(tr.setMeta(ADDED_SIGNS_TR, true))
        }
        return false
      },
      handleTextInput(view, from, to, text) {
        const { state } = view
        const isSkipped =
          !view.composing &&
          from === to &&
          CLOSERS.has(text) &&
          !(text === '"' && typographyOwnsQuote(state, from, to, isOn)) &&
          charAfter(state.doc.resolve(from)) === text
        if (isSkipped) {
          view.dispatch(state.tr.setSelection(TextSelection.create(state.doc, from + 1)))
        }
        return isSkipped
      },
    },
  })
}

export function autoPairRules(isOn: IsTypographyOn): InputRule[] {
  return [...PAIRS].map(([open, close]) => {
    const opener = new RegExp(`\\${open}$`)
    return new InputRule(
      opener,
      (state, _match, start, end) => {
        const $start = state.doc.resolve(start)
        const before = charBefore($start)
        // Null lets the sign come as typed. A quote behind a letter or digit stays single, as in
        // "don't", while a bracket there still gets its closer: "f(" becomes "f()".
        const isKept =
          start !== end ||
          !state.selection.empty ||
          (open === '"' && typographyOwnsQuote(state, start, end, isOn)) ||
          // There a tick box may begin.
          (open === '[' && $start.parent.content.size === 0) ||
          // The third of "```" begins nothing either.
          (open === close && (WORD_BEFORE_RE.test(before) || before === open))
        if (isKept) return null
        const tr = state.tr.insertText(open + close, start)
        tr.setMeta(addedClosersKey, true)
        return tr.setSelection(TextSelection.create(tr.doc, start + 1))
      },
      { undoable: false },
    )
  })
}

export function typographyRules(isOn: IsTypographyOn): InputRule[] {
  return [
    new InputRule(/"$/, (state, match, start, end) => {
      const isOurs =
        typographyOwnsQuote(state, start, end, isOn) && isLiveInput(state, match, start, end)
      return isOurs ? state.tr.insertText(quoteFor(state.doc.resolve(start)), start, end) : null
    }),
    new InputRule(/--$/, (state, match, start, end) => {
      // Needs a letter, digit or space before it: "a--" becomes "a—", but two hyphens at the start
      // of a line stay.
      const isDash =
        isOn() &&
        isLiveInput(state, match, start, end) &&
        !inInlineCode(state, start, end) &&
        DASH_BEFORE_RE.test(charBefore(state.doc.resolve(start)))
      return isDash ? state.tr.insertText('—', start, end) : null
    }),
    new InputRule(/\.\.\.$/, (state, match, start, end) => {
      const isEllipsis =
        isOn() && isLiveInput(state, match, start, end) && !inInlineCode(state, start, end)
      return isEllipsis ? state.tr.insertText('…', start, end) : null
    }),
  ]
}

// The rules run once more over what an input method composed; nothing is typed then.
function isLiveInput(state: EditorState, match: RegExpMatchArray, start: number, end: number) {
  // A typed sign is not yet in the page: for "--" the range holds one hyphen, and 1 < 2. Composed
  // text is there in full, 2 against 2. Over a selection the range counts the selected text as
  // well, so its length tells nothing.
  return !state.selection.empty || end - start < match[0].length
}

function inInlineCode(state: EditorState, from: number, to = from): boolean {
  const { code } = state.schema.marks
  if (!code) return false
  const end = Math.min(to, state.selection.from)
  if (end > from && state.doc.rangeHasMark(from, end, code)) return true
  const $from = state.doc.resolve(from)
  // Stored marks go first, as the next letter will wear them. Even an empty list counts: code just
  // switched off is no longer code, whatever stands before the caret.
  const marks = state.storedMarks ?? (to > from && $from.marksAcross(state.doc.resolve(to)))
  return code.isInSet(marks || $from.marks()) !== undefined
}

function typographyOwnsQuote(
  state: EditorState,
  from: number,
  to: number,
  isOn: IsTypographyOn,
): boolean {
  return isOn() && !inInlineCode(state, from, to)
}

function quoteFor($pos: ResolvedPos): string {
  const before = charBefore($pos)
  const open = openQuotesBefore($pos)
  // Typed as "a "b" c", the quotes become «a „b“ c»: the second finds « open and a space before
  // it, the third closes „, and the last finds only « left. With nothing open, a closing quote is
  // ».
  const isOpening = before === '' || /\s/.test(before) || QUOTE_OPENERS_BEFORE.includes(before)
  if (isOpening) return open.length === 0 ? '«' : '„'
  return open.at(-1) === '„' ? '“' : '»'
}

function openQuotesBefore($pos: ResolvedPos): string[] {
  const open: string[] = []
  // Counts in its own text block alone, so a quote left open in one paragraph does not change the
  // next. The last text node comes whole and is cut at the caret.
  $pos.parent.nodesBetween(0, $pos.parentOffset, (node, start) => {
    if (!node.isText || node.marks.some(({ type }) => type.name === 'code')) return
    for (const sign of (node.text ?? '').slice(0, $pos.parentOffset - start)) {
      if (sign === '«' || sign === '„') open.push(sign)
      else if (sign === '»' || sign === '“') open.pop()
    }
  })
  return open
}

// Empty at the edge of a line and beside what is no text.
function charBefore({ nodeBefore }: ResolvedPos): string {
  return lastLetter(nodeBefore?.text ?? '')
}

function charAfter({ nodeAfter }: ResolvedPos): string {
  return firstLetter(nodeAfter?.text ?? '')
}
