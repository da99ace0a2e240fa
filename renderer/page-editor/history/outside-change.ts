import { Fragment, type Node, Slice } from 'prosemirror-model'
import { AttrStep, ReplaceStep, type Step, type StepMap } from 'prosemirror-transform'
import { writeBlock } from '../../../shared/editor/write-html'
import { mergeTexts } from '../../../shared/merging/merge-texts'
import { commonEnds } from '../../../shared/text/common-ends'
import { MovedRows } from '../core/moved-rows'
import { docReplaceRange } from '../core/replace-range'
import { stagesBetween } from '../core/separate-changes'
import { behindMovedRows } from './behind-moved-rows'
import {
  applied,
  currentDoc,
  type HistorySelection,
  type NoteHistoryLog,
  type NoteStepGroup,
  opposite,
} from './history-log'
import { changesColumns, changesTables, hasKnownColumns, levelRows } from './level-rows'
import { caretBehind, mergedStep } from './merged-step'
import { changesIn, type OutsideChange } from './steps-between'

// The history behind changes that came from outside. The user's own steps can still be undone, and
// what he has undone be done again, and both leave those changes alone. One that can't stays as a step
// without anything: whoever comes to it is told so, and no older one goes in its place. Null: none is
// left.
export function behindOutsideChange(
  log: NoteHistoryLog,
  outside: readonly OutsideChange[],
  after: Node,
): NoteHistoryLog | null {
  const { groups, position } = log
  const pageAt = pagesOf(log)
  const pages = (from: number, to: number) => [pageAt(from), pageAt(to)] as const
  const done = groups
    .slice(0, position)
    .map((group, at) => ({ group, pages: () => pages(at, at + 1) }))
  // Undoing a group was the last thing before the change: as such it is moved behind it.
  const undone = groups.slice(position).map((group, at) => {
    return { group: opposite(group), pages: () => pages(position + at + 1, position + at) }
  })
  const { page: baselineDoc, groups: newest } = allBehind(done.reverse(), outside, after)
  const kept = newest.reverse()
  const left = allBehind(undone, outside, after).groups.map(opposite)
  if (kept.length + left.length === 0) return null
  return {
    older: [],
    baselineDoc,
    baselineSelection: kept[0]?.selectionBefore ?? null,
    groups: [...kept, ...left],
    newer: [],
    position: kept.length,
  }
}

const MAX_MERGED_LETTERS = 30_000

interface Made {
  group: NoteStepGroup
  // The page before it and after it.
  pages(): readonly [Node | null, Node | null]
}

// The newest comes first. One that has to stay is, for those before it, one more change from outside.
// `page`: as it is without all that are left.
function allBehind(made: readonly Made[], outside: readonly OutsideChange[], after: Node) {
  const groups: NoteStepGroup[] = []
  let changes = outside
  let page = after
  // Where others stay, a row that comes back would not fit.
  let hasSameColumns = true
  const room = { letters: MAX_MERGED_LETTERS }
  for (const { group, pages } of made) {
    const moved = behindAll(group, changes)
    const way = moved && wayBack(moved.group, page)
    const isOfTable = way && !changesText(group) && changesTables(page, way.former)
    const isSure = !isOfTable || (hasSameColumns && hasKnownColumns(pages()[1], page))
    if (way && isSure) {
      groups.push(way.group)
      changes = [...moved.before, ...way.more]
      page = way.former
      continue
    }
    const [before, now] = pages()
    if (!before || !now) break
    const isClear = hasKnownColumns(now, page) && !isBack(group, changes, now)
    const undone = isClear ? mergedStep(now, before, page, room) : null
    if (undone) {
      const { doc } = undone
      groups.push({
        steps: undone.inverted.toReversed(),
        inverted: undone.steps.toReversed(),
        selectionBefore: caretBehind(before, group.selectionBefore, doc, page),
        selectionAfter: caretBehind(now, group.selectionAfter, page, doc),
        key: null,
      })
      page = doc
      changes = changesIn(stagesBetween(before, page))
      continue
    }
    hasSameColumns &&= !changesColumns([...group.steps, ...group.inverted])
    const isTold = groups.at(-1)?.steps.length === 0 || isOfBlanks(group)
    if (!isTold) groups.push({ ...group, steps: [], inverted: [] })
    changes = [...changesOf(group, before, now), ...changes]
  }
  return { groups, page }
}

// Of empty cells beside each other a comparison can't tell which one is gone.
function changesOf({ steps }: NoteStepGroup, before: Node, now: Node): readonly OutsideChange[] {
  if (steps.every(step => step instanceof ReplaceStep)) return steps
  return changesIn([{ doc: now, range: docReplaceRange(before, now) }])
}

// Null: what the group changed can't be undone in this page.
function wayBack(group: NoteStepGroup, page: Node) {
  const undone = applied(page, group.inverted.toReversed())?.doc ?? null
  const more = undone && (changesText(group) ? [] : levelRows(page, undone))
  if (!more) return null
  let former: Node | null = undone
  let { steps, inverted } = group
  for (const step of more) {
    if (!former) return null
    steps = [step.invert(former), ...steps]
    inverted = [step, ...inverted]
    former = applied(former, [step])?.doc ?? null
  }
  if (!former || !applied(former, steps)?.doc.eq(page)) return null
  return { group: { ...group, steps, inverted }, more, former }
}

function changesText({ steps, inverted }: NoteStepGroup): boolean {
  return [...steps, ...inverted].every(
    step => step instanceof ReplaceStep && step.slice.content.firstChild?.isBlock !== true,
  )
}

// The one before a word that was taken back: nobody misses that.
function isOfBlanks(group: NoteStepGroup): boolean {
  const isBlank = (step: Step) =>
    step instanceof ReplaceStep && /^\s*$/.test(textIn(step.slice.content))
  return changesText(group) && [...group.steps, ...group.inverted].every(isBlank)
}

function behindAll(group: NoteStepGroup, changes: readonly OutsideChange[]) {
  const before: OutsideChange[] = []
  let moved = group
  for (const change of changes) {
    const next = behind(moved, change)
    if (!next) return null
    moved = next.group
    before.push(next.before)
  }
  return { group: moved, before }
}

// The page behind so many groups. Null: the steps don't lead there.
function pagesOf(log: NoteHistoryLog): (position: number) => Node | null {
  const known: (Node | null)[] = [currentDoc({ ...log, position: 0 })]
  return position => {
    for (let at = known.length; at <= position; at++) {
      const baselineDoc = known[at - 1]
      const groups = log.groups.slice(at - 1, at)
      known.push(baselineDoc ? currentDoc({ ...log, baselineDoc, groups, position: 1 }) : null)
    }
    return known[position] ?? null
  }
}

// `change` was made after the group. Here it is made before it.
function behind(group: NoteStepGroup, change: OutsideChange) {
  const steps: Step[] = []
  const inverted: Step[] = []
  let before = change
  for (const [at, step] of [...group.steps.entries()].reverse()) {
    const inverse = group.inverted[at]
    const alone =
      inverse &&
      (before instanceof MovedRows
        ? behindMovedRows(step, inverse, before)
        : behindInBlock(step, inverse, before))
    if (alone) {
      steps.unshift(alone.step)
      inverted.unshift(alone.inverse)
      before = alone.before
      continue
    }
    if (!inverse || before instanceof MovedRows || touches(step.getMap(), before, inverse))
      return null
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
      selectionBefore: movedSelection(group.selectionBefore, before),
      selectionAfter: movedSelection(group.selectionAfter, change),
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
  let isTouched = bringsSameWords(change, inverse)
  map.forEach((_oldStart, _oldEnd, start, end) => {
    const isBeside = isNewBlock && (to === start || from === end)
    isTouched ||= start <= to && end >= from && !isBeside
  })
  return isTouched
}

// Of "one two three" and "one three" nobody can tell which blank is new: what is brought back can seem
// to stand some letters further.
function bringsSameWords({ from, to, slice }: ReplaceStep, inverse: Step): boolean {
  if (!(inverse instanceof ReplaceStep) || from !== to) return false
  const [now, gone] = [textIn(slice.content), textIn(inverse.slice.content)]
  const by = from - inverse.from
  return Math.abs(by) < gone.length && now === gone.slice(by) + gone.slice(0, by)
}

function textIn(content: Fragment): string {
  // A picture is no blank.
  return content.textBetween(0, content.size, '\n', '\ufffc')
}

function bringsTheSame({ slice }: ReplaceStep, inverse: Step): boolean {
  const back = inverse instanceof ReplaceStep ? inverse.slice.content.content : []
  return slice.content.content.some(block => back.some(gone => isSameStill(gone, block)))
}

// Whether others have put there again what an undo would bring back. What they have only moved isn't it.
function isBack(
  { inverted }: NoteStepGroup,
  changes: readonly OutsideChange[],
  now: Node,
): boolean {
  const textOf = (block: Node) => (block.isLeaf ? writeBlock(block) : block.textContent)
  const known = new Set<string>()
  now.descendants(block => {
    if (block.isBlock) known.add(textOf(block))
  })
  const isNew = (block: Node) => block.isBlock && !known.has(textOf(block))
  return changes.some(
    change =>
      change instanceof ReplaceStep &&
      change.slice.content.content.some(isNew) &&
      inverted.some(inverse => bringsTheSame(change, inverse)),
  )
}

// Also when somebody was writing in it as it was deleted. Code and captions are attributes.
function isSameStill(gone: Node, block: Node): boolean {
  if (gone.isLeaf !== block.isLeaf) return false
  if (!block.isLeaf) return block.textContent !== '' && isKept(gone.textContent, block.textContent)
  return (
    gone.type === block.type &&
    Object.entries(gone.attrs).every(([name, old]) => {
      const now = block.attrs[name]
      return old === now || (typeof old === 'string' && typeof now === 'string' && isKept(old, now))
    })
  )
}

function isKept(old: string, now: string): boolean {
  const { start, end } = commonEnds(old, now)
  return 2 * (start + end) >= old.length
}

// What was put where the step had taken something away stands in front of that.
function movedChange(change: ReplaceStep, map: StepMap): ReplaceStep | null {
  const { from, to, slice } = change
  if (from !== to) return change.map(map) as ReplaceStep | null
  const at = map.map(from, -1)
  return new ReplaceStep(at, at, slice)
}

function movedSelection(
  selection: HistorySelection | null,
  change: OutsideChange,
): HistorySelection | null {
  const map = change instanceof MovedRows ? change : change.getMap()
  return selection && { anchor: map.map(selection.anchor), head: map.map(selection.head) }
}
