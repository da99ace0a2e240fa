import { Fragment, type Node, Slice } from 'prosemirror-model'
import { AttrStep, ReplaceStep, type Step, type StepMap } from 'prosemirror-transform'
import { mergeTexts } from '../../../shared/text/merge-texts'
import type { HistorySelection, NoteHistoryLog, NoteStepGroup } from './step-history'

// The history behind a change that came from outside. The user's own steps can still be undone, and
// what he has undone be done again, and both leave that change alone: back and forth to the first step
// that touches the same place. Null: there is none.
export function behindOutsideChange(
  { groups, position }: NoteHistoryLog,
  outside: ReplaceStep,
  after: Node,
): NoteHistoryLog | null {
  const kept: NoteStepGroup[] = []
  let change: ReplaceStep | null = outside
  for (const group of groups.slice(0, position).reverse()) {
    const moved: { group: NoteStepGroup; before: ReplaceStep } | null = behind(group, change)
    if (!moved) break
    kept.unshift(moved.group)
    change = moved.before
  }
  const inverted = kept.flatMap(group => group.inverted).reverse()
  const baselineDoc = applied(after, inverted)
  const steps = kept.flatMap(group => group.steps)
  if (!baselineDoc || !applied(baselineDoc, steps)?.eq(after)) return null
  const undone = undoneBehind(groups.slice(position), outside, after)
  if (kept.length + undone.length === 0) return null
  return {
    older: [],
    baselineDoc,
    baselineSelection: kept[0]?.selectionBefore ?? null,
    groups: [...kept, ...undone],
    newer: [],
    position: kept.length,
  }
}

// Undoing a group was the last thing before the change: as such it is moved behind it.
function undoneBehind(
  groups: readonly NoteStepGroup[],
  outside: ReplaceStep,
  after: Node,
): NoteStepGroup[] {
  const undone: NoteStepGroup[] = []
  let [change, doc] = [outside, after]
  for (const group of groups) {
    const moved = behind(opposite(group), change)
    const next = moved && applied(doc, moved.group.inverted.toReversed())
    if (!next || !applied(next, moved.group.steps)?.eq(doc)) break
    undone.push(opposite(moved.group))
    change = moved.before
    doc = next
  }
  return undone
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

// `change` was made after the group. Here it is made before it.
function behind(group: NoteStepGroup, change: ReplaceStep) {
  const steps: Step[] = []
  const inverted: Step[] = []
  let before = change
  for (const [at, step] of [...group.steps.entries()].reverse()) {
    const inverse = group.inverted[at]
    const inBlock = inverse && behindInBlock(step, inverse, before)
    if (inBlock) {
      steps.unshift(inBlock.step)
      inverted.unshift(inBlock.inverse)
      before = inBlock.before
      continue
    }
    if (!inverse || touches(step.getMap(), before, inverse)) return null
    const movedInverse = inverse.map(before.getMap())
    const earlier = movedChange(before, inverse.getMap())
    const movedStep = earlier && step.map(earlier.getMap())
    if (!movedInverse || !movedStep) return null
    steps.unshift(movedStep)
    inverted.unshift(movedInverse)
    before = earlier
  }
  return {
    before,
    group: {
      steps,
      inverted,
      key: null,
      selectionBefore: movedSelection(group.selectionBefore, before.getMap()),
      selectionAfter: movedSelection(group.selectionAfter, change.getMap()),
    },
  }
}

// For changes of both in one block of code, say, whose text is one value. Null: it is none of
// these, or they changed the same words.
function behindInBlock(step: Step, inverse: Step, { from, slice, to }: ReplaceStep) {
  const block = slice.size === 1 && to - from === 1 ? slice.content.firstChild : null
  if (!block || !(step instanceof AttrStep && inverse instanceof AttrStep)) return null
  const { attr, pos, value } = step
  if (pos !== from || !(attr in block.attrs)) return null
  const now = block.attrs[attr]
  const former = now === value ? inverse.value : mergedText(attr, value, inverse.value, now)
  if (former === null && inverse.value !== null) return null
  const earlier = block.type.create({ ...block.attrs, [attr]: former }, null, block.marks)
  return {
    step: new AttrStep(pos, attr, now),
    inverse: new AttrStep(pos, attr, former),
    before: new ReplaceStep(from, to, new Slice(Fragment.from(earlier), 0, 0)),
  }
}

function mergedText(attr: string, ...texts: [unknown, unknown, unknown]): string | null {
  const isText =
    ['source', 'caption'].includes(attr) && texts.every(each => typeof each === 'string')
  return isText ? mergeTexts(...(texts as [string, string, string]), 'text') : null
}

// A block that was put beside what the step has left there isn't part of it, unless it is what an undo
// would bring back. Letters make another word of it.
function touches(map: StepMap, change: ReplaceStep, inverse: Step): boolean {
  const { from, to, slice } = change
  const isBlock = from === to && slice.openStart === 0 && slice.content.firstChild?.isBlock
  const isNewBlock = isBlock && !bringsTheSame(change, inverse)
  let isTouched = false
  map.forEach((_oldStart, _oldEnd, start, end) => {
    const isBeside = isNewBlock && (to === start || from === end)
    isTouched ||= start <= to && end >= from && !isBeside
  })
  return isTouched
}

function bringsTheSame({ slice }: ReplaceStep, inverse: Step): boolean {
  const back = inverse instanceof ReplaceStep ? inverse.slice.content.content : []
  return slice.content.content.some(({ isLeaf, textContent }, at) =>
    back.some(block =>
      textContent === ''
        ? isLeaf && block.eq(slice.content.child(at))
        : block.textContent === textContent,
    ),
  )
}

// What was put where the step had taken something away stands in front of that.
function movedChange(change: ReplaceStep, map: StepMap): ReplaceStep | null {
  const { from, to, slice } = change
  if (from !== to) return change.map(map) as ReplaceStep | null
  const at = map.map(from, -1)
  return new ReplaceStep(at, at, slice)
}

function movedSelection(selection: HistorySelection | null, map: StepMap): HistorySelection | null {
  return selection && { anchor: map.map(selection.anchor), head: map.map(selection.head) }
}

function applied(doc: Node, steps: readonly Step[]): Node | null {
  try {
    let current: Node | null = doc
    for (const step of steps) current = current && step.apply(current).doc
    return current
  } catch {
    // A place that isn't there any more.
    return null
  }
}
