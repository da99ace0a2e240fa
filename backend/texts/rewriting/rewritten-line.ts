import { Fragment, type Mark, type Node } from 'prosemirror-model'
import { zelkoraSchema } from '../../../shared/editor'
import { type Step, stepsBetween } from '../../../shared/text/common-order'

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
  const [own, read, come] = [stored, given, now].map(wordsOf) as [Word[], Word[], Word[]]
  const places = placesIn(own, read)
  const steps = stepsBetween(read.map(textOf), come.map(textOf), MAX_CELLS)
  if (!places || !steps) return now.content
  const words: Node[] = []
  let [next, i, j] = [0, 0, 0]
  // What the assistant didn't see stands where it stood.
  const keepUntil = (place: number) => {
    for (const { marks, text } of own.slice(next, place)) words.push(nodeOf(text, marks))
    next = Math.max(next, place)
  }
  for (const [index, step] of steps.entries()) {
    const [before, after] = [read[i], come[j]]
    const place = places[i]
    const word = place === undefined ? undefined : own[place]
    if (step !== 'insert') i += 1
    if (step !== 'delete') j += 1
    if (step === 'insert' && after) {
      const hidden = hiddenAround(own, places, steps, index, i)
      words.push(nodeOf(after.text, hidden.reduce(withHidden, after.marks)))
    } else if (place !== undefined && word && before) {
      keepUntil(place)
      next = place + 1
      if (after && step === 'equal') {
        words.push(nodeOf(word.text, changedMarks(word.marks, before.marks, after.marks)))
      }
    }
  }
  keepUntil(own.length)
  return Fragment.from(words)
}

function wordsOf(block: Node): Word[] {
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

// Where words were replaced, what all of them had; else what both neighbours have.
function hiddenAround(
  own: readonly Word[],
  places: readonly (number | undefined)[],
  steps: readonly Step[],
  index: number,
  read: number,
): Mark[] {
  const wordAt = (at: number) => own[places[at] ?? -1]
  let from = index
  let first = read
  while (steps[from - 1] && steps[from - 1] !== 'equal') {
    from -= 1
    if (steps[from] === 'delete') first -= 1
  }
  let last = read
  for (let at = index; steps[at] && steps[at] !== 'equal'; at++) {
    if (steps[at] === 'delete') last += 1
  }
  const replaced = Array.from({ length: last - first }, (_, at) => wordAt(first + at))
  const [word, ...others] = replaced.length > 0 ? replaced : [wordAt(first - 1), wordAt(last)]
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
