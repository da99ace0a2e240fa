import { heirOf, plainText, wordsOf } from './changed-parts'
import { wordsAndFiles } from './check-words'
import { commonEnds } from './common-ends'
import type { Difference } from './common-order'
import { hasEndTag, INLINE_TAGS, nameOfTag } from './html-tags'
import { readLine, textOf, writeLine } from './line-words'
import { longDifferences } from './long-differences'
import { changesIn, linesOf } from './merge-lines'
import { MAX_CELLS, type Parts, Unmergeable } from './merge-lists'
import { Merge } from './merge-pages'
import { hasTrait } from './merge-traits'
import { PagePart } from './page-part'
import { isCell } from './part-heirs'
import type { Versions } from './part-order'
import { withBoxes, withPlainItems } from './plain-lists'

// `now` with all that was deleted of the text that it went on from, beside what was written since. What stands
// elsewhere by now isn't deleted, nor is a word that was mended. `hasBoth`: a line that lacks some also stands
// there as it was before. Null: it has no place there any more.
export function withDeleted(
  older: string,
  now: string,
  format: 'html' | 'text',
  hasBoth = false,
): string | null {
  try {
    if (format === 'text') return withDeletedText(older, now, hasBoth)
    const [old, text] = [older, now].map(withPlainItems) as [string, string]
    const since = withGaps(old, text, 'html', hasBoth)
    if (since === old) return older
    const words = new DeletedWords(wordsAndFiles(old), wordsAndFiles(since), hasBoth)
    const whole = withBoxes(withDeletedParts(old, since, words))
    return words.areIn(wordsAndFiles(whole)) ? whole : null
  } catch (error) {
    if (error instanceof Unmergeable) return null
    throw error
  }
}

function withDeletedText(older: string, now: string, hasBoth: boolean): string {
  const since = withGaps(older, now, 'text', hasBoth)
  const words = new DeletedWords(wordsOf(older), wordsOf(since), hasBoth)
  const whole = withDeletedLines(older, since, words)
  if (!words.areIn(wordsOf(whole))) throw new Unmergeable()
  return whole
}

// `now` with what was deleted in the middle of a line, or from there to another one. What was written instead
// follows it. Whole lines that were replaced, and mended words, are left as they are.
function withGaps(older: string, now: string, format: 'html' | 'text', hasBoth: boolean): string {
  const read = format === 'text' ? wordsOf : wordsAndFiles
  const deleted = new DeletedWords(read(older), read(now), hasBoth)
  const pieces = format === 'text' ? WORDS : PIECES
  const [old, left] = [older, now].map((text): Parts => text.match(pieces) ?? []) as [Parts, Parts]
  // Also a bracket of code.
  const signs = beyond(old, left, piece => /^[^\s<]/.test(piece))
  const changes = acrossWords(old, differencesIn(old, left)).map(({ end, from, start, to }) => {
    const [gone, come] = [old.slice(from, to), left.slice(start, end)]
    const [before, after] = [gone.join(''), come.join('')]
    const [said, written] = [read(before), read(after)]
    const ends = [
      ...[beside(old, from - 1, -1), beside(old, to, 1)],
      ...[beside(left, start - 1, -1), beside(left, end, 1)],
    ]
    const isLine = ends.every(isBorder) && !gone.some(isBorder)
    const isCell = ends[0]?.startsWith('<t')
    const isGone = deleted.areAmong(said) || gone.some(piece => signs.has(piece))
    const common = commonEnds(before, after)
    // Of a word, too, an end can be left.
    const isRest = common.start + common.end === after.length || beyond(written, said).size === 0
    const isBeside = !hasBoth && !come.some(isBorder) && isWhole(come) && !isMended(said, written)
    return {
      ...{ after, end, start },
      both: isRest ? before : `${before} ${after}`,
      hasTags: gone.some(isTag),
      isBack: isGone && !isLine && !isCell && (isRest || isBeside),
      isWhole: isWhole(gone) && isWhole(come),
    }
  })
  // Else an element would begin there that ends nowhere.
  const canJoin = changes.every(change => change.isBack || change.isWhole)
  let [whole, at] = ['', 0]
  for (const { after, both, end, hasTags, isBack, start } of changes) {
    whole += left.slice(at, start).join('')
    whole += isBack && (canJoin || !hasTags) ? both : after
    at = end
  }
  return whole + left.slice(at).join('')
}

const WORDS = /\p{N}+(?:[.,:/-]\p{N}+)+|[\p{L}\p{N}]+|./gsu
// An empty line and code are one.
const PIECES = new RegExp(
  `<p><br></p>|<div class="note-code-block.*?</span></div>|<(?:[^<>"]|"[^"]*")*>|${WORDS.source}`,
  'gsu',
)

// By lines first: words stand there again and again.
function differencesIn(old: Parts, now: Parts): Difference[] {
  const [lines, others] = [old, now].map(linesIn) as [Parts[], Parts[]]
  const [before, after] = [lines, others].map(all => all.map(line => line.join('')))
  const [places, ends] = [lines, others].map(placesOf) as [number[], number[]]
  return (longDifferences(before!, after!, MAX_CELLS) ?? []).flatMap(lines => {
    const [from, to] = [places[lines.from]!, places[lines.to]!]
    const [start, end] = [ends[lines.start]!, ends[lines.end]!]
    if (from === to || start === end) return [{ from, to, start, end }]
    const within = longDifferences(old.slice(from, to), now.slice(start, end), MAX_CELLS)
    return (within ?? [{ from: 0, to: to - from, start: 0, end: end - start }]).map(each => ({
      from: each.from + from,
      to: each.to + from,
      start: each.start + start,
      end: each.end + start,
    }))
  })
}

function linesIn(pieces: Parts): Parts[] {
  const lines: string[][] = []
  for (const [at, piece] of pieces.entries()) {
    const last = pieces[at - 1]
    const isNext =
      last === '\n' || (isBorder(last) && last?.includes('</') && !piece.startsWith('</'))
    if (at === 0 || isNext) lines.push([])
    lines.at(-1)!.push(piece)
  }
  return lines
}

function placesOf(lines: readonly Parts[]): number[] {
  const places = [0]
  for (const line of lines) places.push(places.at(-1)! + line.length)
  return places
}

// Behind the blanks that a line of code begins with.
function beside(pieces: Parts, at: number, step: -1 | 1): string | undefined {
  let place = at
  while (pieces[place] === ' ') place += step
  return pieces[place]
}

function isTag(piece: string): boolean {
  return piece.length > 1 && piece.startsWith('<')
}

function isBorder(piece: string | undefined): boolean {
  if (piece === undefined || piece === '\n') return true
  return isTag(piece) && !INLINE_TAGS.has(nameOfTag(piece, 0) ?? '')
}

// A short word, too, can stand in both by chance.
function acrossWords(old: Parts, differences: readonly Difference[]): Difference[] {
  const joined: Difference[] = []
  for (const next of differences) {
    const last = joined.at(-1)
    const between = last && old.slice(last.to, next.from)
    if (last && between!.join('').length < 4 && !between!.some(isBorder)) {
      joined[joined.length - 1] = { ...last, to: next.to, end: next.end }
    } else joined.push(next)
  }
  return joined
}

// Each element that begins in it ends there.
function isWhole(pieces: Parts): boolean {
  let depth = 0
  for (const piece of pieces) {
    const isEnd = piece.startsWith('</')
    if (!isTag(piece) || piece.includes('</', 1) || !(isEnd || hasEndTag(piece, 0))) continue
    depth += isEnd ? -1 : 1
    if (depth < 0) return false
  }
  return depth === 0
}

// Whether other spellings or figures stand there for all words that don't. Two verbs can end alike.
function isMended(old: Parts, now: Parts): boolean {
  const come = [...beyond(now, old)]
  return [...beyond(old, now)].every(word =>
    come.some(each => {
      const { end, start } = commonEnds(word, each)
      const areFigures = [word, each].every(text => /^\p{N}/u.test(text))
      return areFigures || (start + end) * 2 > Math.max(word.length, each.length)
    }),
  )
}

function withDeletedLines(older: string, now: string, words: DeletedWords): string {
  const old = linesOf(older)
  const lines = changesIn(old, linesOf(now)).reduceRight<Parts>((all, { from, parts, to }) => {
    const written = [...parts]
    const gone = old.slice(from, to).filter(line => {
      const isApart = words.hasBoth && words.areAmong([line])
      const heir = isApart ? null : heirAmong(written, line)
      if (heir === null) return true
      words.mend(wordsOf(line))
      return false
    })
    return all.toSpliced(from, to - from, ...(words.areAmong(gone) ? gone : []), ...written)
  }, old)
  return lines.join('').slice(0, -1)
}

function withDeletedParts(older: string, now: string, words: DeletedWords): string {
  return new MergeWithDeleted(new PagePart(older), new PagePart(now), words).html()
}

class MergeWithDeleted extends Merge {
  constructor(
    old: PagePart,
    now: PagePart,
    private readonly deleted: DeletedWords,
  ) {
    super(old, now, new PagePart(old.html), part => deleted.areAmong(part.words))
  }

  protected override written(versions: Versions): string {
    const { deleted } = this
    const { old, one } = versions
    if (!old || !one || old.isBlank || old.html === one.html) return super.written(versions)
    const { close, content, open } = one
    if (hasTrait(open, 'plain'))
      return open + withDeletedText(old.content, content, deleted.hasBoth) + close
    const [before, words] = [old.content, content].map(readLine)
    if (!before || !words) return super.written(versions)
    const hasDeleted = deleted.areAmong(old.words)
    const isAnother = hasDeleted && heirAmong([one.html], old.html) === null
    const isApart = isAnother || (hasDeleted && deleted.hasBoth && !isCell(one.parent))
    if (isApart && old.kind === 'line') return old.html + one.html
    if (isAnother) return open + writeLine([...before, ' \0', ...words]) + close
    deleted.mend(before.map(textOf))
    return super.written(versions)
  }
}

function heirAmong(lines: Parts, old: string): number | null {
  const heir = heirOf(old, lines)
  if (heir === null) return null
  const [before, after] = [old, lines[heir]!].map(line => wordsOf(plainText(line)))
  return isMended(before!, after!) ? heir : null
}

function hasLetters(word: string): boolean {
  return /[\p{L}\p{N}]/u.test(word)
}

class DeletedWords {
  private readonly gone: ReadonlySet<string>
  private readonly replaced: string[] = []

  constructor(
    private readonly older: Parts,
    now: Parts,
    readonly hasBoth: boolean,
  ) {
    this.gone = beyond(older, now)
  }

  areAmong(texts: Parts): boolean {
    return texts.some(text => [text, ...wordsOf(text)].some(word => this.gone.has(word)))
  }

  areIn(words: Parts): boolean {
    return beyond(this.older, [...words, ...this.replaced]).size === 0
  }

  // Other words stand there for them.
  mend(words: Parts): void {
    this.replaced.push(...words)
  }
}

// Which of them stand there more often than in the other text.
function beyond(words: Parts, others: Parts, isCounted = hasLetters): ReadonlySet<string> {
  const counts = new Map<string, number>()
  for (const word of words) counts.set(word, (counts.get(word) ?? 0) + 1)
  for (const word of others) counts.set(word, (counts.get(word) ?? 0) - 1)
  return new Set([...counts.keys()].filter(word => isCounted(word) && counts.get(word)! > 0))
}
