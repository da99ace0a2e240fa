import { isList, TOP } from './changes'
import { type Entry, entriesOf, isBlank, isCode, isSame, sayingOf } from './entries'
import { staying } from './orders'
import type { Part } from './page'

export type Side = ReadonlyMap<string, Entry>

// What several have made of one page.
export class Sides {
  readonly old: Side
  readonly now: readonly Side[]
  // Which of the old ones each has moved, or may have.
  private readonly moved: readonly ReadonlySet<string>[]
  readonly places: readonly ReadonlyMap<string, number>[]
  // Lines that were split or joined, with the others that they were or are.
  private readonly cut: readonly string[][]

  constructor(base: readonly Part[], pages: readonly (readonly Part[])[]) {
    this.old = byId(base)
    this.now = pages.map(byId)
    this.moved = this.now.map(side => movedIn(this.old, side))
    this.cut = this.all
      .flatMap(side => [...side.values()])
      .map(({ endOf, id, joined = [] }) => [id, ...joined, ...(endOf ? [endOf] : [])])
      .filter(ids => ids.length > 1)
    this.places = this.all.map(side => new Map([...side.keys()].map((id, place) => [id, place])))
  }

  get all(): readonly Side[] {
    return [this.old, ...this.now]
  }

  versionsOf(id: string): (Entry | undefined)[] {
    return this.now.map(side => side.get(id))
  }

  isDeleted(id: string): boolean {
    return this.old.has(id) && this.now.some(side => !side.has(id))
  }

  get hasMoves(): boolean {
    return this.moved.some(ids => ids.size > 0)
  }

  isMoved(id: string): boolean {
    return this.moved.some(moved => moved.has(id))
  }

  isMovedBySeveral(id: string): boolean {
    return this.moved.filter(moved => moved.has(id)).length > 1
  }

  // All that was one line somewhere, or is one now.
  lineAround(id: string): ReadonlySet<string> {
    const line = new Set([id])
    for (const known of line) {
      for (const ids of this.cut) if (ids.includes(known)) for (const each of ids) line.add(each)
    }
    return line
  }

  // What one has made of it, and another has deleted.
  joinedWith(id: string): Entry | undefined {
    const entries = this.now.flatMap(side => [...side.values()])
    return entries.find(({ joined = [] }) => joined.includes(id))
  }

  // Somebody has split it, and put something between its ends.
  isTornApart(id: string): boolean {
    return this.now.some(side => {
      const ids = [...side.values()].map(entry => (entry.endOf === id ? id : entry.id))
      const ends = ids.filter(each => each === id)
      return ids.lastIndexOf(id) - ids.indexOf(id) > Math.max(0, ends.length - 1)
    })
  }

  isPutElsewhere(id: string): boolean {
    const frames = this.all.flatMap(side => side.get(id)?.around.join(' ') ?? [])
    return new Set(frames).size > 1
  }

  // More than one where several have turned it into others.
  kindsOf(id: string): string[] {
    const old = this.old.get(id)?.kind
    const kinds = new Set(this.versionsOf(id).flatMap(entry => entry?.kind ?? []))
    return kinds.size > 1 ? [...kinds].filter(kind => kind !== old) : [...kinds]
  }

  isTurned(id: string): boolean {
    return new Set(this.all.flatMap(side => side.get(id)?.kind ?? [])).size > 1
  }

  // Somebody has put a frame around a line that stands beside it, taken one away there, or made a heading.
  isBesideReshaped(id: string): boolean {
    const frames = this.now.flatMap(side => side.get(id)?.around.at(-1) ?? [TOP])
    return [...this.old.values()].some(
      old => frames.includes(old.around.at(-1) ?? TOP) && this.isReshaped(old),
    )
  }

  private isReshaped({ around, id, isFrame }: Entry): boolean {
    if (!isFrame && this.isTurned(id)) return true
    return this.now.some(side => {
      const now = side.get(id)?.around
      return (
        now?.some(frame => !this.old.has(frame)) || (now && around.some(frame => !side.has(frame)))
      )
    })
  }

  // A new list instead of one counts as that.
  isInstead(frame: string): boolean {
    const isSameKind = (old: Entry, now?: Entry) =>
      old.isFrame && (old.kind === now?.kind || (!!now && isList(old) && isList(now)))
    return (
      !this.old.has(frame) &&
      this.now.some(side =>
        [...this.old.values()].some(old => isSameKind(old, side.get(frame)) && !side.has(old.id)),
      )
    )
  }

  // Of what stands in it another one has made another list.
  isMadeByOthers(frame: string): boolean {
    const isNew = (id: string) => !this.old.has(id)
    return (
      isNew(frame) &&
      [...this.old.keys()].some(id => {
        const frames = this.now.flatMap(side => side.get(id)?.around.find(isNew) ?? [])
        return frames.includes(frame) && new Set(frames).size > 1
      })
    )
  }

  isWrittenIn(old: Entry): boolean {
    return this.versionsOf(old.id).some(now => now && !isSame(old, now))
  }

  // Or two have left other things in it.
  isFilledAnew(frame: string): boolean {
    const idsIn = (side: Side) =>
      [...side.values()].flatMap(entry =>
        entry.around.includes(frame) && /[\p{L}\p{N}]/u.test(sayingOf(entry)) ? entry.id : [],
      )
    const contents = this.all.filter(side => side.has(frame)).map(idsIn)
    return contents.some((ids, at) =>
      contents.slice(0, at).some(others => !ids.some(id => others.includes(id))),
    )
  }

  // One has deleted all that stood below an entry, and another has written there.
  isEmptiedAndChanged(id: string): boolean {
    const isEmpty = (side: Side) => ![...side.values()].some(({ around }) => around.includes(id))
    return this.now.some(side => side.has(id) && isEmpty(side)) && this.sidesChanging(id).length > 1
  }

  isChangedWithin(id: string): boolean {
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

  isTwin(entry: Entry | undefined): entry is Entry {
    return entry !== undefined && !entry.isFrame && this.twinsOf(entry).length > 1
  }

  twinsOf(entry: Entry): Entry[] {
    return [...this.old.values()].filter(other => sayingOf(other) === sayingOf(entry))
  }

  // What stands somewhere twice, or was written by two: which is which nobody can tell. A line that somebody
  // has split is still one.
  twins(): Set<string> {
    const idsOf = new Map<string, Set<string>>()
    for (const [hand, side] of this.all.entries()) {
      for (const entry of side.values()) {
        if (entry.isFrame || isBlank(entry) || isCode(entry)) continue
        const text = sayingOf(entry)
        const id = entry.endOf ?? entry.id
        // Columns are known by their names: each can have put in one of its own.
        const own = this.old.has(id) ? id : `${hand} ${id}`
        idsOf.set(text, (idsOf.get(text) ?? new Set()).add(own))
      }
    }
    return new Set([...idsOf].filter(([, ids]) => ids.size > 1).map(([text]) => text))
  }

  // Whether two have changed the same thing: nobody is surprised by a conflict then.
  isContested(): boolean {
    const changesOf = (id: string) => {
      const before = this.old.get(id)
      return this.versionsOf(id).filter(entry => !before || !entry || !isSame(before, entry))
    }
    const ids = [...this.old.keys()]
    return (
      this.twins().size > 0 ||
      ids.some(id => changesOf(id).length > 1) ||
      ids.some(id => this.isDeleted(id) && (this.isMoved(id) || this.isChangedWithin(id))) ||
      ids.some(id => this.hasOtherColumns(id)) ||
      // Git would ask, too.
      ids.some(id => this.old.get(id)?.kind === 'code' && this.sidesChanging(id).length > 1)
    )
  }

  // The old name of a column, and the one that somebody has put in its place.
  renamedIn(table: string): [former: string, now: string][] {
    const namesIn = (side: Side) =>
      [...side.keys()].flatMap(id => (id.startsWith(`${table}/`) ? id.slice(table.length + 1) : []))
    const before = namesIn(this.old)
    return this.now.flatMap(side => {
      const names = namesIn(side)
      const isOther = (name: string, at: number) =>
        names.length === before.length && !names.includes(name) && !before.includes(names[at]!)
      return before.flatMap((name, at) =>
        isOther(name, at) ? [[name, names[at]!] as [string, string]] : [],
      )
    })
  }

  // While somebody else changed something in that table.
  private hasOtherColumns(table: string): boolean {
    const namesIn = (side: Side) => [...side.keys()].filter(id => id.startsWith(`${table}/`)).join()
    const isChanged = this.now.map(side => namesIn(side) !== namesIn(this.old))
    return isChanged.includes(true) && this.sidesChanging(table).length > 1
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
