import { type Entry, entriesOf } from './entries'
import { joinedLines } from './joined-lines'
import { lonely, staying } from './orders'
import type { Part } from './page'

export interface Trouble {
  kind: string
  about: string
}

// What may have become of a part.
interface Fate {
  id: string
  // Else it may be gone: one has deleted it who didn't know that another had moved it.
  isNeeded: boolean
  // Null: anywhere.
  where: readonly string[] | null
  isDone: readonly boolean[]
  // Undefined: its column is gone.
  texts: Readonly<Record<string, readonly (string | undefined)[]>>
  isFrame: boolean
  isCode: boolean
  // Whatever is said with these.
  words?: ReadonlySet<string>
}

type Side = ReadonlyMap<string, Entry>

// Whether a page holds what several have made of one, each thing once, and nothing else.
export class Verdict {
  private readonly old: Side
  private readonly now: readonly Side[]
  // Which of the old ones each has moved, or may have.
  private readonly moved: readonly ReadonlySet<string>[]
  private readonly fates: readonly Fate[]
  private readonly places: readonly ReadonlyMap<string, number>[]

  constructor(base: readonly Part[], pages: readonly (readonly Part[])[]) {
    this.old = byId(base)
    this.now = pages.map(byId)
    this.moved = this.now.map(side => movedIn(this.old, side))
    this.places = [this.old, ...this.now].map(
      side => new Map([...side.keys()].map((id, place) => [id, place])),
    )
    const ids = new Set([this.old, ...this.now].flatMap(side => [...side.keys()]))
    const fates = [...ids].flatMap(
      id => this.inEmptyLine(id) ?? this.inSeveralForms(id) ?? this.fateOf(id) ?? [],
    )
    // Whatever stays keeps what it stands in.
    const staysIn = new Set(
      fates.flatMap(({ id }) => this.now.flatMap(side => side.get(id)?.around ?? [])),
    )
    for (const { id } of fates) staysIn.add(id)
    const known = new Set(fates.map(({ id }) => id))
    // With all that was deleted together with that.
    const isKept = (id: string) => staysIn.has(id) || this.isDeletedWith(id, staysIn)
    const kept = [...ids].filter(id => !known.has(id) && isKept(id))
    this.fates = [...fates, ...kept.flatMap(id => this.fateOf(id, true) ?? [])]
  }

  private isDeletedWith(id: string, staysIn: ReadonlySet<string>): boolean {
    const around = this.old.get(id)?.around ?? []
    return around.some(frame => staysIn.has(frame) && this.isDeleted(frame))
  }

  private versionsOf(id: string): (Entry | undefined)[] {
    return this.now.map(side => side.get(id))
  }

  private fateOf(id: string, isKept = false): Fate | null {
    const before = this.old.get(id)
    const versions = this.versionsOf(id)
    const here = versions.filter(entry => entry !== undefined)
    const [first] = here
    if (!first) return null
    const isDeleted = before !== undefined && here.length < versions.length
    const isMoved = this.moved.some(ids => ids.has(id))
    const isChanged = here.some(entry => !before || !isSame(before, entry))
    // What stands in code is judged by itself.
    const isCodeBlock = first.where.endsWith('/code')
    const isTouched =
      isMoved ||
      isChanged ||
      isKept ||
      isCodeBlock ||
      this.isWrittenBelow(id) ||
      this.hasOtherCells(before, here)
    if (isDeleted && !isTouched && !this.isChangedWithin(id)) return null
    if (this.isSplitAndChanged(first.endOf ?? id)) return this.pieceOf(first)
    const changed = <Value>(read: (entry: Entry) => Value): Value[] => {
      const values = here.map(read)
      const others = before ? values.filter(value => value !== read(before)) : []
      return others.length > 0 ? others : values
    }
    const frames = new Set([before, ...here].flatMap(entry => entry?.around ?? []))
    const isLoose = [...frames].some(
      frame => (this.old.has(frame) && this.isDeleted(frame)) || this.isPutElsewhere(frame),
    )
    const names = new Set([before, ...here].flatMap(entry => Object.keys(entry?.texts ?? {})))
    const textsIn = (name: string) => {
      const texts = textsOf(name, before, here)
      return this.isTwin(before) ? [...texts, ...this.textsOfTwins(name, before)] : texts
    }
    return {
      id,
      isNeeded:
        !first.isFrame &&
        !this.isTwin(before) &&
        (!isDeleted || here.some(entry => hasNewWords(before, entry))),
      where: isLoose ? null : changed(({ where }) => where),
      isDone: this.isTwin(before) ? [true, false] : changed(({ isDone }) => isDone),
      texts: Object.fromEntries([...names].map(name => [name, textsIn(name)])),
      isFrame: first.isFrame,
      isCode: isCode(first),
    }
  }

  // Where one has deleted what two others changed, each of those can have put back his own.
  private inSeveralForms(id: string): Fate[] | null {
    const versions = this.versionsOf(id)
    const here = versions.filter(entry => entry !== undefined)
    const known = this.old.get(id)
    if (here.length < 2 || here.length === versions.length || !known) return null
    const isChanged = [id, ...known.around].some(
      each => this.isChangedWithin(each) || here.some(entry => !isSame(known, entry)),
    )
    const fate = isChanged ? this.fateOf(id, true) : null
    const loose = { isNeeded: false, where: null, isDone: [true, false] }
    const forms = [fate?.texts ?? {}, ...here.map(({ texts }) => optionsOf(texts))]
    return fate && forms.map(texts => ({ ...fate, ...loose, texts }))
  }

  // What several have written in one that was empty stands there line by line.
  private inEmptyLine(id: string): Fate[] | null {
    const before = this.old.get(id)
    const texts = this.versionsOf(id).flatMap(entry => entry?.texts[''] || [])
    const fate = before && new Set(texts).size > 1 && isBlank(before) ? this.fateOf(id) : null
    return fate && texts.map(text => ({ ...fate, texts: { '': [text] } }))
  }

  private isTwin(entry: Entry | undefined): entry is Entry {
    return entry !== undefined && !entry.isFrame && this.twinsOf(entry).length > 1
  }

  private twinsOf(entry: Entry): Entry[] {
    return [...this.old.values()].filter(other => sayingOf(other) === sayingOf(entry))
  }

  // Each can have written in another one of them.
  private textsOfTwins(name: string, entry: Entry): string[] {
    const old = entry.texts[name] ?? ''
    const versions = this.twinsOf(entry).flatMap(({ id }) => this.versionsOf(id))
    const texts = versions.flatMap(version => version?.texts[name] ?? [])
    return texts.flatMap(one => texts.flatMap(other => joinedLines(old, [one, other])))
  }

  private isDeleted(id: string): boolean {
    return this.now.some(side => !side.has(id))
  }

  // A row of a table that has got another column meanwhile.
  private hasOtherCells(before: Entry | undefined, here: readonly Entry[]): boolean {
    const namesOf = (entry: Entry) => Object.keys(entry.texts).sort().join()
    return before !== undefined && here.some(entry => namesOf(entry) !== namesOf(before))
  }

  private isChangedWithin(id: string): boolean {
    return this.sidesChanging(id).length > 0
  }

  private sidesChanging(id: string): Side[] {
    const within = (side: Side) =>
      [...side.values()]
        .filter(({ around }) => around.includes(id))
        .map(entry => `${entry.id} ${entry.isDone} ${sayingOf(entry)}`)
        .join('\n')
    const before = within(this.old)
    return this.now.filter(side => side.has(id) && within(side) !== before)
  }

  // By another one, who may have meant either half.
  private isSplitAndChanged(id: string): boolean {
    const isSplitIn = (side: Side) => [...side.values()].some(({ endOf }) => endOf === id)
    const old = this.old.get(id)
    const changed = this.now.filter(side => {
      const entry = side.get(id)
      return !entry || !old || !isSame(old, entry)
    })
    return changed.length > 1 && changed.some(isSplitIn)
  }

  private pieceOf({ endOf, id, isFrame }: Entry): Fate {
    const line = endOf ?? id
    const pieces = [this.old, ...this.now].flatMap(side =>
      [...side.values()].filter(entry => entry.id === line || entry.endOf === line),
    )
    const words = new Set(pieces.flatMap(entry => sayingOf(entry).split(' ')))
    const isDone = [true, false]
    return { id, isFrame, isCode: false, isNeeded: false, where: null, isDone, texts: {}, words }
  }

  // The name of a column that one has deleted, and another has written in.
  private isWrittenBelow(id: string): boolean {
    const [table = '', name] = id.split('/')
    if (name === undefined) return false
    return this.now.some(side =>
      [...side.values()].some(
        row =>
          row.around.includes(table) &&
          row.texts[name] &&
          row.texts[name] !== this.old.get(row.id)?.texts[name],
      ),
    )
  }

  on(merged: readonly Part[]): Trouble | null {
    const all = entriesOf(merged).filter(entry => !isBlank(entry))
    const entries = all.filter(entry => !isCode(entry))
    const twins = this.twins()
    const isTwin = (text: string) => twins.has(text)
    const singles = entries.filter(entry => !isTwin(sayingOf(entry)))
    const fates = this.fates.filter(
      fate => !isTwin(sayingOfFate(fate)) && !isBlankFate(fate) && !fate.isCode,
    )
    const [frames, lines] = [true, false].map(isFrame =>
      singles.filter(entry => entry.isFrame === isFrame),
    ) as [Entry[], Entry[]]
    return (
      this.troubleWithTwins(entries, twins) ??
      this.tooMuch(lines, fates) ??
      this.tooMuch(frames, fates) ??
      this.tooLittle(singles, fates) ??
      this.disorder(singles, fates) ??
      this.troubleInCode(all.filter(isCode))
    )
  }

  // Whether two have changed the same thing: nobody is surprised by a conflict then.
  isContested(): boolean {
    const changesOf = (id: string) => {
      const before = this.old.get(id)
      const texts = this.versionsOf(id).map(entry => (entry ? sayingOf(entry) : null))
      return texts.filter(text => !before || text !== sayingOf(before))
    }
    const ids = [...this.old.keys()]
    return (
      this.twins().size > 0 ||
      ids.some(id => changesOf(id).length > 1) ||
      ids.some(id => this.isDeleted(id) && (this.isMoved(id) || this.isChangedWithin(id))) ||
      ids.some(id => this.hasOtherColumns(id))
    )
  }

  // While somebody else changed something in that table.
  private hasOtherColumns(table: string): boolean {
    const namesIn = (side: Side) => [...side.keys()].filter(id => id.startsWith(`${table}/`)).join()
    const isChanged = this.now.map(side => namesIn(side) !== namesIn(this.old))
    return isChanged.includes(true) && this.sidesChanging(table).length > 1
  }

  // What stands somewhere twice, or was written by two: which is which nobody can tell.
  private twins(): Set<string> {
    const idsOf = new Map<string, Set<string>>()
    for (const side of [this.old, ...this.now]) {
      for (const entry of side.values()) {
        if (entry.isFrame || isBlank(entry) || isCode(entry)) continue
        const text = sayingOf(entry)
        idsOf.set(text, (idsOf.get(text) ?? new Set()).add(entry.id))
      }
    }
    return new Set([...idsOf].filter(([, ids]) => ids.size > 1).map(([text]) => text))
  }

  private troubleWithTwins(entries: readonly Entry[], twins: ReadonlySet<string>): Trouble | null {
    for (const text of twins) {
      const countIn = (side: Iterable<Entry>) =>
        [...side].filter(entry => sayingOf(entry) === text).length
      const before = countIn(this.old.values())
      const changes = this.now.map(side => countIn(side.values()) - before)
      const [more, less] = [changes.filter(by => by > 0), changes.filter(by => by < 0)]
      const fates = this.fates.filter(fate => sayingOfFate(fate) === text)
      const needed = fates.filter(({ id, isNeeded }) => isNeeded && this.old.has(id)).length
      // Both can have written the same.
      const written = this.now.map(
        side => fates.filter(({ id }) => !this.old.has(id) && side.has(id)).length,
      )
      const least = Math.min(
        needed + Math.max(...written),
        before + Math.max(0, ...more) + sum(less),
      )
      const isMoved = fates.some(({ id }) => this.moved.some(ids => ids.has(id)))
      const gone = isMoved ? 0 : Math.min(0, ...less)
      const most = Math.max(fates.length, before + sum(more) + gone)
      const count = countIn(entries)
      if (count < least)
        return { kind: 'lost', about: `${text}, which stands there ${count} times` }
      if (count > most)
        return { kind: 'doubled', about: `${text}, which stands there ${count} times` }
    }
    return null
  }

  // Of two lines of code nobody can tell whether one was made of the other. So it goes by the words
  // that stand there once.
  private troubleInCode(lines: readonly Entry[]): Trouble | null {
    const wordsOf = (text: string): string[] => text.match(/\p{Script=Cyrillic}+/gu) ?? []
    const countIn = (entries: Iterable<Entry>) => {
      const counts = new Map<string, number>()
      for (const entry of entries) {
        if (!isCode(entry)) continue
        for (const word of wordsOf(sayingOf(entry))) counts.set(word, (counts.get(word) ?? 0) + 1)
      }
      return counts
    }
    const versions = [this.old, ...this.now].map(side => countIn(side.values()))
    const merged = countIn(lines)
    const fates = this.fates.filter(fate => fate.isCode)
    const saysWord = ({ texts }: Fate, word: string) => {
      const words = (texts[''] ?? []).flatMap<string>(text => wordsOf(text ?? ''))
      return words.length === 0 || words.includes(word)
    }
    for (const word of new Set(versions.flatMap(counts => [...counts.keys()]))) {
      const count = merged.get(word) ?? 0
      const [before = 0, ...now] = versions.map(counts => counts.get(word) ?? 0)
      if (Math.max(before, ...now) > 1 || (before === 0 && sum(now) > 1)) continue
      const isNeeded = before === 0 || !now.includes(0)
      if (count > 1) return { kind: 'doubled', about: word }
      if (count === 0 && isNeeded) return { kind: 'lost', about: word }
      if (count === 1 && !fates.some(fate => saysWord(fate, word))) {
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
    const versions = [this.old, ...this.now].flatMap(side => [...side.values()].filter(isAlike))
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
    const at = lonely(needed.length, entries.length, (fate, entry) =>
      isFateOf(needed[fate] as Fate, entries[entry] as Entry),
    )
    const fate = at === null ? undefined : needed[at]
    return fate ? { kind: 'lost', about: sayingOfFate(fate) } : null
  }

  // Two that nobody has moved stand as they stood, and what was put between them stays there.
  private disorder(entries: readonly Entry[], fates: readonly Fate[]): Trouble | null {
    const order = entries.flatMap(entry => {
      const own = fates.filter(fate => isFateOf(fate, entry))
      const [fate] = own
      const isSure =
        fate && own.length === 1 && entries.filter(each => isFateOf(fate, each)).length === 1
      return isSure && !entry.isFrame ? [fate.id] : []
    })
    for (const [at, one] of order.entries()) {
      for (const other of order.slice(at + 1)) {
        const orders = this.places.map(side => {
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
    if (ids.some(id => this.isPutElsewhere(id) || this.isWithMoved(id, order))) return false
    if (ids.some(id => this.isTwin(this.old.get(id)))) return false
    if (ids.some(id => this.isGone(id))) return false
    if (isSaidBySome && ids.every(id => this.old.has(id))) return !this.isWished(ids[0], ids[1])
    const others = ids.flatMap(id =>
      this.versionsOf(id).flatMap(entry => [...(entry?.around ?? []), entry?.endOf ?? '']),
    )
    return ![...ids, ...others].some(id => this.isMoved(id))
  }

  private isGone(id: string): boolean {
    return this.old.has(id) && this.isDeleted(id)
  }

  // "a b c" made "b a c" here and "a c b" there can become "c b a": each stands before whatever
  // somebody has put it before.
  private isWished(one: string, other: string): boolean {
    const before = [one]
    for (const id of before) {
      for (const next of this.old.keys()) {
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
    const [old, ...now] = this.places.map(isBefore)
    return old === false && now.includes(true)
  }

  private isMoved(id: string | undefined): boolean {
    return id !== undefined && this.moved.some(moved => moved.has(id))
  }

  // What was put beside another part, or in its place, may go with that.
  private isWithMoved(id: string, order: readonly string[]): boolean {
    if (this.old.has(id)) return false
    const isOld = (each: string) => this.old.has(each)
    const neighbours = (ids: readonly string[]) => {
      const at = ids.indexOf(id)
      return [ids.slice(0, at).findLast(isOld), ids.slice(at).find(isOld)] as const
    }
    const [before, behind] = neighbours(order)
    const isWithin = (frame: string) =>
      before === frame ||
      this.old.get(frame)?.isFrame ||
      !!this.old.get(before ?? '')?.around.includes(frame)
    return this.now.some(side => {
      const frame = side.get(id)?.around.join(' ')
      if (frame === undefined) return false
      const siblings = [...side.values()].filter(({ around }) => around.join(' ') === frame)
      const [previous, next] = neighbours(siblings.map(entry => entry.id))
      const replaced = [...this.old.values()].filter(
        entry => entry.around.join(' ') === frame && !side.has(entry.id),
      )
      return (
        (previous !== undefined && this.isMoved(previous) && isWithin(previous)) ||
        (next !== undefined && this.isMoved(next) && behind === next) ||
        replaced.some(entry => this.isMoved(entry.id))
      )
    })
  }

  private isPutElsewhere(id: string): boolean {
    const frames = [this.old, ...this.now].flatMap(side => side.get(id)?.around.join(' ') ?? [])
    return new Set(frames).size > 1
  }

  private textOf(id: string): string {
    const entry = this.versionsOf(id).find(each => each)
    return entry ? sayingOf(entry) : id
  }
}

// Within what it stood in, or out of that.
function movedIn(old: Side, now: Side): ReadonlySet<string> {
  const frameOf = (entry: Entry | undefined) => entry?.around.at(-1) ?? ''
  const rows = new Map<string, string[]>()
  const moved = new Set<string>()
  for (const [id, entry] of old) {
    const frame = frameOf(entry)
    if (now.has(id) && frameOf(now.get(id)) !== frame) moved.add(id)
    else if (now.has(id)) rows.set(frame, [...(rows.get(frame) ?? []), id])
  }
  const order = [...now.keys()]
  for (const row of rows.values()) {
    const left = staying(row, order)
    for (const id of row) if (!left.has(id)) moved.add(id)
  }
  return moved
}

function byId(page: readonly Part[]): Side {
  return new Map(entriesOf(page).map(entry => [entry.id, entry]))
}

function textsOf(name: string, before: Entry | undefined, here: readonly Entry[]) {
  const old = before?.texts[name]
  const texts = here.map(entry => entry.texts[name])
  const written = texts.filter(text => text !== undefined && text !== (old ?? ''))
  if (written.length > 0) return joinedLines(old ?? '', written as string[])
  return texts.includes(undefined) && old !== undefined ? [undefined, old] : [old ?? '', undefined]
}

function optionsOf(texts: Entry['texts']): Fate['texts'] {
  return Object.fromEntries(Object.entries(texts).map(([name, text]) => [name, [text]]))
}

function isFateOf(fate: Fate, entry: Entry): boolean {
  if (fate.isFrame !== entry.isFrame || !fate.isDone.includes(entry.isDone)) return false
  if (fate.where && !fate.where.includes(entry.where)) return false
  const { words } = fate
  if (words)
    return sayingOf(entry)
      .split(' ')
      .every(word => words.has(word))
  const names = new Set([...Object.keys(fate.texts), ...Object.keys(entry.texts)])
  return [...names].every(name => (fate.texts[name] ?? ['', undefined]).includes(entry.texts[name]))
}

function isCode({ where }: Entry): boolean {
  return where.endsWith('/line')
}

function isSame(one: Entry, other: Entry): boolean {
  return (
    one.where === other.where && one.isDone === other.isDone && sayingOf(one) === sayingOf(other)
  )
}

function sayingOf({ texts }: Entry): string {
  return said(Object.entries(texts))
}

function sayingOfFate({ texts }: Fate): string {
  return said(Object.entries(texts).map(([name, [text = '']]) => [name, text]))
}

function said(texts: readonly [string, string][]): string {
  return texts
    .toSorted(([one], [other]) => (one < other ? -1 : 1))
    .map(([, text]) => text)
    .filter(Boolean)
    .join(' | ')
}

function isBlank(entry: Entry): boolean {
  return !entry.isFrame && Object.values(entry.texts).every(text => text === '')
}

function isBlankFate(fate: Fate): boolean {
  return (
    !fate.isFrame &&
    !fate.words &&
    Object.values(fate.texts).every(texts => texts.every(text => !text))
  )
}

function canBeBlank(fate: Fate): boolean {
  return Object.values(fate.texts).every(texts => texts.some(text => !text))
}

function hasNewWords(before: Entry | undefined, now: Entry): boolean {
  return Object.entries(now.texts).some(([name, text]) => {
    const known = (before?.texts[name] ?? '').split(' ')
    return text.split(' ').some(word => word !== '' && !known.includes(word))
  })
}

function sum(numbers: readonly number[]): number {
  return numbers.reduce((all, number) => all + number, 0)
}
