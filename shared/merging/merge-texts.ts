import { checkWords } from './check-words'
import { textWithMissing } from './earlier-parts'
import { writeLine } from './line-words'
import { mergeLines, mergeMarked, withStandingLines } from './merge-lines'
import { mergePages, UnclearLine, withStanding } from './merge-pages'
import { Unmergeable } from './merge-sequences'
import { withBoxes, withPlainItems } from './plain-lists'

// Two texts that were written at once, both from a third one: what each of them changed there goes
// into one text. Paragraphs count as a whole, and where both changed the same one, its words do.
// Which of the two comes first makes no difference, so that two devices get the same.

// Null: both changed the same words, or that can't be told. `earlier`: texts before the base that both have
// seen, too, the newest first. `held`: the one of the two that says what stands in lines of which both changed
// the same words.
export function mergeTexts(
  base: string,
  one: string,
  other: string,
  format: 'html' | 'text',
  earlier: readonly string[] = [],
  held?: string,
): string | null {
  if (one === other || other === base) return one
  if (one === base) return other
  // From the same texts every device makes the same one.
  const [first, last] = one < other ? [one, other] : [other, one]
  try {
    const missing = () => textWithMissing(base, first, last, earlier)
    if (format === 'text') {
      const known = missing()
      const began = known === null ? base : withStandingLines(known, base, first, last)
      return mergeLines(began, first, last)
    }
    // A page from elsewhere that holds nothing but words.
    const line = mergeMarked(base, first, last)
    if (line) return writeLine(line)
    const [old, mine, theirs] = [base, first, last].map(withPlainItems) as [string, string, string]
    const known = missing()
    const began = known === null ? old : withStanding(withPlainItems(known), old, mine, theirs)
    const older = earlier[0] && withPlainItems(earlier[0])
    const isFirstHeld = held === undefined ? null : held === first
    return withoutLastBlanks(withBoxes(mergeAll([began, mine, theirs], older, isFirstHeld)))
  } catch (error) {
    if (error instanceof Unmergeable) return null
    throw error
  }
}

type Pages = readonly [base: string, one: string, other: string]

// Each more means to merge the page once more.
const MAX_UNCLEAR = 5

// `isFirstHeld`: null where nobody decides.
function mergeAll(
  pages: Pages,
  older: string | undefined,
  isFirstHeld: boolean | null,
  unclear = MAX_UNCLEAR,
): string {
  try {
    const merged = mergePages(...pages, older)
    checkWords([...pages, merged], 'html')
    return merged
  } catch (error) {
    if (isFirstHeld === null || unclear === 0 || !(error instanceof UnclearLine)) throw error
    const { line, settled } = error.settledIn(pages, isFirstHeld)
    const merged = mergeAll(settled, older, isFirstHeld, unclear - 1)
    const [, mine, theirs, now] = [...pages, merged].map(page => page.split(line).length - 1)
    // The other has also split or moved it.
    if (now! > mine! + theirs!) throw new Unmergeable()
    return merged
  }
}

// Where the editor keeps no empty lines.
function withoutLastBlanks(html: string): string {
  return html.replace(/(?<=<\/(?:p|h[1-3]|ul|ol|blockquote)>)(?:<p><br><\/p>)+$/, '')
}
