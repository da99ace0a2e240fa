import { Fragment, type Node } from 'prosemirror-model'
import { Selection } from 'prosemirror-state'
import { docToHtml } from '../../../shared/editor/canonical'
import { isSeenEmpty, writeBlock } from '../../../shared/editor/write-html'
import { mergeTexts } from '../../../shared/merging/merge-texts'
import { commonValues } from '../../../shared/text/common-ends'
import { movedCaret } from '../core/moved-caret'
import { selectionBetween } from '../core/own-carets'
import { htmlToDoc } from '../core/page-reader'
import { docReplaceRange } from '../core/replace-range'
import { applied, type Change, type HistorySelection } from './history-log'
import { selectionOf } from './history-recorder'
import { stepsBetween } from './steps-between'

// Where others have moved what a step changed, as by sorting a table, no position leads there. So it is
// done again by what stands there, in the way in which two texts that were written at once become one.
// `before` and `after`: the page around the step. Null: in the page as it is now it can't be done, or
// `room` is used up: each letter takes its time.
export function mergedStep(
  before: Node,
  after: Node,
  page: Node,
  room: { letters: number },
): Change | null {
  if (room.letters <= 0) return null
  const docs = [before, after, page]
  const ends = [before, page].map(doc => commonValues(after.children, doc.children))
  // With a neighbour on each side. Empty lines at the end of a text aren't kept.
  const start = Math.max(0, Math.min(...ends.map(each => each.start)) - 1)
  let end = Math.max(0, Math.min(...ends.map(each => each.end)) - 1)
  while (end > 0 && isSeenEmpty(page.child(page.childCount - end - 1))) end -= 1
  const [from, to, now] = docs.map(doc =>
    doc.copy(Fragment.from(doc.children.slice(start, doc.childCount - end))),
  ) as [Node, Node, Node]
  room.letters -= now.content.size
  const html = mergeTexts(docToHtml(from), docToHtml(to), docToHtml(now), 'html')
  if (html === null) return null
  const wanted = htmlToDoc(html)
  if (!isSameChange([from, to], [now, wanted])) return null
  const offset = page.children.slice(0, start).reduce((size, block) => size + block.nodeSize, 0)
  const change = applied(page, stepsBetween(now, wanted, offset))
  return change && change.steps.length > 0 ? change : null
}

// Where one goes on after it, in the line in which he stood before.
export function caretBehind(
  left: Node,
  selection: HistorySelection | null,
  page: Node,
  former: Node,
): HistorySelection {
  const changed = docReplaceRange(former, page)?.endB ?? 0
  const place = Selection.near(page.resolve(changed), -1)
  const head = selection && left.resolve(Math.min(selection.head, left.content.size))
  const caret = (head && movedCaret(selectionBetween(head, head), place)) ?? place
  return selectionOf(caret)
}

// Exactly the lines and rows that the step gave or took come or go. Of two texts each may keep what the
// other one has deleted: here that would bring back what others have deleted since.
function isSameChange(...[[from, to], [now, wanted]]: [[Node, Node], [Node, Node]]): boolean {
  const counts = new Map<string, number>()
  const count = (doc: Node, by: number) => {
    for (const line of linesIn(doc)) counts.set(line, (counts.get(line) ?? 0) + by)
  }
  for (const doc of [from, wanted]) count(doc, 1)
  for (const doc of [to, now]) count(doc, -1)
  return [...counts.values()].every(each => each === 0)
}

// A row is one of them, whatever columns others have added.
function linesIn(doc: Node): string[] {
  const lines: string[] = []
  doc.descendants(block => {
    const isRow = block.type.spec.tableRole === 'row'
    if (isRow) lines.push(block.children.flatMap(linesIn).join(''))
    else if ((block.isTextblock || block.isLeaf) && !isSeenEmpty(block))
      lines.push(writeBlock(block))
    return !isRow && !block.isTextblock
  })
  return lines
}
