import { isPlainObject } from '../../shared/pages/diagram-body'
import { commonEnds } from '../../shared/text/common-ends'
import { sceneOf } from '../texts/body-text'
import { partsOf } from './text-parts'

// The texts of an item since a version of it was kept last, each known by its number, and what has been
// erased of them. Whoever erased something by mistake looks for it among the versions, at once or
// bit by bit: of no text may they lack more than so many letters. Fewer are quickly written again.
const MOST_LOST = 100
// Of a shape beside its letters.
const SHAPE_SIZE = 60

export interface RecentTexts {
  // The newest.
  readonly text: string
  // Answers the former text that has to be kept as a version now.
  add(text: string): string | null
}

// `isKept`: some version holds this text.
export function recentTexts(type: string, text: string, isKept: boolean): RecentTexts {
  const isScene = type === 'diagram' && sceneOf(text).kind === 'excalidraw'
  return isScene ? new RecentScenes(text, isKept) : new RecentLetters(text, isKept)
}

// What stood in the texts from `born` on, and in `gone` no more.
interface Erased {
  born: number
  gone: number
  size: number
}

const KEPT = -1

// The text that the most has been erased of, and how much.
function poorestText(erased: readonly Erased[]): { number: number; lost: number } {
  const changes: number[] = []
  for (const { born, gone, size } of erased) {
    changes[born] = (changes[born] ?? 0) + size
    changes[gone] = (changes[gone] ?? 0) - size
  }
  let lost = 0
  let poorest = { number: 0, lost: 0 }
  for (let number = 0; number < changes.length; number++) {
    lost += changes[number] ?? 0
    if (lost >= poorest.lost) poorest = { number, lost }
  }
  return poorest
}

function isLostBy(number: number): (erased: Erased) => boolean {
  return ({ born, gone }) => born > number || gone <= number
}

// What takes more memory is forgotten.
const MOST_LETTERS = 2 * 1024 * 1024
const MOST_SCENES = 8

interface Piece {
  start: number
  length: number
  born: number
}

class RecentLetters implements RecentTexts {
  // Of the newest text, in their order.
  private pieces: Piece[]
  // From each text back to the one before it.
  private steps: { start: number; added: number; removed: string }[] = []
  private stepLetters = 0
  private erased: Erased[] = []
  private lastKept = ''

  constructor(
    public text: string,
    isKept: boolean,
  ) {
    this.pieces = [{ start: 0, length: text.length, born: isKept ? KEPT : 0 }]
  }

  add(text: string): string | null {
    const { start, end } = commonEnds(this.text, text)
    const stop = this.text.length - end
    const removed = ownCopy(this.text.slice(start, stop))
    const added = text.slice(start, text.length - end)
    this.stepLetters += removed.length
    if (this.stepLetters > MOST_LETTERS) this.beginAnew(removed.length)
    this.steps.push({ start, added: added.length, removed })
    const { gone, come } = this.exchanged(removed, added, inRow(cutOut(this.pieces, start, stop)))
    const [before, after] = [cutOut(this.pieces, 0, start), cutOut(this.pieces, stop)]
    this.pieces = inRow([...before, ...come, ...after])
    this.text = text
    const isPoorer = gone.some(({ born }) => born !== KEPT)
    return isPoorer ? this.keepPoorest(gone) : null
  }

  private exchanged(removed: string, added: string, former: readonly Piece[]) {
    // Most of it may stand there still.
    const parts = partsOf(added, removed)
    const come = parts.flatMap(part => {
      if (typeof part !== 'string') return cutOut(former, part[0], part[0] + part[1])
      // Moved, or brought back by an undo.
      const isKept = part.length > MOST_LOST && this.lastKept.includes(part)
      return [{ start: 0, length: part.length, born: isKept ? KEPT : this.steps.length }]
    })
    const left = parts.filter(part => typeof part !== 'string').sort((a, b) => a[0] - b[0])
    const gone: Piece[] = []
    let at = 0
    for (const [from, length] of [...left, [removed.length, 0] as const]) {
      gone.push(...cutOut(former, at, from))
      at = Math.max(at, from + length)
    }
    return { gone, come }
  }

  private keepPoorest(gone: readonly Piece[]): string | null {
    for (const { born, length } of gone) {
      if (born !== KEPT) this.erased.push({ born, gone: this.steps.length, size: length })
    }
    const { number, lost } = poorestText(this.erased)
    if (lost <= MOST_LOST) return null
    this.erased = this.erased.filter(isLostBy(number))
    for (const piece of this.pieces) if (piece.born <= number) piece.born = KEPT
    this.pieces = inRow(this.pieces)
    this.lastKept = this.textOf(number)
    return this.lastKept
  }

  private beginAnew(letters: number): void {
    this.pieces = [{ start: 0, length: this.text.length, born: 0 }]
    this.steps = []
    this.stepLetters = letters
    this.erased = []
  }

  private textOf(number: number): string {
    return this.steps
      .slice(number)
      .reduceRight(
        (text, { start, added, removed }) =>
          text.slice(0, start) + removed + text.slice(start + added),
        this.text,
      )
  }
}

function cutOut(pieces: readonly Piece[], from: number, to = Number.POSITIVE_INFINITY): Piece[] {
  // After a replacement everywhere there are thousands, and as many are cut out.
  let [first, end] = [0, pieces.length]
  while (first < end) {
    const middle = (first + end) >> 1
    const { start, length } = pieces[middle] as Piece
    if (start + length <= from) first = middle + 1
    else end = middle
  }
  const cut: Piece[] = []
  for (let at = first; at < pieces.length; at++) {
    const { born, length, start } = pieces[at] as Piece
    if (start >= to) break
    const begin = Math.max(start, from)
    cut.push({ born, start: begin, length: Math.min(start + length, to) - begin })
  }
  return cut
}

// One behind the other, those of one age as one.
function inRow(pieces: readonly Piece[]): Piece[] {
  const row: Piece[] = []
  let start = 0
  for (const { born, length } of pieces) {
    const last = row.at(-1)
    if (last?.born === born) last.length += length
    else row.push({ born, length, start })
    start += length
  }
  return row
}

// A part of a long text else keeps all of it in memory.
function ownCopy(part: string): string {
  return Buffer.from(part, 'utf16le').toString('utf16le')
}

// Erased shapes stay in the scene, marked as such.
class RecentScenes implements RecentTexts {
  private number = 0
  private shapes: ReadonlyMap<string, { born: number; size: number }>
  private erased: (Erased & { id: string })[] = []
  // Those before something was erased.
  private readonly texts = new Map<number, string>()

  constructor(
    public text: string,
    isKept: boolean,
  ) {
    const born = isKept ? KEPT : 0
    this.shapes = new Map(shapesOf(text).map(([id, size]) => [id, { born, size }]))
  }

  add(text: string): string | null {
    const former = this.text
    const before = this.shapes
    this.text = text
    this.number += 1
    const { number } = this
    this.shapes = new Map(
      shapesOf(text).map(([id, size]) => [id, { born: before.get(id)?.born ?? number, size }]),
    )
    this.erased = this.erased.filter(({ id }) => !this.shapes.has(id))
    for (const [id, { born, size }] of before) {
      if (born === KEPT || this.shapes.has(id)) continue
      this.erased.push({ id, born, gone: number, size })
      this.texts.set(number - 1, former)
    }
    const poorest = poorestText(this.erased)
    const kept = poorest.lost > MOST_LOST ? this.texts.get(poorest.number) : undefined
    if (kept !== undefined) {
      this.erased = this.erased.filter(isLostBy(poorest.number))
      for (const shape of this.shapes.values()) if (shape.born <= poorest.number) shape.born = KEPT
    }
    const needed = [...new Set(this.erased.map(({ gone }) => gone - 1))].slice(-MOST_SCENES)
    this.erased = this.erased.filter(({ gone }) => needed.includes(gone - 1))
    for (const each of this.texts.keys()) if (!needed.includes(each)) this.texts.delete(each)
    return kept ?? null
  }
}

function shapesOf(body: string): [id: string, size: number][] {
  const scene = sceneOf(body)
  if (scene.kind === 'legacy') return []
  return scene.payload.elements.filter(isPlainObject).flatMap(({ id, isDeleted, text }) => {
    if (typeof id !== 'string' || isDeleted === true) return []
    return [[id, SHAPE_SIZE + (typeof text === 'string' ? text.length : 0)]]
  })
}
