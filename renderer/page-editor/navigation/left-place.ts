import type { Node, ResolvedPos } from 'prosemirror-model'
import { mapPosThroughReplace } from '../core/replace-range'
import { stagesBetween } from '../core/separate-changes'
import { droppedSpaces } from './dropped-spaces'

// Where the text at a position of the page as it was left stands now, and on which side to look for
// text if that is gone.
export function followText(left: Node, now: Node, position: number) {
  let pos = Math.min(position, left.content.size)
  let doc = left
  const wasInText = left.resolve(pos).parent.inlineContent
  for (const stage of stagesBetween(left, now)) {
    pos = mapPosThroughReplace(pos, stage.range)
    doc = stage.doc
  }
  const isGone = wasInText && !doc.resolve(pos).parent.inlineContent
  return { pos, dropped: droppedSpaces(doc, pos), side: isGone ? -1 : 1 }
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
