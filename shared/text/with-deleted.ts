import { heirOf, plainText, wordsOf } from './changed-parts'
import { wordsAndFiles } from './check-words'
import { commonEnds } from './common-ends'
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
  const read = format === 'text' ? wordsOf : wordsAndFiles
  const words = new DeletedWords(read(older), read(now), hasBoth)
  try {
    const whole =
      format === 'text'
        ? withDeletedLines(older, now, words)
        : withBoxes(withDeletedParts(withPlainItems(older), withPlainItems(now), words))
    return words.areIn(read(whole)) ? whole : null
  } catch (error) {
    if (error instanceof Unmergeable) return null
    throw error
  }
}

function withDeletedLines(older: string, now: string, words: DeletedWords): string {
  const old = linesOf(older)
  const lines = changesIn(old, linesOf(now)).reduceRight<Parts>((all, { from, parts, to }) => {
    const written = [...parts]
    const gone = old.slice(from, to).filter(line => {
      const isApart = words.hasBoth && words.areAmong([line])
      const heir = isApart ? null : heirAmong(written, line)
      if (heir === null) return true
      written[heir] = words
        .putBack(plainWords(line), plainWords(written[heir]!))
        .map(textOf)
        .join('')
      return false
    })
    return all.toSpliced(from, to - from, ...(words.areAmong(gone) ? gone : []), ...written)
  }, old)
  return lines.join('').slice(0, -1)
}

function plainWords(line: string): string[] {
  return wordsOf(line).map(word => `${word}\0`)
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
      return open + withDeletedLines(old.content, content, deleted) + close
    const [before, words] = [old.content, content].map(readLine)
    if (!before || !words) return super.written(versions)
    const hasDeleted = deleted.areAmong(old.words)
    const isAnother = hasDeleted && heirAmong([one.html], old.html) === null
    const isApart = isAnother || (hasDeleted && deleted.hasBoth && !isCell(one.parent))
    if (isApart && old.kind === 'line') return old.html + one.html
    const both = isAnother ? [...before, ' \0', ...words] : deleted.putBack(before, words)
    return open + writeLine(both) + close
  }
}

// Two verbs can have as many letters in common as one that was mended.
function heirAmong(lines: Parts, old: string): number | null {
  const heir = heirOf(old, lines)
  if (heir === null) return null
  const [before, after] = [old, lines[heir]!].map(plainText) as [string, string]
  const words = new Set(wordsOf(after).filter(hasLetters))
  const { start, end } = commonEnds(before, after)
  const isMended = (start + end) * 2 > Math.max(before.length, after.length)
  return isMended || wordsOf(before).some(word => words.has(word)) ? heir : null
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

  putBack(old: Parts, now: Parts): string[] {
    const differences = longDifferences(old.map(textOf), now.map(textOf), MAX_CELLS)
    if (!differences) throw new Unmergeable()
    const words = [...now]
    for (const { end, from, start, to } of differences.toReversed()) {
      const [before, after] = [old.slice(from, to), now.slice(start, end)].map(parts =>
        parts.map(textOf),
      )
      if (!this.areAmong(before!)) continue
      // What was written instead is about as long.
      if (after!.join('').length * 2 >= before!.join('').length) this.replaced.push(...before!)
      else words.splice(start, 0, ...old.slice(from, to), ...(start < end ? [' \0'] : []))
    }
    return words
  }
}

// Which of them stand there more often than in the other text.
function beyond(words: Parts, others: Parts): ReadonlySet<string> {
  const counts = new Map<string, number>()
  for (const word of words) counts.set(word, (counts.get(word) ?? 0) + 1)
  for (const word of others) counts.set(word, (counts.get(word) ?? 0) - 1)
  return new Set([...counts.keys()].filter(word => hasLetters(word) && counts.get(word)! > 0))
}
