import {
  codeFolding,
  foldEffect,
  foldedRanges,
  foldNodeProp,
  foldService,
  matchBrackets,
  syntaxTree,
  unfoldEffect,
} from '@codemirror/language'
import { EditorState, type Extension, type StateEffect } from '@codemirror/state'
import { type Command, EditorView } from '@codemirror/view'
import { DEFAULT_LOCALE } from '../../../shared/settings/record'
import { countNoun } from '../../../shared/translate'
import { readCachedLocale, setDomTip, translateCached } from '../../ui'

// Folded ranges are stored as `[{"from":10,"to":42}]`, in letters from the start of the text;
// "" when nothing is folded.

export function serializeCodeFolds(state: EditorState): string {
  const folds: { from: number; to: number }[] = []
  foldedRanges(state).between(0, state.doc.length, (from, to) => {
    folds.push({ from, to })
  })
  return folds.length > 0 ? JSON.stringify(folds) : ''
}

// The new list when edits have moved or removed folded text. It is to be stored together with the
// text, or other lines would be hidden when the block is opened again.
export function movedFolds(before: EditorState, after: EditorState): string | undefined {
  const folds = serializeCodeFolds(after)
  return folds === serializeCodeFolds(before) ? undefined : folds
}

function foldEffectsFromSerialized(
  docLength: number,
  raw: string | null | undefined,
): StateEffect<{ from: number; to: number }>[] {
  if (!raw?.trim()) return []
  const folds = parseJson(raw)
  // One that isn't a range at all: somebody else wrote the list.
  if (!Array.isArray(folds) || folds.some(fold => Object(fold) !== fold)) return []
  return folds.flatMap(({ from, to }) => {
    const isInText =
      typeof from === 'number' &&
      typeof to === 'number' &&
      from >= 0 &&
      from < to &&
      to <= docLength
    return isInText ? foldEffect.of({ from, to }) : []
  })
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

export function applyStoredFolds(view: EditorView, raw: string | null | undefined): void {
  const effects = foldEffectsFromSerialized(view.state.doc.length, raw)
  if (effects.length > 0) view.dispatch({ effects })
}

// Tells the new list after each folding and unfolding, restored folds included.
export function noteCodeFoldListener(onFoldsChange?: (folds: string) => void): Extension {
  if (!onFoldsChange) return []
  return EditorView.updateListener.of(({ transactions, state }) => {
    const hasFolded = transactions.some(({ effects }) =>
      effects.some(effect => effect.is(foldEffect) || effect.is(unfoldEffect)),
    )
    if (hasFolded) onFoldsChange(serializeCodeFolds(state))
  })
}

// Lines that end with "{" fold in languages whose grammar knows no folds.
export const braceFoldService = foldService.of((state, lineStart, lineEnd) => {
  const text = state.sliceDoc(lineStart, lineEnd).trimEnd()
  if (!text.endsWith('{') || grammarFoldsLine(state, lineStart, lineEnd)) return null
  const brace = lineStart + text.length - 1
  if (inStringOrComment(state, brace)) return null
  const match = matchBrackets(state, brace, 1, { brackets: '{}', maxScanDistance: 50_000 })
  if (!match?.matched || !match.end || match.end.from <= lineEnd) return null
  return { from: brace + 1, to: match.end.from }
})

function grammarFoldsLine(state: EditorState, lineStart: number, lineEnd: number): boolean {
  let isFolded = false
  syntaxTree(state).iterate({
    from: lineStart,
    to: lineEnd,
    enter: visited => {
      if (isFolded) return false
      // Making a node of what is only visited costs more than all the rest.
      const range = visited.type.prop(foldNodeProp)?.(visited.node, state)
      isFolded = !!range && range.from >= lineStart && range.from <= lineEnd && range.to > lineEnd
    },
  })
  return isFolded
}

function inStringOrComment(state: EditorState, pos: number): boolean {
  let node = syntaxTree(state).resolveInner(pos, 1)
  while (!/comment|string|template|interpolation/i.test(node.name)) {
    if (!node.parent) return false
    node = node.parent
  }
  return true
}

const PREVIEW_MAX_CHARS = 80

// In hidden lines the browser has no place for the caret: what is typed next would come elsewhere.
const caretLeavesFold = EditorState.transactionFilter.of(transaction => {
  const folds = transaction.effects.flatMap(effect => (effect.is(foldEffect) ? effect.value : []))
  if (folds.length === 0) return transaction
  const { main } = transaction.newSelection
  const seen = (pos: number) => Math.min(pos, ...folds.flatMap(isAround(pos)))
  const [anchor, head] = [seen(main.anchor), seen(main.head)]
  if (anchor === main.anchor && head === main.head) return transaction
  return [transaction, { selection: { anchor, head }, sequential: true }]
})

const isAround = (pos: number) => (fold: { from: number; to: number }) =>
  fold.from < pos && pos < fold.to ? fold.from : []

export const codeFoldingWithPlaceholder: Extension = [
  caretLeavesFold,
  codeFolding({
    preparePlaceholder({ doc }, { from, to }) {
      const start = doc.lineAt(from).number
      const end = doc.lineAt(to).number
      const firstHidden = doc.line(Math.min(start + 1, end)).text
      return { lines: end - start, preview: firstHidden.trim().slice(0, PREVIEW_MAX_CHARS) }
    },
    placeholderDOM(_view, onClick, { lines, preview }: { lines: number; preview: string }) {
      const placeholder = document.createElement('span')
      placeholder.className = 'cm-foldPlaceholder'
      placeholder.textContent = lines > 0 ? `⋯ ${countLines(lines)}` : '⋯'
      placeholder.ariaLabel = translateCached('codePhrases.unfoldCode')
      const unfold = translateCached('codePhrases.unfoldLine')
      setDomTip(placeholder, preview ? `${unfold} · ${preview}` : unfold)
      placeholder.onclick = onClick
      return placeholder
    },
  }),
]

function countLines(count: number): string {
  const forms = translateCached('noteCode.collapsedLineForms')
  return countNoun(readCachedLocale() ?? DEFAULT_LOCALE, count, forms)
}

// What is folded moves with the line that shows it, and past others as a whole: a heading would sink
// into its own hidden text. Where nothing is folded, and for several carets, the editor's own do.
export const moveFoldedUp: Command = view => moveFolded(view, false)
export const moveFoldedDown: Command = view => moveFolded(view, true)

function moveFolded(view: EditorView, isDown: boolean): boolean {
  const { state } = view
  const { doc, lineBreak, selection } = state
  const { anchor, head, empty, from: start, to: end } = selection.main
  if (state.readOnly || selection.ranges.length > 1 || foldedRanges(state).size === 0) return false
  const { from } = view.lineBlockAt(start)
  // A line of which only the start is reached isn't selected.
  const { to } = view.lineBlockAt(!empty && doc.lineAt(end).from === end ? end - 1 : end)
  if (isDown ? to === doc.length : from === 0) return true
  const passed = view.lineBlockAt(isDown ? to + 1 : from - 1)
  const text = state.sliceDoc(passed.from, passed.to)
  const shift = (passed.to - passed.from + 1) * (isDown ? 1 : -1)
  const back = (to - from + 1) * (isDown ? -1 : 1)
  const effects: StateEffect<unknown>[] = []
  foldedRanges(state).between(passed.from, passed.to, (from, to) => {
    effects.push(foldEffect.of({ from: from + back, to: to + back }))
  })
  view.dispatch({
    changes: isDown
      ? [
          { from, insert: text + lineBreak },
          { from: to, to: passed.to },
        ]
      : [
          { from: passed.from, to: from },
          { from: to, insert: lineBreak + text },
        ],
    selection: {
      anchor: Math.min(anchor + shift, doc.length),
      head: Math.min(head + shift, doc.length),
    },
    scrollIntoView: true,
    userEvent: 'move.line',
  })
  // A page stores the text of its block first.
  if (effects.length > 0) view.dispatch({ effects })
  return true
}
