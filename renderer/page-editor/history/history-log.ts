import type { Node } from 'prosemirror-model'
import type { Step } from 'prosemirror-transform'
import type { NoteHistoryEntry } from '../../workspace'
import { normalizeDocumentInvariants } from '../core/document-rules'

// The undo history of a page: how it was in the beginning, and the steps of every change since
// (`groups`). So many of them as `position` says are done, the others were undone. Of an earlier run
// there are texts before them and behind them, which become steps when one goes there.

export type HistorySelection = {
  anchor: number
  head: number
}

export interface NoteStepGroup {
  // None: others have changed the same place since, and it can't be undone or done again.
  steps: readonly Step[]
  // For each step its inverse, in the same order.
  inverted: readonly Step[]
  selectionBefore: HistorySelection | null
  selectionAfter: HistorySelection | null
  // Later changes with the same key join the group.
  key: string | null
}

export interface NoteHistoryLog {
  older: readonly NoteHistoryEntry[]
  baselineDoc: Node
  baselineSelection: HistorySelection | null
  groups: readonly NoteStepGroup[]
  newer: readonly NoteHistoryEntry[]
  position: number
}

// The page that is shown. Null where the steps don't lead there.
export function currentDoc({ baselineDoc, groups, position }: NoteHistoryLog): Node | null {
  try {
    return groups.slice(0, position).reduce(applyGroup, withInvariants(baselineDoc))
  } catch {
    return null
  }
}

function applyStepsToDoc(doc: Node, steps: readonly Step[]): Node {
  return steps.reduce((current, step) => {
    const { doc: next, failed } = step.apply(current)
    if (!next) throw new Error(failed ?? 'шаг истории не применился')
    return next
  }, doc)
}

export function withInvariants(doc: Node): Node {
  return normalizeDocumentInvariants(doc, doc.type.schema) ?? doc
}

export function applyGroup(doc: Node, { steps }: Pick<NoteStepGroup, 'steps'>): Node {
  return withInvariants(applyStepsToDoc(withInvariants(doc), steps))
}

export function opposite({ steps, inverted, selectionBefore, selectionAfter }: NoteStepGroup) {
  return {
    steps: inverted.toReversed(),
    inverted: steps.toReversed(),
    selectionBefore: selectionAfter,
    selectionAfter: selectionBefore,
    key: null,
  }
}

export interface Change {
  doc: Node
  steps: readonly Step[]
  inverted: readonly Step[]
}

// Null: a place isn't there any more.
export function applied(before: Node, steps: readonly Step[]): Change | null {
  try {
    let doc: Node | null = before
    const inverted = steps.map(step => {
      const inverse = doc && step.invert(doc)
      doc = doc && step.apply(doc).doc
      return inverse
    })
    return doc && { doc, steps, inverted: inverted.filter(step => step !== null) }
  } catch {
    return null
  }
}
