import { groupedBy } from '../lists/grouped-by'
import { longDifferences } from '../lists/long-differences'
import { shareOfEnds } from '../text/common-ends'
import { MAX_CELLS, Unmergeable } from './merge-sequences'
import type { PagePart } from './page-part'
import { PartMap } from './part-map'

// One can have put a line where the other had deleted one, and the other has heard of that since: in his text
// the old line seems to have become the new one, were it not for the text that holds both.
export function heirsIn(
  old: PagePart,
  one: PagePart,
  other: PagePart,
  older: readonly PagePart[] = [],
): [Heirs, Heirs] {
  const [mine, theirs] = [new Heirs(old, one, older), new Heirs(old, other, older)]
  const others = theirs.changedLines()
  const unclear = [...mine.changedLines()].filter(
    line => others.has(line) && mine.guesses.get(line) !== theirs.guesses.get(line),
  )
  if (unclear.length === 0) return [mine, theirs]
  const before = new Set(linesIn(old.html))
  const lines = new Set(unclear.filter(line => !before.has(line)))
  if (lines.size === 0) return [mine, theirs]
  const isNew = ({ html, kids, kind }: PagePart) =>
    lines.has(kind === 'li' ? (kids[0]?.html ?? '') : html)
  return [new Heirs(old, one, older, isNew), new Heirs(old, other, older, isNew)]
}

export function linesIn(html: string): readonly string[] {
  return html.match(/<(p|h[1-6])\b.*?<\/\1>/gs) ?? []
}

// What one text of a page has made of each part of the text that it went on from. A part has one heir at
// most, and is that of one at most: so whatever is put together by them stands there once.
export class Heirs {
  // What went from one list, frame or cell to another.
  readonly moved: PagePart[] = []
  private readonly heirs = new Counterparts()
  private readonly origins = new Counterparts()
  private readonly gone: PagePart[] = []
  private readonly come: PagePart[] = []
  private readonly left = new PartMap<boolean>()
  private lost: readonly PagePart[] | undefined
  private added: readonly PagePart[] | undefined

  // Of which old one each changed line seems to be made.
  readonly guesses = new Map<string, PagePart>()

  constructor(
    old: PagePart,
    now: PagePart,
    // Lines that stood there before the old text, and were changed in that.
    private readonly older: readonly PagePart[] = [],
    private readonly isNew: (part: PagePart) => boolean = () => false,
  ) {
    this.match(old, now)
    if (this.gone.length === 0 || this.come.length === 0) return
    // A sum or a day stands in many cells: it goes nowhere without its row.
    const gone = withAllInThem(this.gone).filter(({ parent }) => !isCell(parent))
    this.followMoves(gone, withAllInThem(this.come))
  }

  // Null: it is gone.
  heirOf(old: PagePart): PagePart | null {
    return this.heirs.of(old)
  }

  // Null: it is new.
  originOf(now: PagePart): PagePart | null {
    return this.origins.of(now)
  }

  // Though the list or frame itself can be gone.
  hasMostOf(frame: PagePart): boolean {
    let isLeft = this.left.get(frame)
    if (isLeft === undefined) {
      const kids = frame.kids.filter(kid => [kid, ...kid.kids].some(part => this.heirOf(part)))
      isLeft = kids.length * 2 > frame.kids.length
      this.left.set(frame, isLeft)
    }
    return isLeft
  }

  get lostLines(): readonly PagePart[] {
    this.lost ??= firstLines(this.gone, part => !this.heirOf(part))
    return this.lost
  }

  get newLines(): readonly PagePart[] {
    this.added ??= firstLines(this.come, part => !this.originOf(part))
    return this.added
  }

  // With all that the old text may not have.
  changedLines(): ReadonlySet<string> {
    return new Set([...this.guesses.keys(), ...this.come.flatMap(({ html }) => linesIn(html))])
  }

  private match(old: PagePart, now: PagePart): void {
    this.heirs.set(old, now)
    this.origins.set(now, old)
    if (old.html === now.html) return
    if (now.kind === 'line') this.guesses.set(now.html, old)
    if (!old.flows || !now.flows) {
      if (old.kids.length === now.kids.length) {
        for (const [place, kid] of old.kids.entries()) this.match(kid, now.kids[place]!)
      } else {
        for (const kid of old.kids) this.gone.push(kid)
        for (const kid of now.kids) this.come.push(kid)
      }
      return
    }
    const kids = old.kids.filter(kid => !this.heirs.has(kid))
    const kidsNow = now.kids.filter(kid => !this.origins.has(kid))
    const keep = (kid: PagePart, heir: PagePart) => this.match(kid, heir)
    const { gone, come, pairs } = new Kinship(kids, kidsNow, keep, this.older, this.isNew)
    for (const [kid, heir] of pairs) this.match(kid, heir)
    for (const part of gone) this.gone.push(part)
    for (const part of come) this.come.push(part)
  }

  // What is gone from its place can stand in a list or frame that was made for it, say.
  private followMoves(gone: readonly PagePart[], come: readonly PagePart[]): void {
    const follow = (findPairs: (old: PagePart[], now: PagePart[]) => Iterable<Pair>) => {
      const left = gone.filter(part => !this.heirOf(part))
      const found = come.filter(part => !this.originOf(part))
      for (const [old, now] of findPairs(left, found)) {
        if (this.heirOf(old) || this.originOf(now)) continue
        this.moved.push(old)
        this.match(old, now)
      }
    }
    follow(sameAmong)
    // "хлеб" hasn't become "забрать хлеб и рис в магазине" in another list.
    const isWhole = ([old, now]: Pair) => shareKept(now, old) > 1 / 3
    const isBeside = (old: PagePart, now: PagePart) => this.isBesideMoved(old, now)
    follow((old, now) =>
      nearestAmong(old, now, isBeside).filter(
        pair => (isBeside(...pair) || isWhole(pair)) && !this.isNew(pair[1]),
      ),
    )
    follow((old, now) => this.framesOfMoved(old, now))
  }

  // A list or frame is where something of it has gone, and a table where its rows have.
  private *framesOfMoved(old: readonly PagePart[], now: readonly PagePart[]): Iterable<Pair> {
    const found = new Set(now)
    for (const frame of old.filter(isFrame)) {
      const kidsOf = ({ kids, kind }: PagePart) => (kind === 'table' ? (kids[0]?.kids ?? []) : kids)
      const frames = kidsOf(frame).flatMap(kid => {
        const around = this.heirOf(kid)?.parent
        return (around?.kind === 'tbody' ? around.parent : around) ?? []
      })
      const heir = frames.find(each => each.kind === frame.kind && found.has(each))
      if (heir) yield [frame, heir]
    }
  }

  // A neighbour of it has gone there, too: "чай" is "купить чай" in the list that was made of "сыр" and "чай".
  private isBesideMoved(old: PagePart, now: PagePart): boolean {
    return [-1, 1].some(step => {
      const [neighbour, heir] = [besideOf(old, step), besideOf(now, step)]
      return !!neighbour && !!heir && this.heirOf(neighbour) === heir
    })
  }
}

// Of entries the lines count: one can have made paragraphs of them.
function besideOf(part: PagePart, step: number): PagePart | undefined {
  const isOfEntry = part.parent?.kind === 'li' && part.place === 0
  const { parent, place } = isOfEntry ? part.parent! : part
  const next = parent?.kids[place + step]
  return next?.kind === 'li' ? next.kids[0] : next
}

// What parts of the one text are in the other.
class Counterparts extends PartMap<PagePart> {
  // Where a list is as it was, so is all that stands in it.
  private readonly unchanged = new Map<PagePart, PagePart>()

  of(part: PagePart): PagePart | null {
    const { parent, place } = part
    const known = this.get(part)
    if (known || !parent) return known ?? null
    let same = this.unchanged.get(parent) ?? null
    if (!same) {
      same = this.of(parent)
      if (same?.html !== parent.html) return null
      this.unchanged.set(parent, same)
    }
    return same.kids[place] ?? null
  }
}

// Also when a heading became an entry.
function sayingOf({ content, html, kind }: PagePart): string {
  return kind === 'line' ? content : html
}

// Where there are very many nobody has split or joined a line.
const MAX_LINES = 50

function firstLines(
  parts: readonly PagePart[],
  isLoose: (part: PagePart) => boolean,
): readonly PagePart[] {
  const lines: PagePart[] = []
  for (const part of parts) {
    const isLine = (each: PagePart) => each.kind === 'line' && !each.isBlank && isLoose(each)
    if (lines.length < MAX_LINES) lines.push(...[part, ...allIn([part])].filter(isLine))
  }
  return lines.slice(0, MAX_LINES)
}

export function allIn(parts: readonly PagePart[]): PagePart[] {
  return parts.flatMap(({ kids }) => [...kids, ...allIn(kids)])
}

// Of a row the cells stay in their places.
function withAllInThem(parts: readonly PagePart[]): PagePart[] {
  return parts.flatMap(part => {
    if (part.isEmptyRow) return []
    const kids = withAllInThem(part.kids)
    return part.parent?.flows && part.words.length > 0 ? [part, ...kids] : kids
  })
}

// What each has put into a list or frame without knowing of the other, and is the same: both can have it from
// a third one. Where it is only alike, it stands there twice, unless it is a list or frame itself.
export function twinsAmong(
  one: readonly PagePart[],
  other: readonly PagePart[],
  isOfSame: (one: PagePart, other: PagePart) => boolean = () => false,
): Pair[] {
  const pairs = [...sameAmong(one, other), ...nearestAmong(one, other, () => false)]
  const taken = new Set<PagePart>()
  return pairs.filter(pair => {
    const [mine, theirs] = pair
    const isSame =
      sayingOf(mine) === sayingOf(theirs) ||
      isSameFrame(mine, theirs, isOfSame) ||
      isSameEntry(mine, theirs)
    if (!isSame || pair.some(part => taken.has(part) || part.words.length === 0)) return false
    for (const part of pair) taken.add(part)
    return true
  })
}

export function isCell(part: PagePart | null): boolean {
  return part?.kind === 'td' || part?.kind === 'th'
}

function isSameFrame(
  one: PagePart,
  other: PagePart,
  isOfSame: (one: PagePart, other: PagePart) => boolean,
): boolean {
  const holdsOthers = isFrame(one) && [one, ...one.kids].some(part => part.flows)
  const shares = [shareKept(one, other), shareKept(other, one)]
  // One has made a list of some lines of which the other has made a longer one.
  const isWithin = one.kind === 'list' && Math.max(...shares) === 1 && isOfSame(one, other)
  // Lists of "хлеб" and "молоко", and of "хлеб" and "сметана", are one.
  if (!holdsOthers || (Math.min(...shares) <= 1 / 3 && !isWithin)) return false
  // Two days can have sections with the same lines.
  const [title, otherTitle] = [one, other].map(({ flows, kids }) => (flows ? undefined : kids[0]))
  const isTitled = title && otherTitle && !title.flows && title.words.length > 0
  return !isTitled || shareKept(title, otherTitle) > 0
}

// Below which each has put something else.
function isSameEntry(one: PagePart, other: PagePart): boolean {
  return one.kind === 'li' && one.kids[0]?.html === other.kids[0]?.html
}

export function isFrame({ kind }: PagePart): boolean {
  return !['line', 'li', 'tr'].includes(kind)
}

export type Pair = readonly [old: PagePart, now: PagePart]

// What was made of which in one list or frame. Whatever is found first is taken, so the surest comes first.
class Kinship {
  readonly pairs: Pair[] = []
  gone: PagePart[] = []
  come: PagePart[] = []
  // Between which parts that are as they were.
  private readonly gaps = new Map<PagePart, number>()

  constructor(
    old: readonly PagePart[],
    now: readonly PagePart[],
    private readonly keep: (old: PagePart, now: PagePart) => void,
    older: readonly PagePart[],
    isNew: (line: PagePart) => boolean,
  ) {
    // Of two lines "купить хлеб" the one that was deleted is known by what stands beside it.
    this.findKept(
      old.filter(part => !part.isBlank),
      now.filter(part => !part.isBlank),
    )
    if (this.gone.length === 0 || this.come.length === 0) return
    // "хлеб" that was moved is itself, though there is a new line "купить хлеб", too.
    this.take(sameAmong(this.gone, this.come))
    // Sorting gives all rows numbers, or takes them away, and each can come to stand anywhere.
    if (this.gone[0]?.kind === 'tr')
      this.take(sameAmong(this.gone, this.come, ({ content }) => content))
    const [framed, unframed] = this.findFramed()
    const isLeft = ([part, heir]: Pair) =>
      !framed.has(sayingOf(part)) && !unframed.has(sayingOf(heir)) && !isNew(heir)
    const gapOf = (part: PagePart) => this.gaps.get(part)
    const isInPlace = (one: PagePart, other: PagePart) => gapOf(one) === gapOf(other)
    this.take([...correctedAmong(this.gone, this.come, gapOf)].filter(isLeft))
    this.take(nearestAmong(this.gone, this.come, isInPlace).filter(isLeft))
    this.take([...cousinsAmong(this.gone, this.come, older)].filter(isLeft))
    const near = groupedBy(this.pairs, ([part]) => gapOf(part))
    // "отдать" above "вымыть" hasn't become "ключи" below it. Nor has "дом" become "купить", which was cut off
    // from "купить хлеб и белый сыр". But a list can say what a line above it says.
    const isInOrder = ([part, heir]: Pair) =>
      part.kind !== 'line' ||
      (near.get(gapOf(part)) ?? []).every(
        ([other, otherHeir]) =>
          other.place < part.place === otherHeir.place < heir.place && !isRestOf(heir, other),
      )
    const replaced = [...replacedAmong(this.gone, this.come, gapOf)]
    this.take(replaced.filter(pair => isLeft(pair) && isInOrder(pair)))
  }

  // "хлеб" that was put into a list is there, though "сад" stands in its place now. And "хлеб" taken out of a
  // list isn't the line "дом" that was deleted above that.
  private findFramed(): [come: ReadonlySet<string>, gone: ReadonlySet<string>] {
    // A list of which only what stood below its entry is left is still that list.
    if (this.gone.every(isFrame)) return [new Set(), new Set()]
    const [before, after] = [this.gone, this.come].map(
      parts => new Set(allIn(parts).map(sayingOf)),
    ) as [Set<string>, Set<string>]
    const beyond = (sayings: Set<string>, others: Set<string>) =>
      new Set([...sayings].filter(saying => !others.has(saying)))
    return [beyond(after, before), beyond(before, after)]
  }

  private findKept(old: readonly PagePart[], now: readonly PagePart[]): void {
    const [before, after] = [old, now].map(parts => parts.map(({ html }) => html))
    const differences = longDifferences(before!, after!, MAX_CELLS)
    if (!differences) throw new Unmergeable()
    let [at, next] = [0, 0]
    const untilHere = (from: number) => {
      while (at < from) this.keep(old[at++]!, now[next++]!)
    }
    for (const [gap, { end, from, start, to }] of differences.entries()) {
      untilHere(from)
      const ends = [
        [this.gone, old.slice(from, to)],
        [this.come, now.slice(start, end)],
      ] as const
      for (const [list, parts] of ends) {
        for (const part of parts) {
          this.gaps.set(part, gap)
          list.push(part)
        }
      }
      at = to
      next = end
    }
    untilHere(old.length)
  }

  private take(pairs: Iterable<Pair>): void {
    const taken = new Set<PagePart>()
    for (const pair of pairs) {
      if (pair.some(part => taken.has(part))) continue
      this.pairs.push(pair)
      for (const part of pair) taken.add(part)
    }
    this.gone = this.gone.filter(part => !taken.has(part))
    this.come = this.come.filter(part => !taken.has(part))
  }
}

function* sameAmong(
  old: readonly PagePart[],
  now: readonly PagePart[],
  keyOf = ({ html }: PagePart) => html,
): Iterable<Pair> {
  if (old.length === 0) return
  const found = groupedBy(now, keyOf)
  for (const part of old) {
    const same = found.get(keyOf(part))?.shift()
    if (same) yield [part, same]
  }
}

// Each was made of the same line, whatever little they have in common by now: "почта посылка" of the "почта"
// that a third one has joined to "почта договориться". An entry that was only written on ("сыр голландский")
// says no more of a new one ("сыр косичка") than any other.
function* cousinsAmong(
  old: readonly PagePart[],
  now: readonly PagePart[],
  older: readonly PagePart[],
): Iterable<Pair> {
  if (older.length === 0) return
  const known = new Set(older.flatMap(({ words }) => words))
  const joined = old.filter(({ words }) => words.every(word => known.has(word)))
  for (const line of older) {
    // "купить сыр" isn't made of "купить хлеб".
    const isOf = (part: PagePart) => shareKept(line, part) > 2 / 3
    const part = joined.find(isOf)
    const heir = part && now.find(isOf)
    if (part && heir) yield [part, heir]
  }
}

// Rows stand where they stood, with another hour in one of them, and what was written beside it.
function* correctedAmong(
  old: readonly PagePart[],
  now: readonly PagePart[],
  gapOf: (part: PagePart) => number | undefined,
): Iterable<Pair> {
  if (old[0]?.kind !== 'tr') return
  const heirs = groupedBy(now, gapOf)
  for (const [gap, rows] of groupedBy(old, gapOf)) {
    const here = heirs.get(gap) ?? []
    if (here.length !== rows.length) continue
    const [before, after] = [rows, here].map(
      parts =>
        new Set(parts.flatMap(({ kids }) => kids.map(({ place, text }) => `${place} ${text}`))),
    )
    const isLeftIn =
      (heir: PagePart) =>
      ({ place, text }: PagePart) => {
        const next = heir.kids[place]?.text ?? ''
        // Else it is another row that stands here now.
        const isGone = () => !after!.has(`${place} ${text}`) && !before!.has(`${place} ${next}`)
        return next.startsWith(text) || (!/\p{L}/u.test(text + next) && isGone())
      }
    for (const [at, row] of rows.entries()) {
      if (!row.isEmptyRow && row.kids.every(isLeftIn(here[at]!))) yield [row, here[at]!]
    }
  }
}

const MAX_PAIRS = 250_000

// Those first of which most was kept.
function nearestAmong(
  old: readonly PagePart[],
  now: readonly PagePart[],
  isInPlace: (old: PagePart, now: PagePart) => boolean,
): Pair[] {
  const found: { pair: Pair; kept: number; below: number }[] = []
  // Of very many only those that stand about there.
  const reach = Math.ceil(MAX_PAIRS / (old.length + 1))
  for (const [at, part] of old.entries()) {
    if (part.words.length === 0) continue
    const middle = Math.round((at * now.length) / old.length)
    const first = Math.max(0, middle - reach)
    for (const heir of now.slice(first, middle + reach)) {
      if (part.kind !== heir.kind || heir.words.length === 0) continue
      const kept = shareKept(part, heir)
      // A list or frame is the same one as long as some of it is, or nothing else stands in it.
      const isNear = isFrame(part) || isInPlace(part, heir)
      // "купить хлеб и сыр" can become "сыр" there, but a new "сыр" elsewhere is another one.
      const isRest = isNear && isRestOf(heir, part)
      if (!isRest && kept <= leastShare(part, isNear)) continue
      found.push({ pair: [part, heir], kept, below: entriesKept(part, heir) })
    }
  }
  // Of "молоко" and "купить молоко" the longer one has become "купить молоко завтра".
  const byShare = (one: (typeof found)[0], other: (typeof found)[0]) =>
    other.kept - one.kept ||
    other.below - one.below ||
    other.pair[0].html.length - one.pair[0].html.length
  return found.sort(byShare).map(({ pair }) => pair)
}

// More than this is left of a part in what was made of it.
function leastShare({ words }: PagePart, isNear: boolean): number {
  // "завтра едем на дачу" can have become "завтра идём в гости", but a row "хлеб, 1" isn't "мука, 1".
  if (isNear) return 1 / 3
  // Elsewhere "забрать посылку на почте" can be "забрать посылку в магазине", but not "забрать детей на
  // вокзале", and "купить хлеб" not even "купить чай".
  return words.length > 3 ? 1 / 2 : 2 / 3
}

// Of two entries with the same words what stands below them tells which is which.
function entriesKept({ kids, kind }: PagePart, heir: PagePart): number {
  if (kind !== 'li' || !kids[1]) return 0
  const now = new Set(heir.kids[1]?.kids.map(({ html }) => html))
  return kids[1].kids.filter(({ html }) => now.has(html)).length
}

// Two new entries "позвонить Анне" and "позвонить врачу" aren't the "позвонить маме" that was deleted long ago.
// But in a sentence each can have put another word in the place of one.
export function isSurelyOf(old: PagePart, now: PagePart): boolean {
  return old.words.length > 3 ? shareKept(old, now) > 2 / 3 : isRestOf(old, now)
}

function isRestOf(now: PagePart, { wordCounts }: PagePart): boolean {
  return now.words.every(word => wordCounts.has(word))
}

// Of all that the part said.
export function shareKept(old: PagePart, now: PagePart): number {
  const isShort = old.words.length <= 3
  // "позвонит" that is "позвонить" by now.
  const isBegun = (word: string) =>
    isShort && now.words.some(each => goesOn(each, word) || goesOn(word, each))
  let [all, kept] = [0, 0]
  for (const [word, count] of old.wordCounts) {
    // An address says no more than a long word: an entry "список для сада" stays that one when it is mended.
    const letters = Math.min(word.length, 12)
    all += letters * count
    kept += letters * Math.min(count, now.wordCounts.get(word) ?? (isBegun(word) ? 1 : 0))
  }
  const share = kept / (all || 1)
  if (!isShort) return share
  // "сир" is "сыр" now, but "лампа" isn't "лапша".
  const ends = shareOfEnds(old.text, now.text)
  return ends > 3 / 5 ? Math.max(share, ends) : share
}

// But "вымыть" isn't "в" that was written on.
function goesOn(longer: string, word: string): boolean {
  return word.length > 3 && longer.startsWith(word)
}

// Nothing of it is left, and yet it is the same one: a frame with other things in it, "в четверг" instead of
// "в среду", a row that was empty. An entry is another one then, and so are a sentence and a picture.
function* replacedAmong(
  old: readonly PagePart[],
  now: readonly PagePart[],
  gapOf: (part: PagePart) => number | undefined,
): Iterable<Pair> {
  const kindOf = ({ kind }: PagePart) => kind
  const kindHere = (part: PagePart) => `${part.kind} ${gapOf(part)}`
  const [olds, heirs] = [groupedBy(old, kindOf), groupedBy(now, kindOf)]
  const [oldsHere, heirsHere] = [groupedBy(old, kindHere), groupedBy(now, kindHere)]
  for (const part of old) {
    const { isEmptyRow, kind } = part
    if (kind === 'li' || (kind === 'tr' && !isEmptyRow)) continue
    const here = heirsHere.get(kindHere(part)) ?? []
    if (kind === 'line') {
      // Nobody knows whether "сад" is "хлеб" or "сыр" now, where both stand instead of it.
      const isAlone = here.length === 1 && oldsHere.get(kindHere(part))!.length === 1
      if (isAlone && !(isSentence(part) && isSentence(here[0]!))) yield [part, here[0]!]
    } else {
      // The only quote can have gone elsewhere with "забрать детей из школы" for "забрать посылку на почте".
      const [heir, ...more] = heirs.get(kind) ?? []
      const isOnly = heir && more.length === 0 && olds.get(kind)!.length === 1
      for (const each of isOnly && shareKept(part, heir) > 0 ? [heir] : here) {
        if (!(part.hasFiles && each.hasFiles)) yield [part, each]
      }
    }
  }
}

function isSentence({ words }: PagePart): boolean {
  return words.filter(word => /\p{L}/u.test(word)).length > 3
}
