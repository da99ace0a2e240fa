import type { Node } from 'prosemirror-model'
import { AttrStep, ReplaceStep, type Step } from 'prosemirror-transform'
import type { MovedRows } from '../core/moved-rows'
import type { ReplaceRange } from '../core/replace-range'
import { type Stage, stagesBetween } from '../core/separate-changes'

export type OutsideChange = ReplaceStep | MovedRows

// `start`: where in the page the two parts begin.
export function stepsBetween(before: Node, wanted: Node, start: number): Step[] {
  let doc = before
  return eachOf(stagesBetween(before, wanted)).flatMap(stage => {
    const steps = stepsTo(doc, stage, start)
    doc = stage.doc
    return steps
  })
}

// What moves a position, and what others wrote. All that stands in a block with another look, as with
// a filter on a table, does so still.
export function changesIn(stages: readonly Stage[]): OutsideChange[] {
  return eachOf(stages).flatMap(({ doc, range, isFrame, moved }) =>
    range && !isFrame ? (moved ?? replaced(doc, range)) : [],
  )
}

function eachOf(stages: readonly Stage[]): readonly Stage[] {
  return stages.flatMap(stage => stage.parts ?? [stage])
}

// A text that is one value of its block, as in code, changes by itself: others may write there too.
function stepsTo(doc: Node, { doc: wanted, range, isFrame }: Stage, start: number): Step[] {
  if (!range) return []
  const [old, now] = [doc.nodeAt(range.start), wanted.nodeAt(range.start)]
  const isOne = range.endA - range.start === 1 && range.endB - range.start === 1
  if (!((isFrame || (isOne && old?.isBlock && old.isLeaf)) && old && old.type === now?.type)) {
    return [replaced(wanted, range, start)]
  }
  return Object.entries(now.attrs)
    .filter(([name, value]) => value !== old.attrs[name])
    .map(([name, value]) => new AttrStep(start + range.start, name, value))
}

export function replaced(
  wanted: Node,
  { start, endA, endB }: ReplaceRange,
  offset = 0,
): ReplaceStep {
  return new ReplaceStep(offset + start, offset + endA, wanted.slice(start, endB))
}
