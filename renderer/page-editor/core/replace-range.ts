import type { Node } from 'prosemirror-model'
import type { EditorState, Transaction } from 'prosemirror-state'
import { ReplaceStep } from 'prosemirror-transform'
import { OUTSIDE_TR, SCROLL_SUPPRESS_TR } from './transaction-metas'

// The one stretch in which two versions differ. By it a caret keeps its place when the
// text around it was replaced from outside.
export interface ReplaceRange {
  start: number
  endA: number
  endB: number
}

export function docReplaceRange(a: Node, b: Node): ReplaceRange | null {
  const start = a.content.findDiffStart(b.content)
  const end = a.content.findDiffEnd(b.content)
  if (start === null || !end) return null
  // Equal letters at both ends can be counted twice.
  const overlap = Math.max(0, start - Math.min(end.a, end.b))
  return { start, endA: end.a + overlap, endB: end.b + overlap }
}

// The state with `doc` for its page, changed in that stretch alone. Null: that doesn't lead there.
export function replaceWithin(
  state: EditorState,
  doc: Node,
  { start, endA, endB }: ReplaceRange,
  // Where the caret stands then: what is drawn depends on it.
  select: (tr: Transaction) => Transaction,
): { state: EditorState; step: ReplaceStep } | null {
  const step = new ReplaceStep(start, endA, doc.slice(start, endB))
  const tr = state.tr.setMeta(SCROLL_SUPPRESS_TR, true).setMeta(OUTSIDE_TR, true)
  const next = tr.maybeStep(step).failed ? null : state.apply(select(tr))
  return next?.doc.eq(doc) ? { state: next, step } : null
}

export function textReplaceRange(a: string, b: string): ReplaceRange | null {
  if (a === b) return null
  const shorter = Math.min(a.length, b.length)
  let start = 0
  while (start < shorter && a.charCodeAt(start) === b.charCodeAt(start)) start += 1
  let tail = 0
  while (
    tail < shorter - start &&
    a.charCodeAt(a.length - 1 - tail) === b.charCodeAt(b.length - 1 - tail)
  ) {
    tail += 1
  }
  return { start, endA: a.length - tail, endB: b.length - tail }
}

export function mapPosThroughReplace(position: number, range: ReplaceRange | null): number {
  if (!range || position <= range.start) return position
  return position >= range.endA ? position + range.endB - range.endA : range.start
}
