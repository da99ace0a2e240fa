import {
  type ChangeSet,
  type Compartment,
  EditorState,
  type Extension,
  type Text,
} from '@codemirror/state'
import { EditorView } from '@codemirror/view'
import { WRAP_MAX_LINE_CHARS } from '../../../shared/limits'

// The browser needs seconds to break a line of a million letters. A text with such a line is
// not wrapped, and an edit that makes one ends the wrapping.

export function wrapAllowed(doc: string | Text): boolean {
  if (doc.length <= WRAP_MAX_LINE_CHARS) return true
  if (typeof doc === 'string') return !hasLineLongerThan(doc, WRAP_MAX_LINE_CHARS)
  return !hasLongLine(doc, 1, doc.lines, WRAP_MAX_LINE_CHARS)
}

// What the caller's wrap compartment is to hold. `applied` tells whether lines wrap now.
export function buildWrapCompartment(
  doc: string | Text,
  compartment: Compartment,
  intended = true,
): { applied: boolean; extension: Extension } {
  if (!intended || !wrapAllowed(doc)) return { applied: false, extension: [] }
  return { applied: true, extension: [EditorView.lineWrapping, wrapRejudge(compartment)] }
}

function wrapRejudge(compartment: Compartment): Extension {
  return EditorState.transactionExtender.of(({ docChanged, changes, newDoc }) =>
    docChanged && docChangeCrossesWrapLimit(changes, newDoc)
      ? { effects: compartment.reconfigure([]) }
      : null,
  )
}

function docChangeCrossesWrapLimit(
  changes: ChangeSet,
  newDoc: Text,
  limit = WRAP_MAX_LINE_CHARS,
): boolean {
  if (newDoc.length <= limit) return false
  let isCrossed = false
  changes.iterChangedRanges((_fromA, _toA, from, to) => {
    if (isCrossed) return
    const first = newDoc.lineAt(from)
    const last = to <= first.to ? first : newDoc.lineAt(to)
    if (last.to - first.from > limit) {
      isCrossed = hasLongLine(newDoc, first.number, last.number, limit)
    }
  })
  return isCrossed
}

function hasLineLongerThan(text: string, max: number): boolean {
  let start = 0
  for (let end = text.indexOf('\n'); end >= 0; end = text.indexOf('\n', start)) {
    if (end - start > max) return true
    start = end + 1
  }
  return text.length - start > max
}

function hasLongLine(doc: Text, first: number, last: number, max: number): boolean {
  for (const line of doc.iterLines(first, last + 1)) if (line.length > max) return true
  return false
}
