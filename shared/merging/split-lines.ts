import { type Piece, pieceOf, piecesOf } from './line-pieces'
import { readLine, writeLine } from './line-words'
import type { PagePart } from './page-part'
import { type Heirs, isCell } from './part-heirs'

type Texts = readonly [old: PagePart, one: PagePart, other: PagePart]
type Pages = [old: string, one: string, other: string]

// One has split a line, as Enter does, or joined two, and the other has changed them. Where all three texts
// are split at the same places each piece is a line like any other. Null: they are.
export function withSplitLines(texts: Texts, heirs: readonly [Heirs, Heirs]): Pages | null {
  return withJoins(texts, heirs) ?? withSplits(texts, heirs)
}

function withSplits(texts: Texts, heirs: readonly Heirs[]): Pages | null {
  const pages = texts.map(({ html }) => html) as Pages
  const splits = heirs.map(each => {
    const found = changedLines(each).map(
      ([old, now]) => [old, piecesOf(old, now, linesInReach(now, each.newLines))] as const,
    )
    return new Map(found.filter(([, pieces]) => pieces.length > 0))
  })
  for (const line of new Set(splits.flatMap(found => [...found.keys()]))) {
    const versions = heirs.map((each, side) => {
      const heir = each.heirOf(line)
      return splits[side]!.get(line) ?? (heir ? pieceOf(line, heir) : [])
    })
    // Deleted, or another one.
    const isGone = versions.some(pieces => pieces.length === 0)
    if (isGone || isLeftBySome(line, heirs)) continue
    const places = versions.flatMap(placesOf)
    const now = [pieceOf(line, line), ...versions].map((pieces, text) =>
      pieces.reduce((page, piece) => page && withCuts(page, piece, places), pages[text]!),
    )
    if (!now.includes('')) pages.splice(0, 3, ...now)
  }
  return changedPages(pages, texts)
}

function withJoins(texts: Texts, heirs: readonly Heirs[]): Pages | null {
  const pages = texts.map(({ html }) => html) as Pages
  const joins = heirs.map(joinsIn)
  const done = new Set<PagePart>()
  for (const [side, found] of joins.entries()) {
    const other = heirs[1 - side]!
    const [mine, theirs] = [side + 1, 2 - side]
    for (const { lines, now, places } of found) {
      const isSame = joins[1 - side]!.some(each =>
        each.lines.every((line, at) => line === lines[at]),
      )
      const there = isSame ? [] : lines.flatMap(line => other.heirOf(line) ?? [])
      const isGone = !isSame && there.length === 0
      // Of more than two lines the others follow.
      const isDone = lines.some(line => done.has(line))
      if (isGone || isDone || lines.every(line => isLeftBySome(line, heirs))) continue
      for (const line of lines) done.add(line)
      const isKept =
        there.length !== 1 && there.every((heir, at) => pieceOf(heir, lines[at]!).length > 0)
      const joined = [joinedIn(pages[0], lines, lines), joinedIn(pages[theirs]!, there, lines)]
      if (isKept && !joined.includes('')) [pages[0], pages[theirs]] = joined as [string, string]
      else {
        // The other has put something between them, ticked one, or deleted it.
        const [whole] = pieceOf(now, now)
        pages[mine] = withCuts(pages[mine]!, whole!, places) || pages[mine]!
      }
    }
  }
  return changedPages(pages, texts)
}

// Each with the one that it is a part of now.
export function joinedLines(heirs: Heirs): ReadonlyMap<PagePart, PagePart> {
  return new Map(joinsIn(heirs).flatMap(({ lines, now }) => lines.map(line => [line, now])))
}

interface Join {
  lines: readonly [PagePart, PagePart]
  // What stands there instead, and where in that the second one begins.
  now: PagePart
  places: readonly Place[]
}

function joinsIn(heirs: Heirs): Join[] {
  return changedLines(heirs).flatMap(([old, now]) => {
    const pieces = piecesOf(now, old, linesInReach(old, heirs.lostLines))
    return pieces.slice(1).map((piece, at) => {
      const before = pieces[at]!
      return { lines: [before.line, piece.line], now, places: placesOf([before, piece]) }
    })
  })
}

// Nobody joins a line with a cell, or splits it into two: what stands there was written into it.
function linesInReach(of: PagePart, lines: readonly PagePart[]): readonly PagePart[] {
  return lines.filter(
    line => line.parent === of.parent || ![line, of].some(({ parent }) => isCell(parent)),
  )
}

function changedPages(pages: Pages, texts: Texts): Pages | null {
  return pages.some((page, text) => page !== texts[text]!.html) ? pages : null
}

function changedLines(heirs: Heirs): (readonly [old: PagePart, now: PagePart])[] {
  // The page itself can begin like a line.
  const lines = [...heirs.guesses.values()].filter(({ parent }) => parent)
  return lines.map(old => [old, heirs.heirOf(old)!])
}

// Then what the other has made of it holds.
function isLeftBySome(line: PagePart, heirs: readonly Heirs[]): boolean {
  const whole = line.parent?.kind === 'li' ? line.parent : line
  const hasMoves = heirs.some(({ moved }) => moved.length > 0)
  return !hasMoves && heirs.some(each => each.heirOf(whole)?.html === whole.html)
}

// '': they don't stand there one behind the other. `old`: as whose entries they have to be ticked.
function joinedIn(
  page: string,
  [first, next]: readonly PagePart[],
  [, old]: readonly [PagePart, PagePart],
): string {
  if (!first || !next) return page
  const entry = old.parent?.kind === 'li' ? old.parent.open : '<li>'
  const seam = first.parent === next.parent ? '' : `</li>${entry}`
  const joined = `${first.open}${first.content} ${next.content}${first.close}`
  return replacedOnce(page, first.html + seam + next.html, joined)
}

// Where a line is split, and as which entry the next piece begins. Null: both stand in one.
type Place = readonly [at: number, entry: string | null | undefined]

function placesOf(pieces: readonly Piece[]): Place[] {
  return pieces.slice(1).map(({ from, line: { parent } }, at) => {
    if (parent?.kind !== 'li') return [from, undefined]
    return [from, parent === pieces[at]!.line.parent ? null : parent.open]
  })
}

// '': the line stands there more than once.
function withCuts(
  page: string,
  { from, line, to, words }: Piece,
  places: readonly Place[],
): string {
  const cuts = new Map(
    places
      .filter(([at]) => from < at && at < to)
      .sort(([one], [other]) => one - other)
      .map(([at, entry]) => [words.find(([there]) => there >= at)![1], entry]),
  )
  if (cuts.size === 0) return page
  const { close, open, parent, place } = line
  const isEntry = parent?.kind === 'li' && place === 0
  const written = readLine(line.content)!
  const starts = [...cuts.keys()]
  const cut = [0, ...starts].map((start, piece) => {
    const entry = isEntry && piece > 0 ? cuts.get(start) : null
    const content = writeLine(written.slice(start, starts[piece]))
    return (entry === null ? '' : parent!.close + (entry ?? parent!.open)) + open + content + close
  })
  // What stands below an entry goes with its end.
  const whole = isEntry ? parent.html : line.html
  return replacedOnce(
    page,
    whole,
    whole.replace(line.html, () => cut.join('')),
  )
}

// '': it stands there more than once, or not at all.
function replacedOnce(page: string, old: string, now: string): string {
  const at = page.indexOf(old)
  const isOnce = at >= 0 && at === page.lastIndexOf(old)
  return isOnce ? page.slice(0, at) + now + page.slice(at + old.length) : ''
}
