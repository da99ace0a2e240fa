import { type Entry, entriesOf, isBlank, isCode, isSameSaying, sayingOf } from './entries'
import { canBeBlank, type Fate, fatesOf, isBlankFate, isFateOf, sayingOfFate } from './fates'
import { lonely } from './orders'
import type { Part } from './page'
import { Sides } from './sides'

export interface Trouble {
  kind: string
  about: string
}

// Whether a page holds what several have made of one, each thing once, and nothing else.
export class Verdict {
  private readonly sides: Sides
  private readonly fates: readonly Fate[]

  constructor(base: readonly Part[], pages: readonly (readonly Part[])[]) {
    this.sides = new Sides(base, pages)
    this.fates = fatesOf(this.sides)
  }

  on(merged: readonly Part[]): Trouble | null {
    const all = entriesOf(merged).filter(entry => !isBlank(entry))
    const entries = all.filter(entry => !isCode(entry))
    const twins = this.sides.twins()
    const isTwin = (text: string) => twins.has(text)
    const singles = entries.filter(entry => !isTwin(sayingOf(entry)))
    const known = this.fates.filter(fate => !isBlankFate(fate) && !fate.isCode)
    const fates = known.filter(fate => !isTwin(sayingOfFate(fate)))
    const again = singles.find((entry, at) =>
      singles.slice(0, at).some(other => !entry.isFrame && isSameSaying(other, entry)),
    )
    if (again) return { kind: 'doubled', about: sayingOf(again) }
    const lines = singles.filter(entry => !entry.isFrame)
    // An empty one that is left says nothing twice.
    const full = new Set(entries.flatMap(entry => entry.around))
    const frames = singles.filter(entry => entry.isFrame && full.has(entry.id))
    return (
      this.troubleWithTwins(entries, twins) ??
      this.tooMuch(lines, known) ??
      this.tooMuch(frames, known) ??
      this.tooLittle(singles, fates) ??
      this.troubleWithWords(entries) ??
      this.disorder(singles, fates) ??
      this.troubleInCode(all.filter(isCode))
    )
  }

  private troubleWithTwins(entries: readonly Entry[], twins: ReadonlySet<string>): Trouble | null {
    for (const text of twins) {
      const countIn = (side: Iterable<Entry>) =>
        [...side].filter(entry => sayingOf(entry) === text).length
      const before = countIn(this.sides.old.values())
      const changes = this.sides.now.map(side => countIn(side.values()) - before)
      const [more, less] = [changes.filter(by => by > 0), changes.filter(by => by < 0)]
      const fates = this.fates.filter(fate => sayingOfFate(fate) === text)
      const needed = fates.filter(({ id, isNeeded }) => isNeeded && this.sides.old.has(id)).length
      // Both can have written the same.
      const written = this.sides.now.map(
        side => fates.filter(({ id }) => !this.sides.old.has(id) && side.has(id)).length,
      )
      const least = Math.min(
        needed + Math.max(...written),
        before + Math.max(0, ...more) + sum(less),
      )
      // One can have deleted another one of them than that in which somebody has changed something.
      const isTouched = [...this.sides.old.values()].some(
        entry => sayingOf(entry) === text && this.isTouched(entry.id),
      )
      const gone = isTouched ? 0 : Math.min(0, ...less)
      const most = Math.max(fates.length, before + sum(more) + gone)
      const count = countIn(entries)
      // Of rows that are alike without a column that comes back.
      const isOne = (entry: Entry) =>
        sayingOf(entry) === text || fates.some(fate => isFateOf(fate, entry))
      if (entries.filter(isOne).length < least)
        return { kind: 'lost', about: `${text}, which stands there ${count} times` }
      if (count > most)
        return { kind: 'doubled', about: `${text}, which stands there ${count} times` }
    }
    return null
  }

  private isTouched(id: string): boolean {
    const isCut = this.sides.lineAround(id).size > 1
    return (
      isCut || this.sides.isMoved(id) || this.sides.isTurned(id) || this.sides.isChangedWithin(id)
    )
  }

  // Of a line that one has split, and another has changed, either end can say anything of that. But whatever
  // stood in one line only, or was written into one, is said once.
  private troubleWithWords(entries: readonly Entry[]): Trouble | null {
    const known = this.sides.all.map(side => linesByWord(side.values()))
    const now = linesByWord(entries)
    for (const word of new Set(known.flatMap(lines => [...lines.keys()]))) {
      const lines = known.map(each => each.get(word) ?? [])
      const line = this.sides.lineAround(lines.flat()[0]!)
      const isSure = lines.every(ids => ids.length < 2 && ids.every(id => line.has(id)))
      if (!isSure || this.fates.some(({ forms, id }) => forms && line.has(id))) continue
      const count = now.get(word)?.length ?? 0
      const [before, ...versions] = lines.map(({ length }) => length)
      // Several can have written the same, each in another place.
      if (count > (before === 0 ? sum(versions) : 1)) return { kind: 'doubled', about: word }
      if (count === 0 && (before === 0 || !versions.includes(0)))
        return { kind: 'lost', about: word }
    }
    return null
  }

  // Of two lines of code nobody can tell whether one was made of the other. So it goes by the words
  // that stand there once.
  private troubleInCode(lines: readonly Entry[]): Trouble | null {
    const russianWords = (text: string): string[] => text.match(/\p{Script=Cyrillic}+/gu) ?? []
    const countIn = (entries: Iterable<Entry>) => {
      const counts = new Map<string, number>()
      for (const entry of entries) {
        if (!isCode(entry)) continue
        for (const word of russianWords(sayingOf(entry)))
          counts.set(word, (counts.get(word) ?? 0) + 1)
      }
      return counts
    }
    const versions = this.sides.all.map(side => countIn(side.values()))
    const merged = countIn(lines)
    const fates = this.fates.filter(fate => fate.isCode)
    const saysWord = ({ texts }: Fate, word: string) => {
      const words = (texts[''] ?? []).flatMap<string>(text => russianWords(text ?? ''))
      return words.length === 0 || words.includes(word)
    }
    // As Git does it, a line stands in both places where two have put it. And where one has deleted what
    // another has moved or written in, the word can stand in a new line, too.
    const isTwice = (word: string) =>
      [...this.sides.old.values()].some(
        line =>
          isCode(line) &&
          russianWords(sayingOf(line)).includes(word) &&
          (this.sides.isMovedBySeveral(line.id) ||
            (this.sides.isDeleted(line.id) &&
              ([line.id, ...line.around].some(id => this.sides.isMoved(id)) ||
                this.sides.isWrittenIn(line)))),
      )
    for (const word of new Set(versions.flatMap(counts => [...counts.keys()]))) {
      const count = merged.get(word) ?? 0
      const [before = 0, ...now] = versions.map(counts => counts.get(word) ?? 0)
      if (Math.max(before, ...now) > 1 || (before === 0 && sum(now) > 1)) continue
      const isNeeded = before === 0 || !now.includes(0)
      if (count > 1 && !isTwice(word)) return { kind: 'doubled', about: word }
      if (count === 0 && isNeeded) return { kind: 'lost', about: word }
      // What one deleted, and another moved, can stand there.
      if (count > 0 && !this.sides.hasMoves && !fates.some(fate => saysWord(fate, word))) {
        return { kind: 'revived', about: word }
      }
    }
    return null
  }

  private tooMuch(entries: readonly Entry[], fates: readonly Fate[]): Trouble | null {
    const at = lonely(entries.length, fates.length, (entry, fate) =>
      isFateOf(fates[fate] as Fate, entries[entry] as Entry),
    )
    const entry = at === null ? undefined : entries[at]
    if (!entry) return null
    const about = entry.isFrame ? (entry.where.split('/').at(-1) ?? '') : sayingOf(entry)
    const isAlike = (other: Entry) =>
      sayingOf(other) === sayingOf(entry) && other.isFrame === entry.isFrame
    const count = entries.filter(
      other => isAlike(other) && (!entry.isFrame || other.where === entry.where),
    ).length
    if (count > 1) return { kind: 'doubled', about }
    const versions = this.sides.all.flatMap(side => [...side.values()].filter(isAlike))
    if (versions.length === 0) return { kind: 'written by nobody', about }
    const [known] = versions
    const fate = fates.find(({ id }) => id === known?.id)
    if (!fate) return { kind: 'revived', about }
    if (!fate.isDone.includes(entry.isDone)) return { kind: 'tick of another', about }
    if (fate.where && !fate.where.includes(entry.where)) return { kind: 'misplaced', about }
    return { kind: 'an old version', about }
  }

  private tooLittle(entries: readonly Entry[], fates: readonly Fate[]): Trouble | null {
    const needed = fates.filter(fate => fate.isNeeded && !canBeBlank(fate))
    const at = lonely(needed.length, entries.length, (one, entry) => {
      const fate = needed[one] as Fate
      return [fate, ...(fate.forms ?? [])].some(form => isFateOf(form, entries[entry] as Entry))
    })
    const fate = at === null ? undefined : needed[at]
    return fate ? { kind: 'lost', about: sayingOfFate(fate) } : null
  }

  // Two that nobody has moved stand as they stood, and what was put between them stays there.
  private disorder(entries: readonly Entry[], fates: readonly Fate[]): Trouble | null {
    const order = entries.flatMap(entry => {
      const own = fates.filter(fate => isFateOf(fate, entry))
      const ids = new Set(own.map(({ id }) => id))
      const [id] = ids
      const isIt = (each: Entry) => own.some(fate => isFateOf(fate, each))
      const isSure = id !== undefined && ids.size === 1 && entries.filter(isIt).length === 1
      return isSure && !entry.isFrame ? [id] : []
    })
    for (const [at, one] of order.entries()) {
      for (const other of order.slice(at + 1)) {
        const orders = this.sides.places.map(side => {
          const [first, second] = [side.get(one), side.get(other)]
          return first === undefined || second === undefined ? 0 : Math.sign(second - first)
        })
        const isAgreed = orders.includes(-1) && !orders.includes(1)
        if (isAgreed && this.isSettled([one, other], order, orders.slice(1).some(Boolean))) {
          return { kind: 'order', about: `${this.textOf(one)} before ${this.textOf(other)}` }
        }
      }
    }
    return null
  }

  private isSettled(
    ids: readonly [string, string],
    order: readonly string[],
    isSaidBySome: boolean,
  ): boolean {
    if (ids.some(id => this.sides.isPutElsewhere(id) || this.isWithMoved(id, order))) return false
    if (ids.some(id => this.sides.isTwin(this.sides.old.get(id)))) return false
    // Of what two have moved the place of one holds, and of a line torn apart that of either end.
    if (ids.some(id => this.sides.isMovedBySeveral(id) || this.sides.isTornApart(id))) return false
    // What one has deleted, and another has written in, comes back behind what stood before it.
    const frames = ids.flatMap(id =>
      this.sides.versionsOf(id).flatMap(entry => entry?.around ?? []),
    )
    if ([...ids, ...frames].some(id => this.sides.isDeleted(id))) return false
    // Below one of two equal entries, or the other.
    if (frames.some(id => this.sides.isTwin(this.sides.old.get(id)))) return false
    if (isSaidBySome && ids.every(id => this.sides.old.has(id)))
      return !this.isWished(ids[0], ids[1])
    const others = ids.flatMap(id =>
      this.sides.versionsOf(id).flatMap(entry => [...(entry?.around ?? []), entry?.endOf ?? '']),
    )
    return ![...ids, ...others].some(id => this.sides.isMoved(id))
  }

  // "a b c" made "b a c" here and "a c b" there can become "c b a": each stands before whatever
  // somebody has put it before.
  private isWished(one: string, other: string): boolean {
    const before = [one]
    for (const id of before) {
      for (const next of this.sides.old.keys()) {
        if (!before.includes(next) && this.isPutBefore(id, next)) before.push(next)
      }
    }
    return before.includes(other)
  }

  private isPutBefore(one: string, other: string): boolean {
    const isBefore = (places: ReadonlyMap<string, number>) => {
      const [first, second] = [places.get(one), places.get(other)]
      return first === undefined || second === undefined ? null : first < second
    }
    const [old, ...now] = this.sides.places.map(isBefore)
    return old === false && now.includes(true)
  }

  // What was put beside another part, or in its place, may go with that.
  private isWithMoved(id: string, order: readonly string[]): boolean {
    if (this.sides.old.has(id)) return false
    if (this.sides.isBesideReshaped(id)) return true
    const isLeft = (each: string) => this.sides.old.has(each) && !this.sides.isDeleted(each)
    const neighbours = (ids: readonly string[], of: string) => {
      const at = ids.indexOf(of)
      return [ids.slice(0, at).findLast(isLeft), ids.slice(at).find(isLeft)] as const
    }
    const [before, behind] = neighbours(order, id)
    const isWithin = (frame: string) =>
      before === frame ||
      this.sides.old.get(frame)?.isFrame ||
      this.sides.versionsOf(before ?? '').some(entry => entry?.around.includes(frame))
    return this.sides.now.some(side => {
      const around = side.get(id)?.around
      if (around === undefined) return false
      // Together with all that is new around it.
      const depth = around.findIndex(frame => !this.sides.old.has(frame))
      const whole = around[depth] ?? id
      const frame = (depth < 0 ? around : around.slice(0, depth)).join(' ')
      const siblings = [...side.values()].filter(entry => entry.around.join(' ') === frame)
      const [previous, next] = neighbours(
        siblings.map(entry => entry.id),
        whole,
      )
      const replaced = [...this.sides.old.values()].filter(
        entry => entry.around.join(' ') === frame && !side.has(entry.id),
      )
      const at = siblings.findIndex(entry => entry.id === whole)
      const isOld = (entry: Entry) => this.sides.old.has(entry.id)
      const beside = [siblings.slice(0, at).findLast(isOld), siblings.slice(at).find(isOld)]
      const isGone = (entry?: Entry) =>
        !!entry && this.sides.isDeleted(entry.id) && this.sides.isMoved(entry.id)
      return (
        beside.some(isGone) ||
        [previous, next].some(each => this.sides.isTwin(this.sides.old.get(each ?? ''))) ||
        (previous !== undefined && isWithin(previous)) ||
        (next !== undefined && behind === next) ||
        replaced.some(entry => this.sides.isMoved(entry.id))
      )
    })
  }

  private textOf(id: string): string {
    const entry = this.sides.versionsOf(id).find(each => each)
    return entry ? sayingOf(entry) : id
  }
}

// For each word all that it stands in.
function linesByWord(entries: Iterable<Entry>): Map<string, string[]> {
  const lines = new Map<string, string[]>()
  for (const entry of entries) {
    if (isCode(entry)) continue
    for (const word of sayingOf(entry).match(/\p{Script=Cyrillic}{3,}/gu) ?? []) {
      lines.set(word, [...(lines.get(word) ?? []), entry.id])
    }
  }
  return lines
}

function sum(numbers: readonly number[]): number {
  return numbers.reduce((all, number) => all + number, 0)
}
