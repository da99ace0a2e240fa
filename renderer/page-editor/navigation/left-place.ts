import type { Node, ResolvedPos } from 'prosemirror-model'
import { mapPosThroughStage, stagesBetween } from '../core/separate-changes'
import { droppedSpaces } from './dropped-spaces'

// Where the text at a position of the page as it was left stands now, and on which side to look for
// text if that is gone.
export function followText(left: Node, now: Node, position: number) {
  let pos = Math.min(position, left.content.size)
  let doc = left
  const wasInText = left.resolve(pos).parent.inlineContent
  for (const stage of stagesBetween(left, now)) {
    pos = mapPosThroughStage(pos, stage)
    doc = stage.doc
  }
  const isGone = wasInText && !doc.resolve(pos).parent.inlineContent
  return { pos, dropped: droppedSpaces(doc, pos), side: isGone ? -1 : 1 }
}

// Enough to tell a line from others by what stands in it and below.
const LINE_SIZE = 40

export function wordsFrom(doc: Node, pos: number): string {
  return doc.textBetween(pos, Math.min(pos + LINE_SIZE, doc.content.size), '\n', '\ufffc')
}

// Others can have written above while nobody knew the page: the nearest line that begins so, or the
// position itself.
export function nearestLine(doc: Node, position: number, words: string): number {
  let nearest: number | null = null
  if (words.trim() === '' || wordsFrom(doc, position) === words) return position
  doc.descendants((node, pos) => {
    const start = pos + 1
    const isNearer = nearest === null || Math.abs(start - position) < Math.abs(nearest - position)
    if (node.isTextblock && isNearer && wordsFrom(doc, start) === words) nearest = start
    return !node.isTextblock
  })
  return nearest ?? position
}

export type LettersAround = [before: number, behind: number]

// Longer ones are no words.
const MAX_LETTERS = 100

// Null: the position doesn't stand inside of a word.
export function lettersAround({ parent, parentOffset }: ResolvedPos): LettersAround | null {
  if (!parent.inlineContent) return null
  const textOf = (from: number, to: number) =>
    parent.textBetween(Math.max(0, from), Math.min(to, parent.content.size), '', '\ufffc')
  const before = textOf(parentOffset - MAX_LETTERS, parentOffset).match(/[\p{L}\p{M}\p{N}_]+$/u)
  const behind = textOf(parentOffset, parentOffset + MAX_LETTERS).match(/^[\p{L}\p{M}\p{N}_]+/u)
  return before && behind && [before[0].length, behind[0].length]
}
