import { groupedBy } from '../lists/grouped-by'
import { isEvenTable } from '../text/html-parts'
import { nameOfTag } from '../text/html-tags'
import { KEPT_BLANKS } from '../text/kept-blanks'
import { piecesOf } from './line-pieces'
import { readLine, writeLine } from './line-words'
import { mergeLines, mergeMarked, withStandingLines } from './merge-lines'
import { Unmergeable } from './merge-sequences'
import { checkTable, hasMovedColumns, isFilledUnderOther, rowsInstead } from './merge-tables'
import { mergeTags } from './merge-tags'
import { hasTrait } from './merge-traits'
import { hasOtherWords, withStandingWords } from './merge-words'
import { PagePart } from './page-part'
import { blocksIn, frameOf } from './part-frames'
import {
  allIn,
  type Heirs,
  heirsIn,
  isFrame,
  isSurelyOf,
  linesIn,
  type Pair as Twins,
  twinsAmong,
} from './part-heirs'
import { PartMap } from './part-map'
import { inOrder, type Versions, withIds } from './part-order'
import { joinedLines, withSplitLines } from './split-lines'
import { hasColumn, withSameColumns } from './table-columns'

// Two texts of a page become one by the parts of the old text, from which both went on: blocks, entries, rows,
// lines. Each rule tells first when it holds, and then whom it serves.
//
// M1. Always: an old part has one heir at most in either text, and a part there one origin at most (`Heirs`).
//     Who reads it finds each thing once.
// M2. Both have an heir of it: it stands where the one has put it that has moved it, with what both have written in
//     it (`homeOf`, `together`), in a line by its words. Who moves it needn't know of who writes in it.
// M3. One has deleted it: it goes, unless the other has written in it, or taken it out of what was deleted
//     (`homeOf`). Whoever wrote there loses nothing.
// M4. Both have put the same beside the same part: it stands there once (`twinsIn`). Two can have it from a third
//     text, or from each other.
// M5. Both have put something there, or changed the order: each part stands behind what it was put behind
//     (`inOrder`). Who wrote two lines finds them together.
// M6. One has only taken a list or frame away from around its lines: what the other has put into it stands with
//     them (`dissolved`). Who added it there meant those lines.
// M7. One has split or joined lines, or given a table other columns: all three texts get the same ones before
//     anything else is put together (`fitted`). Who wrote in them keeps his place.
// M8. Nobody can tell, as where both changed the same word: `Unmergeable`. Whoever reads it is asked, instead of
//     finding what nobody wrote.
export function mergePages(base: string, one: string, other: string, older = ''): string {
  const lines = changedSince(older, base)
  let merge = mergeOf([base, one, other], lines)
  for (let round = 0; round < MAX_ROUNDS; round++) {
    const fitted = merge.fitted()
    if (!fitted) break
    merge = mergeOf(fitted, lines)
  }
  return merge.html()
}

// Both have changed the same words of it.
export class UnclearLine extends Unmergeable {
  constructor(
    private readonly pages: readonly [base: string, one: string, other: string],
    private readonly one: PagePart,
    private readonly other: PagePart,
  ) {
    super()
  }

  // As if both had written what stands there in the first of them, or in the other.
  settledIn(pages: readonly string[], isFirst: boolean) {
    // One has also split a line or moved a column: nobody can tell what belongs where.
    if (this.pages.some((page, at) => page !== pages[at])) throw new Unmergeable()
    const [held, lost] = isFirst ? [this.one, this.other] : [this.other, this.one]
    const page = lost.pageWith(lost.open + held.content + lost.close)
    const [base, first, last] = this.pages
    const settled = isFirst ? ([base, first, page] as const) : ([base, page, last] as const)
    return { settled, line: `>${held.content}<` }
  }
}

// One can have split a line where the other has joined it with another.
const MAX_ROUNDS = 10

function mergeOf(
  [base, one, other]: readonly [string, string, string],
  older: readonly PagePart[],
): Merge {
  return new Merge(new PagePart(base), new PagePart(one), new PagePart(other), older)
}

function changedSince(older: string, base: string): readonly PagePart[] {
  if (older === '') return []
  const known = new Set(linesIn(base))
  const lines = linesIn(older).filter(line => !known.has(line))
  return lines.slice(0, MAX_OLDER).map(line => new PagePart(line, new PagePart('')))
}

const MAX_OLDER = 50

// `base` with what the older text has more than that, and both texts still have.
export function withStanding(older: string, base: string, one: string, other: string): string {
  const old = new PagePart(older)
  const heirs = heirsIn(old, new PagePart(one), new PagePart(other))
  const now = new PagePart(base)
  const isColumn = (table: PagePart, column: number) =>
    heirs.every(each => hasColumn(each.heirOf(table), table, column))
  const made = heirsIn(old, now, old)
  const fitted = withSameColumns([old, now, old], made, isColumn)
  if (fitted) return withStanding(fitted[0], fitted[1], one, other)
  const joined = heirs.map(joinedLines)
  const isThere = joinedLines(made[0])
  const isStanding = (part: PagePart): boolean => {
    if (isThere.has(part)) return false
    const now = heirs.map((each, text) => joined[text]!.get(part) ?? each.heirOf(part))
    const isCut = (heir: PagePart, text: number) =>
      joined[text]!.has(part) || piecesOf(part, heir, heirs[text]!.newLines).length > 0
    // One has written it again, as and where it was, and the other something else.
    const isAgain = (heir: PagePart, text: number) =>
      heir.text === part.text &&
      heirs[text]!.originOf(heir.parent!) === part.parent &&
      (heir.open === part.open || !heir.isDone)
    const isOther =
      now[0]?.text !== now[1]?.text && now.some((heir, text) => heir && isAgain(heir, text))
    const isIt =
      isFrame(part) ||
      now.some((heir, text) => heir && isCut(heir, text)) ||
      (!isOther && now.every(heir => heir && isSurelyOf(part, heir)))
    return (isIt && !now.includes(null)) || part.kids.some(isStanding)
  }
  const withLines = (code: PagePart, now: string) => {
    const texts = heirs.map(each => each.heirOf(code.parent!)?.parts()[code.place]?.content)
    const [one, other] = texts
    return one === undefined || other === undefined
      ? now
      : withStandingLines(code.content, now, one, other)
  }
  const withWords = (line: PagePart, now: PagePart) => {
    const texts = [line, now, ...heirs.map(each => each.heirOf(line))].map(
      part => part && readLine(part.content),
    )
    const [known, base, one, other] = texts
    if (!known || !base || !one || !other) return now.html
    return now.open + writeLine(withStandingWords(known, base, one, other)) + now.close
  }
  const wanted = { isStanding, withLines, withWords }
  return new Merge(old, now, new PagePart(older), [], wanted).html()
}

class Merge {
  private readonly mine: Heirs
  private readonly theirs: Heirs
  private readonly hasMoves: boolean
  // What was put into the new text, by itself or within what both texts have.
  private readonly standing = new PartMap<true>()
  private readonly alike = new Set<PagePart>()
  // Lists and frames of which one has only left what stood in them.
  private readonly dissolved = new Set<PagePart>()

  constructor(
    private readonly old: PagePart,
    private readonly one: PagePart,
    private readonly other: PagePart,
    older: readonly PagePart[],
    // What stays though one has deleted it and the other has left it as it was.
    private readonly wanted?: {
      isStanding(part: PagePart): boolean
      withLines(code: PagePart, now: string): string
      withWords(line: PagePart, now: PagePart): string
    },
  ) {
    const [mine, theirs] = heirsIn(old, one, other, older)
    this.mine = mine
    this.theirs = theirs
    this.hasMoves = this.mine.moved.length + this.theirs.moved.length > 0 || !!wanted
  }

  // With the same columns and lines in all three texts, so that whatever was written has its place. Null: it has.
  fitted(): [string, string, string] | null {
    const texts = [this.old, this.one, this.other] as const
    const heirs = [this.mine, this.theirs] as const
    return withSameColumns(texts, heirs) ?? withSplitLines(texts, heirs)
  }

  html(): string {
    const { old, one, other } = this
    const html = this.kidsOf({ old, one, other }).join('')
    // Each can have put it into what the other has put into it.
    const isLost = (part: PagePart) => {
      if (this.standing.has(part)) return false
      let home = this.homeOf(part)
      while (home && !this.alike.has(home)) home = home.parent
      return home === null && this.homeOf(part) !== null
    }
    if ([...this.mine.moved, ...this.theirs.moved].some(isLost)) throw new Unmergeable()
    return html
  }

  // '': all that stood in it is elsewhere.
  private written({ old, one, other }: Versions): string {
    if (!one || !other) return this.alone((one ?? other)!, { old, one, other })
    if (one.html === other.html) {
      this.alike.add(one).add(other)
      return one.html
    }
    if (this.wanted && old && hasTrait(old.open, 'plain')) {
      return one.open + this.wanted.withLines(old, one.content) + one.close
    }
    if (this.wanted && old?.kind === 'line') return this.wanted.withWords(old, one)
    // Others can have written in what was put into it.
    if (!this.hasMoves || one.kids.length + other.kids.length === 0) {
      if (other.html === old?.html) return one.html
      if (one.html === old?.html) return other.html
    }
    if (one.kids.length !== other.kids.length && !one.flows) {
      if (other.html === old?.html) return this.alone(one, { old, one, other: null })
      if (one.html === old?.html) return this.alone(other, { old, one: null, other })
    }
    return this.together(old, one, other)
  }

  // What the other has put into a frame that one has taken away goes where the rest of it went.
  private withoutFrame(versions: Versions): string[] {
    const { old, one, other } = versions
    const html = this.written(versions)
    if (!old || !this.dissolved.has(old)) return [html]
    const isSame = (one ?? other) && frameOf(old) === frameOf((one ?? other)!)
    return isSame ? blocksIn(new PagePart(html, old.parent)) : [html]
  }

  // What only one of them has made, or kept.
  private alone(part: PagePart, versions: Versions): string {
    if (!this.hasMoves || part.kids.length === 0) return part.html
    const inPlace = (kid: PagePart) =>
      this.written({ old: null, one: versions.one && kid, other: versions.other && kid })
    const content = filled(part, part.flows ? this.kidsOf(versions) : part.kids.map(inPlace))
    if (content === '') return ''
    if (part.open.startsWith('<table')) checkTable(part.open, content, [part])
    return part.open + content + part.close
  }

  private together(known: PagePart | null, one: PagePart, other: PagePart): string {
    const old = known ?? one.emptied()
    const isChanged = one.html !== old.html && other.html !== old.html
    const isUnclear = (heirs: Heirs, others: Heirs) =>
      hasMovedColumns(old, heirs) || isFilledUnderOther(old, heirs, others)
    if (isChanged && (isUnclear(this.mine, this.theirs) || isUnclear(this.theirs, this.mine)))
      throw new Unmergeable()
    const kinds = [old, one, other].map(kindOf)
    if (!kinds[0] || new Set(kinds).size > 1) throw new Unmergeable()
    const frame = mergeTags(old, one, other, old.content)
    const content = this.content(frame, old, one, other)
    if (content === '' && one.kids.length > 0) return ''
    const isOther = known && (isTickedElse(known, one, other) || isTickedElse(known, other, one))
    const open = isOther ? known.open : mergeTags(old, one, other, content)
    if (open.startsWith('<table')) checkTable(open, content, [old, one, other])
    return open + content + (one.close && `</${nameOfTag(open, 0)}>`)
  }

  private content(open: string, old: PagePart, one: PagePart, other: PagePart): string {
    const texts = [old.content, one.content, other.content] as const
    if (hasTrait(open, 'plain')) return mergeLines(...texts)
    const line = this.marked(texts, one, other)
    if (line) {
      const isBlank = (word: string) => /^(?:<br>|\s*)\0/.test(word) && !word.includes(KEPT_BLANKS)
      return open.startsWith('<p') && line.every(isBlank) ? '<br>' : writeLine(line)
    }
    if (one.flows && other.flows) return filled(one, this.kidsOf({ old, one, other }))
    // Here each part has its place: the cells of a row, a picture and the words below it.
    const [before, mine, theirs] = [old, one, other].map(part => part.parts())
    const places = Math.max(before!.length, mine!.length, theirs!.length)
    const isNew = before!.length === 0
    const isFull = [mine, theirs].every(parts => parts!.length === places)
    if (!(isFull && (isNew || before!.length === places)) && !hasTrait(open, 'grows'))
      throw new Unmergeable()
    const parts = Array.from({ length: places }, (_, at) =>
      this.written({
        old: before![at] ?? null,
        one: mine![at] ?? null,
        other: theirs![at] ?? null,
      }),
    )
    return filled(one, parts)
  }

  private marked(texts: readonly [string, string, string], one: PagePart, other: PagePart) {
    try {
      return mergeMarked(...texts)
    } catch (error) {
      if (!(error instanceof Unmergeable) || this.hasMoves) throw error
      const pages = [this.old, this.one, this.other].map(({ html }) => html)
      throw new UnclearLine(pages as [string, string, string], one, other)
    }
  }

  private kidsOf({ old, one, other }: Versions): string[] {
    const following = old && one && other ? this.followingIn(old, one, other) : new PartMap<true>()
    const known = new Map<string, Versions>()
    const [before, mine, theirs] = [old, one, other].map(part =>
      (part?.kids ?? []).filter(kid => !following.has(kid)),
    ) as [PagePart[], PagePart[], PagePart[]]
    const twins = this.twinsIn(mine, theirs)
    const ids = new Map<PagePart, string>()
    const idsIn = (text: keyof Versions, kids: readonly PagePart[]) => {
      const originOf = (kid: PagePart) =>
        text === 'old' ? kid : (text === 'one' ? this.mine : this.theirs).originOf(kid)
      return withIds(kids, kid => originOf(kid)?.path ?? twins.get(kid)).map(([id, kid]) => {
        const origin = kid.isBlank ? null : originOf(kid)
        const versions = known.get(id) ?? {
          old: origin,
          one: origin && this.mine.heirOf(origin),
          other: origin && this.theirs.heirOf(origin),
        }
        versions[text] = kid
        known.set(id, versions)
        ids.set(kid, id)
        return id
      })
    }
    const began = idsIn('old', before)
    const [mineIds, theirIds] = [idsIn('one', mine), idsIn('other', theirs)]
    const isHere = (id: string) => {
      const versions = known.get(id)!
      if (!versions.old) return true
      // Somebody has filled it.
      if (versions.old.isBlank) return !((one && !versions.one) || (other && !versions.other))
      const home = this.homeOf(versions.old)
      return home !== null && (home === one || home === other)
    }
    const orders = this.placesOf([began, mineIds, theirIds], ids, known, isHere)
    const gone = new Set([...known.keys()].filter(id => !isHere(id)))
    const parts = inOrder(orders, known, gone).flatMap(id => {
      const versions = known.get(id)!
      if (versions.old) this.standing.set(versions.old, true)
      const next = old && versions.old?.parent === old ? versions.old.place + 1 : Number.NaN
      let end = next
      while (old?.kids[end] && following.has(old.kids[end]!)) end += 1
      const written = rowsInstead(versions, mine, theirs) ?? this.withoutFrame(versions)
      return [...written, ...(old?.kids.slice(next, end) ?? []).map(({ html }) => html)]
    })
    const isOwn = (part: PagePart) => !following.has(part)
    if (one && other) checkKept(parts, one.kids.filter(isOwn), other.kids.filter(isOwn))
    return joinedLists(parts.filter(part => part !== ''))
  }

  // Where one has made a list of lines, or lines of a list, each stands for the other in the texts that
  // don't have it.
  private placesOf(
    orders: readonly (readonly string[])[],
    ids: ReadonlyMap<PagePart, string>,
    known: ReadonlyMap<string, Versions>,
    isHere: (id: string) => boolean,
  ): readonly (readonly string[])[] {
    if (!this.hasMoves) return orders
    const instead = new Map<string, string[]>()
    const idAround = (part: PagePart | null) => {
      let around = part
      while (around && !ids.has(around)) around = around.parent
      return around ? ids.get(around) : undefined
    }
    for (const [id, { old }] of known) {
      const holder = old && !isHere(id) ? idAround(this.homeOf(old)) : undefined
      if (holder && !known.get(holder)?.old) instead.set(id, [holder])
    }
    for (const part of [...this.mine.moved, ...this.theirs.moved]) {
      const [id, former] = [part.path, idAround(part.parent)]
      const versions = former === undefined ? undefined : known.get(former)
      if (!former || (versions?.one && versions.other)) continue
      const isLeftHere = known.has(id) && isHere(id)
      const remover = versions?.one ? this.theirs : this.mine
      const frame = versions?.old && isFrame(versions.old) ? versions.old : null
      // Lines can also have gone into a list that stands here.
      const isLeft = isLeftHere || (frame?.kind !== 'list' && !!idAround(this.homeOf(part)))
      if (isLeft && frame && remover.hasMostOf(frame)) this.dissolved.add(frame)
      if (!isLeftHere) continue
      const row = instead.get(former) ?? [former]
      if (!row.includes(id)) instead.set(former, row.toSpliced(-1, 0, id))
    }
    return orders.map(order => order.flatMap(id => instead.get(id) ?? [id]))
  }

  private twinsIn(one: readonly PagePart[], other: readonly PagePart[]): Map<PagePart, string> {
    const newIn = (kids: readonly PagePart[], heirs: Heirs) =>
      kids.filter(kid => !kid.isBlank && !heirs.originOf(kid))
    const [mine, theirs] = [newIn(one, this.mine), newIn(other, this.theirs)]
    const isOfList = mine[0]?.kind === 'li' || mine[0]?.kind === 'tr'
    const pairs = isOfList ? this.twinEntries(mine, theirs) : this.twinBlocks(mine, theirs)
    return new Map(pairs.flatMap((pair, at) => pair.map(part => [part, `+${at}`] as const)))
  }

  // Both can have made an entry of the same line, whatever they have written in it.
  private twinEntries(mine: readonly PagePart[], theirs: readonly PagePart[]): Twins[] {
    const entries = new Map(theirs.map(entry => [lineOf(entry, this.theirs), entry]))
    const made = mine.flatMap((entry): Twins[] => {
      const line = lineOf(entry, this.mine)
      const twin = line && entries.get(line)
      return twin ? [[entry, twin]] : []
    })
    const known = new Set(made.flat())
    const isLeft = (part: PagePart) => !known.has(part)
    return [...made, ...twinsAmong(mine.filter(isLeft), theirs.filter(isLeft))]
  }

  // Two days can have the same new line, or lists that are much alike: those are two.
  private twinBlocks(mine: readonly PagePart[], theirs: readonly PagePart[]): Twins[] {
    // They can also have lists with the same new entry, and a list can be cut in two places.
    const isOfSame = (list: PagePart, twin: PagePart) =>
      list.kids.some(entry => {
        const line = lineOf(entry, this.mine)
        const isFree = line && line.parent?.kind !== 'li'
        return isFree && this.theirs.heirOf(line)?.parent?.parent === twin
      })
    const alike = twinsAmong(mine, theirs, isOfSame)
    if (alike.length === 0) return alike
    const [first, other] = alike[0]!
    const besides = [false, true].map(
      isBehind =>
        [
          besideIn(first.parent!, this.mine, this.theirs, isBehind),
          besideIn(other.parent!, this.theirs, this.mine, isBehind),
        ] as const,
    )
    const pairs = alike.filter(
      ([one, other]) =>
        besides.some(([beside, others]) => beside.get(one) === others.get(other)) ||
        this.holdsLineOf(one, other),
    )
    if (pairs.length === alike.length) return pairs
    // The nearest can be that of another day.
    for (const [beside, others] of besides) {
      const taken = new Set(pairs.flat())
      const isLeft = (part: PagePart) => !taken.has(part)
      const near = groupedBy(theirs.filter(isLeft), part => others.get(part))
      for (const [place, parts] of groupedBy(mine.filter(isLeft), part => beside.get(part)))
        pairs.push(...twinsAmong(parts, near.get(place) ?? [], isOfSame))
    }
    return pairs
  }

  private holdsLineOf(one: PagePart, other: PagePart): boolean {
    return allIn([one]).some(line => {
      const origin = this.mine.originOf(line)
      let around = origin && this.theirs.heirOf(origin)
      while (around && around !== other) around = around.parent
      return !!around
    })
  }

  // Most of a page is as it was, and stands behind the same part in all three texts.
  private followingIn(old: PagePart, one: PagePart, other: PagePart): PartMap<true> {
    const following = new PartMap<true>()
    // Where the one before stands in either text. Nowhere: it has changed.
    let [mineBefore, theirsBefore] = [Number.NaN, Number.NaN]
    for (const kid of old.kids) {
      const { html, isBlank } = kid
      const [mineNext, theirsNext] = [one.kids[mineBefore + 1], other.kids[theirsBefore + 1]]
      const mine = isBlank ? mineNext : this.mine.heirOf(kid)
      const theirs = isBlank ? theirsNext : this.theirs.heirOf(kid)
      const isKept = mine?.html === html && theirs?.html === html
      const isHere = isKept && mine.parent === one && theirs.parent === other
      if (isHere && mine === mineNext && theirs === theirsNext) {
        for (const part of [kid, mine, theirs]) following.set(part, true)
        this.standing.set(kid, true)
      }
      mineBefore = isHere ? mine.place : Number.NaN
      theirsBefore = isHere ? theirs.place : Number.NaN
    }
    return following
  }

  // The list or frame in which it stands from now on. Null: it is gone.
  private homeOf(part: PagePart): PagePart | null {
    const [one, other] = [this.mine.heirOf(part), this.theirs.heirOf(part)]
    const hasMoved = (heirs: Heirs, heir: PagePart) => heirs.originOf(heir.parent!) !== part.parent
    if (one && other) {
      return hasMoved(this.mine, one) || !hasMoved(this.theirs, other) ? one.parent : other.parent
    }
    const heir = one ?? other
    const [keeper, deleter] = one ? [this.mine, this.theirs] : [this.theirs, this.mine]
    if (!heir) return null
    // What stood below an entry can stand below another one that took its place.
    const [line, ...below] = part.kind === 'li' ? part.kids : []
    const isLineAlone = below.length > 0 && below.every(list => deleter.heirOf(list))
    // Whoever wrote on in it, or took it out of what was deleted, didn't know that.
    const isKept =
      (isLineAlone ? heir.kids[0]?.html !== line?.html : sayingOf(heir) !== sayingOf(part)) ||
      hasMoved(keeper, heir) ||
      !(deleter.heirOf(part.parent!) || deleter.hasMostOf(part.parent!)) ||
      this.wanted?.isStanding(part)
    return isKept ? heir.parent : null
  }
}

function lineOf({ kids, kind }: PagePart, heirs: Heirs): PagePart | null {
  return kind === 'li' && kids[0] ? heirs.originOf(kids[0]) : null
}

// Beside what that the other has, too, each part stands, whatever list or frame was put around that.
function besideIn({ kids }: PagePart, heirs: Heirs, others: Heirs, isBehind: boolean) {
  const inOrder = (parts: readonly PagePart[]) => (isBehind ? parts.toReversed() : parts)
  const sharedIn = (part: PagePart): PagePart | undefined => {
    const origin = part.isBlank ? null : heirs.originOf(part)
    if (origin && others.heirOf(origin)) return origin
    return inOrder(part.kids).map(sharedIn).findLast(Boolean)
  }
  const besides = new Map<PagePart, PagePart | undefined>()
  let beside: PagePart | undefined
  for (const kid of inOrder(kids)) {
    besides.set(kid, beside)
    beside = sharedIn(kid) ?? beside
  }
  return besides
}

// All rows of a table get numbers when somebody sorts it, and all their cells a width with the column.
function sayingOf({ content, html, kind }: PagePart): string {
  return kind === 'tr' ? content.replace(/ data-colwidth="[^"]*"/g, '') : html
}

// What is done needn't be that any more of which the other has made something else.
function isTickedElse(old: PagePart, ticked: PagePart, other: PagePart): boolean {
  if (old.kind !== 'li' || old.isDone || other.isDone || !ticked.isDone) return false
  const [line, now] = [old, other].map(({ kids }) => kids[0] && readLine(kids[0].content))
  return !!line && !!now && hasOtherWords(line, now)
}

// Of two that were alike each can have deleted another one, or written something else there. Both
// wanted to keep one.
function checkKept(
  parts: readonly string[],
  one: readonly PagePart[],
  other: readonly PagePart[],
): void {
  const theirs = new Set(other.map(({ html }) => html))
  const left = new Set(parts)
  const isLost = ({ html }: PagePart) => theirs.has(html) && !left.has(html)
  // Of two empty entries each can have filled another one.
  if (one.some(part => isLost(part) && part.words.length > 0)) throw new Unmergeable()
}

// Each has put a list there. Pages have no two beside each other that are of one kind.
function joinedLists(parts: readonly string[]): string[] {
  const joined: string[] = []
  for (const part of parts) {
    const [open] = /^<[uo]l\b[^<>]*>/.exec(part) ?? []
    const last = joined.at(-1)
    if (open && last?.startsWith(open)) {
      joined[joined.length - 1] = last.slice(0, -'</ul>'.length) + part.slice(open.length)
    } else joined.push(part)
  }
  return joined
}

// '': nothing is left that could stand there.
function filled(part: PagePart, kids: readonly string[]): string {
  const parts = kids.filter(kid => kid !== '')
  const isEntry = part.open.startsWith('<li')
  // One has made a heading of what the other has put into a list, where there are none.
  if (isEntry && parts[0]) parts[0] = parts[0].replace(/^<h\d\b(.*)<\/h\d>$/s, '<p$1</p>')
  const isTorn = isEntry && !/^<p[ >]/.test(parts[0] ?? '<p>')
  const isUneven = part.open.startsWith('<tbody') && !isEvenTable(parts)
  if (isTorn || (isUneven && isEvenTable(part.kids.map(({ html }) => html))))
    throw new Unmergeable()
  const isNeeded = !/^<(?:ul|ol|li|blockquote|table|tbody)\b/.test(part.open)
  return parts.length === 0 && isNeeded ? '<p><br></p>' : parts.join('')
}

// One can have made a heading of a line, or numbered a list, while the other wrote in it. Words have none.
function kindOf({ close, html }: PagePart): string {
  return (
    close.replace(/^<\/h[1-6]>$/, '</p>').replace('</ol>', '</ul>') || (nameOfTag(html, 0) ?? '')
  )
}
