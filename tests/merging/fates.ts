import { type Entry, isBlank, isCode, isSame, said, sayingOf } from './entries'
import { joinedLines } from './joined-lines'
import type { Side, Sides } from './sides'

// What may have become of a part.
export interface Fate {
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
  // It can stand there in any of these, too.
  forms?: readonly Fate[]
  // Whatever is said with these.
  words?: ReadonlySet<string>
}

export function fatesOf(sides: Sides): Fate[] {
  return new Fates(sides).all()
}

class Fates {
  constructor(private readonly sides: Sides) {}

  all(): Fate[] {
    const ids = new Set(this.sides.all.flatMap(side => [...side.keys()]))
    const fates = [...ids].flatMap(
      id =>
        this.inPieces(id) ??
        this.inEmptyLine(id) ??
        this.inOneSection(id) ??
        this.inTwoFrames(id) ??
        this.inSeveralForms(id) ??
        this.fateOf(id) ??
        [],
    )
    // Whatever stays keeps what it stands in.
    const staysIn = new Set(
      fates.flatMap(({ id }) => this.sides.now.flatMap(side => side.get(id)?.around ?? [])),
    )
    for (const { id } of fates) staysIn.add(id)
    const known = new Set(fates.map(({ id }) => id))
    // With all that was deleted together with that.
    const isKept = (id: string) => staysIn.has(id) || this.isDeletedWith(id, staysIn)
    const kept = [...ids].filter(id => !known.has(id) && isKept(id))
    return [...fates, ...kept.flatMap(id => this.fateOf(id, true) ?? []), ...this.listsLeft()]
  }

  // What stood below an entry is a list of its own once that has become a line.
  private listsLeft(): Fate[] {
    const entries = this.sides.now.flatMap(side => [...side.values()])
    const isLeft = ({ around, id, kind }: Entry) =>
      kind === 'item' &&
      this.sides.isDeleted(around.at(-1) ?? '') &&
      entries.some(entry => entry.around.at(-1) === id)
    const any = { where: null, isDone: [true, false], texts: {} }
    return entries
      .filter(isLeft)
      .map(({ id }) => ({ ...any, id, isNeeded: false, isFrame: true, isCode: false }))
  }

  private isDeletedWith(id: string, staysIn: ReadonlySet<string>): boolean {
    const around = this.sides.old.get(id)?.around ?? []
    return around.some(
      frame =>
        staysIn.has(frame) &&
        (this.sides.isDeleted(frame) ||
          this.sides.isEmptiedAndChanged(frame) ||
          this.isInTwoPlaces(frame)),
    )
  }

  private fateOf(id: string, isKept = false): Fate | null {
    const before = this.sides.old.get(id)
    const versions = this.sides.versionsOf(id)
    const here = versions.filter(entry => entry !== undefined)
    const first = here[0] ?? this.sides.joinedWith(id)
    if (!first) return null
    if (this.isCutAndChanged(id)) return this.pieceOf(first)
    const isDeleted = before !== undefined && here.length < versions.length
    const isChanged = here.some(entry => !before || !isSame(before, entry))
    // What stands in code is judged by itself.
    const isCodeBlock = first.where.endsWith('/code')
    const isTouched =
      this.sides.isMoved(id) ||
      isChanged ||
      isKept ||
      isCodeBlock ||
      this.isWrittenBelow(id) ||
      this.isReplacedByRest(before) ||
      this.hasOtherCells(before, here)
    if (isDeleted && !isTouched && !this.sides.isChangedWithin(id)) return null
    const changed = <Value>(read: (entry: Entry) => Value): Value[] => {
      const values = here.map(read)
      const others = before ? values.filter(value => value !== read(before)) : []
      return others.length > 0 ? others : values
    }
    const frames = new Set([before, ...here].flatMap(entry => entry?.around ?? []))
    const isLoose = [...frames].some(
      frame =>
        this.sides.isDeleted(frame) ||
        this.sides.lineAround(frame).size > 1 ||
        this.sides.isPutElsewhere(frame) ||
        this.sides.isInstead(frame) ||
        this.sides.isMadeByOthers(frame) ||
        // Below one of two equal entries, or the other.
        this.sides.isTwin(this.sides.old.get(frame)),
    )
    const isBesideOthers = this.sides.isBesideReshaped(id)
    // Of an entry that stands there twice either can have been put below another one.
    const line = [id, first.endOf ?? '', ...(first.joined ?? [])]
    const isTwin = line.some(each => this.sides.isTwin(this.sides.old.get(each)))
    const isTurned = [...frames].some(frame => this.sides.isTurned(frame))
    // What one has ticked isn't done where another has made something else of it.
    const isAnother = here.some(
      entry => before && shareLeft(before, entry) < 1 && hasNewWords(before, entry),
    )
    const places = changed(({ where }) => where)
    const turned = here
      .filter(({ where }) => places.includes(where))
      .flatMap(entry => this.placesOf(entry))
    const names = new Set([before, ...here].flatMap(entry => Object.keys(entry?.texts ?? {})))
    const textsIn = (name: string) => {
      const texts = textsOf(name, before, here)
      return this.sides.isTwin(before) ? [...texts, ...this.textsOfTwins(name, before)] : texts
    }
    return {
      id,
      isNeeded:
        !first.isFrame &&
        !this.sides.isTwin(before) &&
        (!isDeleted || here.some(entry => hasNewWords(before, entry))),
      where: isLoose || isBesideOthers || isTwin ? null : [...places, ...turned].flatMap(withBoxes),
      isDone:
        this.sides.isTwin(before) || isTurned || isBesideOthers || isAnother
          ? [true, false]
          : changed(({ isDone }) => isDone),
      texts: this.inOtherColumns(
        first,
        Object.fromEntries([...names].map(name => [name, textsIn(name)])),
      ),
      isFrame: first.isFrame,
      isCode: isCode(first),
    }
  }

  // Whoever puts a column in the place of one has given it another name. And of a row instead of another one
  // goes with a deleted column what that had there, too.
  private inOtherColumns({ around, id }: Entry, texts: Fate['texts']): Fate['texts'] {
    const table = around.at(-1) ?? ''
    const all = { ...texts }
    for (const [former, name] of this.sides.renamedIn(table)) {
      all[name] = [...(all[name] ?? ['', undefined]), ...(all[former] ?? [])]
      all[former] = [...(all[former] ?? []), undefined]
    }
    for (const [name, written] of Object.entries(all)) {
      if (!this.sides.isDeleted(`${table}/${name}`)) continue
      const isGone = !this.sides.old.has(id)
      // It comes back for what somebody has written in it. A row of which little else was left is a new one there.
      const before = this.sides.old.get(id)?.texts
      const isChanged = this.sides
        .versionsOf(id)
        .some(now =>
          Object.entries(now?.texts ?? {}).some(([each, text]) => text !== before?.[each]),
        )
      if (!isGone && isChanged) all[name] = [...written, '']
      const known = [...this.sides.old.values()].map(
        row => row.around.includes(table) && row.texts[name],
      )
      // It can have come back without that.
      if (isGone && written.every(text => known.includes(text)))
        all[name] = [...written, undefined, '']
    }
    return all
  }

  // The lists around it can have become others.
  private placesOf({ around, id }: Entry): string[] {
    return [...around, id].reduce<string[]>(
      (paths, part) =>
        paths.flatMap(path => this.sides.kindsOf(part).map(kind => `${path}/${kind}`)),
      [''],
    )
  }

  // Where one has deleted what two others changed, each of those can have put back his own. And where
  // something was moved too little can be left of what all three changed to know it. Of which next to nothing
  // is left, that is another line. Of two equal ones each can have deleted another one.
  private inSeveralForms(id: string): Fate[] | null {
    const versions = this.sides.versionsOf(id)
    const here = versions.filter(entry => entry !== undefined)
    const known = this.sides.old.get(id)
    if (here.length < 2 || !known) return null
    const isKept =
      here.length === versions.length &&
      (here.length < 3 || !this.sides.hasMoves) &&
      here.every(entry => shareLeft(known, entry) > 1 / 3 || isCorrected(known, entry)) &&
      !(
        this.sides.isTwin(known) &&
        this.sides.twinsOf(known).some(twin => this.sides.isDeleted(twin.id))
      )
    if (isKept) return null
    const isChanged = [id, ...known.around].some(
      each => this.sides.isChangedWithin(each) || here.some(entry => !isSame(known, entry)),
    )
    const fate = isChanged ? this.fateOf(id, true) : null
    const loose = { where: null, isDone: [true, false] }
    const names = Object.keys(fate?.texts ?? {})
    const formOf = (some: readonly Entry[]) =>
      Object.fromEntries(names.map(name => [name, textsOf(name, known, some)]))
    const pairs = here.length > 2 ? here.map((_, at) => here.toSpliced(at, 1)) : []
    if (!fate) return null
    const forms = [...here.map(entry => [entry]), ...pairs].map(some => {
      return { ...fate, ...loose, texts: formOf(some), isNeeded: false }
    })
    return [{ ...fate, ...loose, forms }, ...forms]
  }

  // What several have written in one that was empty stands there line by line, or row by row.
  private inEmptyLine(id: string): Fate[] | null {
    const before = this.sides.old.get(id)
    const written = this.sides.versionsOf(id).filter(entry => entry && !isBlank(entry))
    const versions = new Map(written.map(entry => [sayingOf(entry as Entry), entry as Entry]))
    const fate = before && versions.size > 1 && isBlank(before) ? this.fateOf(id) : null
    const textsOfVersion = ({ texts }: Entry) =>
      Object.fromEntries(
        Object.entries(texts).map(([name, text]) => [name, text ? [text] : ['', undefined]]),
      )
    return fate && [...versions.values()].map(entry => ({ ...fate, texts: textsOfVersion(entry) }))
  }

  // Of sections that several have put around the same lines one is made, with the titles of all.
  private inOneSection(id: string): Fate[] | null {
    const isNewSection = (entry: Entry) => entry.kind === 'section' && !this.sides.old.has(entry.id)
    const sections = this.sides.now.flatMap(side => [...side.values()].filter(isNewSection))
    const linesIn = (section: string) =>
      this.sides.now.flatMap(side =>
        [...side.values()].flatMap(line => (line.around.includes(section) ? line.id : [])),
      )
    const lines = new Set(linesIn(id))
    const same = sections.filter(section => linesIn(section.id).some(line => lines.has(line)))
    const fate = same.length > 1 && same.some(section => section.id === id) && this.fateOf(id)
    if (!fate) return null
    const titles = joinedLines('', same.map(sayingOf))
    return [fate.texts, { '': titles }].map(texts => ({ ...fate, texts, isNeeded: false }))
  }

  // Whoever moves a frame, or what stands beside it, and replaces all that is in it, has made another one.
  private inTwoFrames(id: string): Fate[] | null {
    const fate = this.isInTwoPlaces(id) ? this.fateOf(id, true) : null
    return fate?.isFrame ? this.sides.now.map(() => fate) : null
  }

  private isInTwoPlaces(frame: string): boolean {
    const { hasMoves, now } = this.sides
    return (hasMoves || now.length > 2) && this.sides.isFilledAnew(frame)
  }

  // Each can have written in another one of them.
  private textsOfTwins(name: string, entry: Entry): string[] {
    const old = entry.texts[name] ?? ''
    const versions = this.sides.twinsOf(entry).flatMap(({ id }) => this.sides.versionsOf(id))
    const texts = versions.flatMap(version => version?.texts[name] ?? [])
    const pairs = texts.flatMap(one => texts.map(other => [one, other]))
    const hands = this.sides.now.length
    const groups = hands > 2 ? pairs.flatMap(pair => texts.map(third => [...pair, third])) : pairs
    return groups.flatMap(group => joinedLines(old, group))
  }

  // Whoever deletes a row, and a column, and leaves or adds what the row would be without that, seems to have
  // left it.
  private isReplacedByRest(before: Entry | undefined): boolean {
    if (before?.kind !== 'row') return false
    const isRest = ({ around, texts }: Entry) =>
      around.at(-1) === before.around.at(-1) &&
      Object.keys(texts).length < Object.keys(before.texts).length &&
      Object.entries(texts).every(([name, text]) => before.texts[name] === text)
    return this.sides.now.some(side => !side.has(before.id) && [...side.values()].some(isRest))
  }

  // A row of a table that has got another column meanwhile.
  private hasOtherCells(before: Entry | undefined, here: readonly Entry[]): boolean {
    const namesOf = (entry: Entry) => Object.keys(entry.texts).sort().join()
    return before !== undefined && here.some(entry => namesOf(entry) !== namesOf(before))
  }

  // One has split it, and a second one, who may have meant either half, has changed it. Joined lines are split
  // again where another has put something between them.
  private isCutAndChanged(id: string): boolean {
    const line = [...this.lineOf(id)]
    const isChanged = (side: Side) =>
      line.some(each => {
        const [old, now] = [this.sides.old.get(each), side.get(each)]
        return old && now ? !isSame(old, now) : old !== now
      })
    const isJoined = line.filter(each => this.sides.old.has(each)).length > 1
    return line.length > 1 && (isJoined || this.sides.now.filter(isChanged).length > 1)
  }

  // Of two equal lines each can have cut another one.
  private lineOf(id: string): ReadonlySet<string> {
    const line = [...this.sides.lineAround(id)]
    const twins = line.flatMap(each => {
      const known = this.sides.old.get(each)
      return this.sides.isTwin(known) ? this.sides.twinsOf(known).map(twin => twin.id) : []
    })
    const lines = [id, ...twins].map(each => this.sides.lineAround(each))
    const isCut = lines.some(each => each.size > 1)
    return isCut ? new Set(lines.flatMap(each => [...each])) : new Set([id])
  }

  // Three can have made that many of two lines. Of which next to nothing is left, that is another one.
  private inPieces(id: string): Fate[] | null {
    if (this.sides.now.length < 3 || !this.isCutAndChanged(id)) return null
    const fate = this.fateOf(id)
    if (!fate?.words) return null
    const known = this.sides.old.get(id)
    const isOther = (entry: Entry | undefined) => known && entry && shareLeft(known, entry) <= 1 / 3
    const piece = this.sides.versionsOf(id).some(isOther) ? { ...fate, forms: [] } : fate
    return [piece, piece]
  }

  private pieceOf({ id, isFrame }: Entry): Fate {
    const line = this.lineOf(id)
    const pieces = this.sides.all.flatMap(side =>
      [...side.values()].filter(entry => line.has(entry.id)),
    )
    const words = new Set(pieces.flatMap(entry => sayingOf(entry).split(' ')))
    const isDone = [true, false]
    return { id, isFrame, isCode: false, isNeeded: false, where: null, isDone, texts: {}, words }
  }

  // The name of a column that one has deleted, and another has written in.
  private isWrittenBelow(id: string): boolean {
    const [table = '', name] = id.split('/')
    if (name === undefined) return false
    return this.sides.now.some(side =>
      [...side.values()].some(
        row =>
          row.around.includes(table) &&
          row.texts[name] &&
          row.texts[name] !== this.sides.old.get(row.id)?.texts[name],
      ),
    )
  }
}

export function isFateOf(fate: Fate, entry: Entry): boolean {
  if (fate.isFrame !== entry.isFrame) return false
  // Other lists have no boxes.
  if (entry.where.endsWith('/checklist/item') && !fate.isDone.includes(entry.isDone)) return false
  if (fate.where && !fate.where.includes(entry.where)) return false
  const { words } = fate
  if (words)
    return sayingOf(entry)
      .split(' ')
      .every(word => words.has(word))
  const names = new Set([...Object.keys(fate.texts), ...Object.keys(entry.texts)])
  return [...names].every(name => (fate.texts[name] ?? ['', undefined]).includes(entry.texts[name]))
}

export function isBlankFate(fate: Fate): boolean {
  return (
    !fate.isFrame &&
    !fate.words &&
    Object.values(fate.texts).every(texts => texts.every(text => !text))
  )
}

export function canBeBlank(fate: Fate): boolean {
  return Object.values(fate.texts).every(texts => texts.some(text => !text))
}

export function sayingOfFate({ texts }: Fate): string {
  return said(Object.entries(texts).map(([name, [text = '']]) => [name, text]))
}

function textsOf(name: string, before: Entry | undefined, here: readonly Entry[]) {
  const old = before?.texts[name]
  const texts = here.map(entry => entry.texts[name])
  const written = texts.filter(text => text !== undefined && text !== (old ?? ''))
  // Of a picture's widths one holds.
  if (name === 'width' && written.length > 0) return written
  if (written.length > 0) return joinedLines(old ?? '', written as string[])
  return texts.includes(undefined) && old !== undefined ? [undefined, old] : [old ?? '', undefined]
}

// What stands below an entry follows it where somebody makes boxes of the list.
function withBoxes(where: string): string[] {
  return [where, where.replace(/(?<=\/checklist\/item)(?:\/item)+$/, '')]
}

// By letters.
function shareLeft(before: Entry, now: Entry): number {
  const words = sayingOf(now).split(' ')
  const old = sayingOf(before).split(' ')
  const left = old.filter(word => words.includes(word))
  return (left.join('').length + 1) / (old.join('').length + 1)
}

// A row in which other figures stand now, and nothing else is gone.
function isCorrected(before: Entry, now: Entry): boolean {
  const isFigure = (text = '') => /^[\d:]+$/.test(text)
  return (
    before.kind === 'row' &&
    Object.entries(before.texts).every(
      ([name, text]) =>
        !text || text === now.texts[name] || (isFigure(text) && isFigure(now.texts[name])),
    )
  )
}

function hasNewWords(before: Entry | undefined, now: Entry): boolean {
  return Object.entries(now.texts).some(([name, text]) => {
    const known = (before?.texts[name] ?? '').split(' ')
    return text.split(' ').some(word => word !== '' && !known.includes(word))
  })
}
