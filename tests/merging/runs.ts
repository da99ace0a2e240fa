/*
 * Builds random cases in which two or three hands change one page at once, merges what they made
 * with mergeTexts, and tells what went wrong. A case holds the page and the changes rather than
 * finished pages, so it can be cut down and run again. outcomeOf merges in the different orders in
 * which the hands can meet and has a Verdict judge the results; trouble is thrown as Found
 * wherever it turns up, and caught there. smallest repeats this on ever smaller cases while the
 * kind of trouble stays the same, and telling puts a case into words.
 */
import { mergeTexts } from '../../shared/merging/merge-texts'
import { Random } from '../sync/random'
import { type Change, changed } from './changes'
import { entriesOf } from './entries'
import { mergedByGit } from './git'
import { codeIn, htmlOf, type Part, readPage, readText, textOf } from './page'
import { Sides } from './sides'
import { type Trouble, Verdict } from './verdict'
import { PAGES, type PageKind, Writer } from './writer'

// People, or windows of one, change the same page at once.
export interface Meeting {
  kind: PageKind
  page: Part[]
  /**
   * One list for each person, applied to the untouched page and not to what another has made of
   * it. Merging needs at least two.
   */
  hands: Change[][]
}

export function meetingOf(seed: number): Meeting {
  const random = new Random(seed)
  // Seeds in a row go through the kinds in turn: of three kinds, seed 7 takes the second. Seeds
  // have to be whole and not negative.
  const kind = PAGES[seed % PAGES.length] as PageKind
  const page = new Writer(random, 'o').page(kind)
  const names = random.oneIn(5) ? ['a', 'b', 'c'] : ['a', 'b']
  return { kind, page, hands: changesAtOnce(page, names, random, kind === 'text') }
}

export function changesAtOnce(
  page: readonly Part[],
  names: readonly string[],
  random: Random,
  isText = false,
): Change[][] {
  // All writers get this one set, and it grows between them: the second is handed the words of the
  // page and, as a rule, those that the first has put in.
  const known = new Set(wordsIn(page))
  return names.map(name => {
    const changes = new Writer(random, name).changes(page, known, isText)
    // Now and then two write the same.
    if (!random.oneIn(10)) for (const word of wordsIn(changed(page, changes))) known.add(word)
    return changes
  })
}

function wordsIn(page: readonly Part[]): string[] {
  return entriesOf(page).flatMap(({ texts }) => Object.values(texts).join(' ').split(' '))
}

export interface Outcome {
  // Null: all is well, or they were told of a conflict.
  trouble: Trouble | null
  /**
   * Null after a conflict, and also where there is no page to show, as after a failure. Beside
   * trouble it can hold the page that was found wanting.
   */
  merged: readonly Part[] | null
}

class Found extends Error {
  constructor(
    readonly trouble: Trouble,
    readonly merged: readonly Part[] | null = null,
  ) {
    super(trouble.kind)
  }
}

export function outcomeOf(meeting: Meeting): Outcome {
  try {
    return { merged: new Merging(meeting).merged(), trouble: null }
  } catch (error) {
    if (error instanceof Found) return { merged: error.merged, trouble: error.trouble }
    // Any other error counts as trouble, too, so that smallest can cut down a crash like a bad
    // merge.
    return { merged: null, trouble: { kind: 'a failure', about: String(error) } }
  }
}

class Merging {
  private readonly format
  private readonly base: string
  private readonly pages: readonly Part[][]

  constructor(private readonly meeting: Meeting) {
    // Has to be set before the base is written, because written looks at it.
    this.format = meeting.kind === 'text' ? ('text' as const) : ('html' as const)
    this.pages = meeting.hands.map(changes => changed(meeting.page, changes))
    this.base = this.written(meeting.page)
  }

  private written(page: readonly Part[]): string {
    return this.format === 'text' ? textOf(page) : htmlOf(page)
  }

  merged(): readonly Part[] | null {
    const texts = this.pages.map(page => this.written(page))
    const [one, other, third] = texts as [string, string, string?]
    const both = this.judged(one, other, this.pages.slice(0, 2))
    if (third === undefined || both === null) return both === null ? null : this.read(both)
    // Each of them can be the last to hear of the others, and then they hear of each other's text.
    const [first = null, second = null, last = null] = texts.map((text, at) => {
      // The other two are merged first, and this text joins them last: a after b and c, b after a
      // and c, c after a and b.
      const [mine, theirs] = texts.toSpliced(at, 1) as [string, string]
      const known = this.merge(this.base, mine, theirs)
      return known === null ? null : this.judged(known, text, this.pages)
    })
    if (first === null || second === null || last === null) return null
    // Two of them can have heard of the third alone before they hear of each other.
    for (const [at, text] of texts.entries()) {
      const heard = texts.toSpliced(at, 1).map(each => this.merge(this.base, each, text))
      const [mine = null, theirs = null] = heard
      const met =
        mine === null || theirs === null ? null : this.merge(text, mine, theirs, [this.base])
      // A conflict is let pass here, and only a page that came of it is judged.
      if (met !== null) this.judge(met, this.pages)
    }
    // Each of the three holds the changes of all hands by now. The first serves as the base, and
    // the old page is handed over as an earlier one.
    const all = this.merge(first, second, last, [this.base])
    if (all === null) return null
    this.judge(all, this.pages)
    return this.read(all)
  }

  private merge(
    base: string,
    one: string,
    other: string,
    earlier: readonly string[] = [],
  ): string | null {
    return mergeTexts(base, one, other, this.format, earlier)
  }

  private judged(one: string, other: string, pages: readonly Part[][]): string | null {
    const merged = this.merge(this.base, one, other)
    const turned = this.merge(this.base, other, one)
    // Whichever side merges has to get the same text, or both a conflict.
    if (turned !== merged) this.fail('another from the other side', merged, turned)
    if (merged === null) {
      const isCode = codeIn(this.meeting.page) !== undefined
      // A conflict is accepted where the page has its one block of code, or where the hands have
      // touched the same thing.
      if (isCode || new Sides(this.meeting.page, pages).isContested()) return null
      // Nothing is lost by it, but nobody had to be asked.
      throw new Found({ kind: 'a conflict about nothing', about: '' })
    }
    // isAsFromGit runs before judge and throws by itself if git merges the code otherwise. Its
    // answer only decides whether the code is left out of the verdict.
    this.judge(merged, pages, this.isAsFromGit(merged, one, other))
    return merged
  }

  private judge(merged: string, pages: readonly Part[][], isCodeRight = false): void {
    const parts = this.read(merged)
    if (!parts) throw new Found({ kind: 'no page', about: merged })
    const judged = isCodeRight ? withoutCode : (page: readonly Part[]) => page
    const trouble = new Verdict(judged(this.meeting.page), pages.map(judged)).on(judged(parts))
    if (trouble) throw new Found(trouble, parts)
  }

  // Whoever writes code knows what comes of it.
  private isAsFromGit(...texts: [merged: string, one: string, other: string]): boolean {
    const codes = [this.base, ...texts].map(text => codeIn(this.read(text) ?? []))
    const [base, merged, one, other] = codes
    if (base === undefined || one === undefined || other === undefined) return false
    const wanted = mergedByGit(base, one, other)
    // Where git finds a conflict there is nothing to compare with, so the verdict has to judge the
    // code as well.
    if (wanted === null || merged === undefined) return false
    if (merged === wanted) return true
    throw new Found({ kind: 'another than from git', about: wanted }, this.read(texts[0]))
  }

  private fail(kind: string, merged: string | null, about: string | null): never {
    const [parts, other] = [merged, about].map(text => (text === null ? null : this.read(text)))
    const said = other ? saying(other) : about === null ? 'a conflict' : about
    throw new Found({ kind, about: said }, parts)
  }

  private read(text: string): Part[] | null {
    return this.format === 'text' ? readText(text) : readPage(text)
  }
}

function withoutCode(page: readonly Part[]): Part[] {
  // The block itself stays, without its lines. Only the top of the page is looked at.
  return page.map(part => (part.kind === 'code' ? { ...part, parts: [] } : part))
}

// The least of it that fails in the same way.
export function smallest(meeting: Meeting, kind: string): Meeting {
  let least = meeting
  for (let isLess = true; isLess; ) {
    isLess = false
    for (const less of lessThan(least)) {
      if (outcomeOf(less).trouble?.kind !== kind) continue
      least = less
      isLess = true
      break
    }
  }
  return least
}

function* lessThan(meeting: Meeting): Generator<Meeting> {
  const { hands, page } = meeting
  // Never fewer than two hands, since one alone has nothing to merge with.
  if (hands.length > 2) {
    for (const at of hands.keys()) yield { ...meeting, hands: hands.toSpliced(at, 1) }
  }
  for (const [hand, changes] of hands.entries()) {
    for (const at of changes.keys()) {
      yield { ...meeting, hands: hands.with(hand, changes.toSpliced(at, 1)) }
    }
  }
  for (const less of lessOf(page)) yield { ...meeting, page: less }
}

function* lessOf(parts: readonly Part[]): Generator<Part[]> {
  for (const [at, part] of parts.entries()) {
    // The last of its siblings is never taken: a page with one quote around "x" and "y" gives the
    // quote with "y", then the quote with "x".
    if (parts.length > 1) yield parts.toSpliced(at, 1)
    if (part.parts) {
      for (const less of lessOf(part.parts)) yield parts.with(at, { ...part, parts: less })
    }
  }
}

export function telling(meeting: Meeting): string {
  const { merged, trouble } = outcomeOf(meeting)
  const versions = meeting.hands.map((changes, hand) => [
    `hand ${hand + 1}`,
    saying(changed(meeting.page, changes)),
  ])
  const lines = [
    ['before', saying(meeting.page)],
    ...versions,
    ['merged', merged ? saying(merged) : 'a conflict'],
    [trouble?.kind, trouble?.about],
  ]
  return lines.map(([name = '', text]) => `  ${name.padEnd(7)} ${text}`).join('\n')
}

// A page on one line, as one would tell it.
export function saying(parts: readonly Part[]): string {
  return parts.map(sayingOf).join(' · ')
}

function sayingOf({ cells, columns, isDone, kind, parts = [], text }: Part): string {
  const box = kind === 'heading' ? '# ' : isDone === undefined ? '' : isDone ? '[x] ' : '[ ] '
  // Cells go before text, and the kind stands in where there is neither: a table with the columns
  // "a" and "b" and one row reads "table { a | b: (1 | 2) }".
  const said = cells ? `(${Object.values(cells).join(' | ')})` : (text ?? kind)
  const head = columns ? ` ${columns.join(' | ')}:` : ''
  const inside = parts.length > 0 ? ` {${head} ${saying(parts)} }` : ''
  return `${box}${said}${inside}`
}
