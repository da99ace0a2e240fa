import { Fragment, type Mark, type Node } from 'prosemirror-model'
import { zelkoraSchema } from '../../../shared/editor'
import { differencesBetween, stepsBetween } from '../../../shared/lists/common-order'

// The words of a stored block with what the assistant did to them. What Markdown can't say of those
// that stay, such as colours and sizes, stays too.

interface Word {
  // A line break is one too.
  text: string
  marks: readonly Mark[]
}

const MAX_CELLS = 4_000_000

// `given`: how the assistant read the block.
export function rewrittenLine(stored: Node, given: Node, now: Node): Fragment {
  const [own, read, come] = [stored, given, now].map(markedWords) as [Word[], Word[], Word[]]
  const places = placesIn(own, read)
  const differences = differencesBetween(read.map(textOf), come.map(textOf), MAX_CELLS)
  if (!places || !differences) return now.content
  const words: Node[] = []
  const wordAt = (index: number) => own[places[index] ?? -1]
  let next = 0
  // What the assistant didn't see stands where it stood.
  const leaveUntil = (place = next) => {
    words.push(...own.slice(next, place).map(({ marks, text }) => nodeOf(text, marks)))
    next = Math.max(next, place)
  }
  let [at, start] = [0, 0]
  for (const difference of [...differences, { from: read.length, to: 0, start: 0, end: 0 }]) {
    for (; at < difference.from; at++, start++) {
      const [word, before, after] = [wordAt(at), read[at], come[start]]
      // Some of what he read are signs of Markdown.
      if (!word || !before || !after) continue
      leaveUntil(places[at])
      words.push(nodeOf(word.text, changedMarks(word.marks, before.marks, after.marks)))
      next += 1
    }
    const gone = range(difference.from, difference.to)
    for (const index of gone) {
      leaveUntil(places[index])
      if (wordAt(index)) next += 1
    }
    const around = gone.length > 0 ? gone : [difference.from - 1, difference.to]
    const hidden = commonMarks(around.map(wordAt))
    for (const { marks, text } of come.slice(difference.start, difference.end)) {
      words.push(nodeOf(text, hidden.reduce(withHidden, marks)))
    }
    at = difference.to
    start = difference.end
  }
  leaveUntil(own.length)
  return Fragment.from(words)
}

function range(from: number, to: number): number[] {
  return Array.from({ length: Math.max(0, to - from) }, (_, index) => from + index)
}

function markedWords(block: Node): Word[] {
  return block.children.flatMap(({ marks, text }) =>
    (text?.match(/\s+|[\p{L}\p{N}]+|./gu) ?? ['\n']).map(word => ({ text: word, marks })),
  )
}

function nodeOf(text: string, marks: readonly Mark[]): Node {
  return text === '\n'
    ? zelkoraSchema.node('hard_break', null, [], marks)
    : zelkoraSchema.text(text, marks)
}

function textOf({ text }: Word): string {
  return text
}

// Where each of the words that were read is stored. Some are signs of Markdown, and a line break can
// have become a blank.
function placesIn(own: readonly Word[], read: readonly Word[]): (number | undefined)[] | null {
  const [stored, given] = [own, read].map(words => words.map(({ text }) => text.trim() || ' '))
  const steps = stepsBetween(stored ?? [], given ?? [], MAX_CELLS)
  const places: (number | undefined)[] = []
  let place = 0
  for (const step of steps ?? []) {
    if (step !== 'delete') places.push(step === 'equal' ? place : undefined)
    if (step !== 'insert') place += 1
  }
  return steps && places
}

// What the assistant did to the marks that it saw.
function changedMarks(
  stored: readonly Mark[],
  given: readonly Mark[],
  now: readonly Mark[],
): readonly Mark[] {
  const gone = given.filter(mark => !mark.type.isInSet(now))
  const come = now.filter(mark => !mark.isInSet(given))
  const left = gone.reduce((marks, mark) => mark.type.removeFromSet(marks), stored)
  return come.reduce((marks, mark) => mark.addToSet(marks), left)
}

// Words that were replaced had them, or both neighbours of new ones have them.
function commonMarks([word, ...others]: readonly (Word | undefined)[]): Mark[] {
  return (word?.marks ?? []).filter(mark => others.every(each => mark.isInSet(each?.marks ?? [])))
}

function withHidden(marks: readonly Mark[], mark: Mark): readonly Mark[] {
  const { name } = mark.type
  const isHidden =
    name === 'textColor' || name === 'fontSize' || Boolean(name === 'underline' && mark.attrs.color)
  // Only its colour can't be said.
  const isColor = name === 'highlight' && mark.type.isInSet(marks)
  return isHidden || isColor ? mark.addToSet(marks) : marks
}
