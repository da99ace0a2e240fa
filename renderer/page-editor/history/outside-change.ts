import type { Node } from 'prosemirror-model'
import type { ReplaceStep, Step, StepMap } from 'prosemirror-transform'
import type { HistorySelection, NoteHistoryLog, NoteStepGroup } from './step-history'

// The history behind a change that came from outside. The user's own steps can still be undone, and
// leave that change alone: back to the first one that touches the same place. Null: there is none.
export function behindOutsideChange(
  { snaps, groups, position }: NoteHistoryLog,
  outside: ReplaceStep,
  after: Node,
): NoteHistoryLog | null {
  const kept: NoteStepGroup[] = []
  let change: ReplaceStep | null = outside
  for (const group of groups.slice(0, Math.max(0, position - snaps.length)).reverse()) {
    const moved: { group: NoteStepGroup; before: ReplaceStep } | null = behind(group, change)
    if (!moved) break
    kept.unshift(moved.group)
    change = moved.before
  }
  const inverted = kept.flatMap(group => group.inverted).reverse()
  const baselineDoc = applied(after, inverted)
  const steps = kept.flatMap(group => group.steps)
  if (kept.length === 0 || !baselineDoc || !applied(baselineDoc, steps)?.eq(after)) return null
  return {
    snaps: [],
    baselineDoc,
    baselineSelection: kept[0]?.selectionBefore ?? null,
    groups: kept,
    redoSnaps: [],
    position: kept.length,
  }
}

// `change` was made after the group. Here it is made before it.
function behind(group: NoteStepGroup, change: ReplaceStep) {
  const steps: Step[] = []
  const inverted: Step[] = []
  let before = change
  for (const [at, step] of [...group.steps.entries()].reverse()) {
    const inverse = group.inverted[at]
    if (!inverse || touches(step.getMap(), before)) return null
    const movedInverse = inverse.map(before.getMap())
    const earlier = before.map(inverse.getMap()) as ReplaceStep | null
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

function touches(map: StepMap, { from, to }: ReplaceStep): boolean {
  let isTouched = false
  map.forEach((_oldStart, _oldEnd, start, end) => {
    isTouched ||= start <= to && end >= from
  })
  return isTouched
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
