import { mergeTexts } from '../../shared/text/merge-texts'
import { Random } from '../sync/random'
import { type Change, changed } from './changes'
import { entriesOf } from './entries'
import { htmlOf, type Part, readPage } from './page'
import { type Trouble, troubleIn } from './verdict'
import { PAGES, type PageKind, Writer } from './writer'

// Two people, or two windows of one, change the same page by chance.
export interface Meeting {
  page: Part[]
  hands: Change[][]
}

export function meetingOf(seed: number): Meeting & { kind: PageKind } {
  const random = new Random(seed)
  const kind = PAGES[seed % PAGES.length] as PageKind
  const page = new Writer(random, 'o').page(kind)
  const known = new Set(wordsIn(page))
  const hands = ['a', 'b'].map(name => {
    const changes = new Writer(random, name).changes(page, known)
    // Now and then both write the same.
    if (!random.oneIn(10)) for (const word of wordsIn(changed(page, changes))) known.add(word)
    return changes
  })
  return { kind, page, hands }
}

function wordsIn(page: readonly Part[]): string[] {
  return entriesOf(page).flatMap(({ texts }) => Object.values(texts).join(' ').split(' '))
}

export interface Outcome {
  // Null: all is well, or they were told of a conflict.
  trouble: Trouble | null
  merged: string | null
}

export function outcomeOf({ hands, page }: Meeting): Outcome {
  const pages = hands.map(changes => changed(page, changes))
  const texts = [page, ...pages].map(htmlOf) as [string, string, string]
  try {
    const merged = mergeTexts(...texts, 'html')
    return { merged, trouble: troubleWith(merged, texts, page, pages) }
  } catch (error) {
    return { merged: null, trouble: { kind: 'a failure', about: String(error) } }
  }
}

function troubleWith(
  merged: string | null,
  [base, one, other]: [string, string, string],
  page: readonly Part[],
  pages: readonly (readonly Part[])[],
): Trouble | null {
  const turned = mergeTexts(base, other, one, 'html')
  if (turned !== merged) return { kind: 'another from the other side', about: String(turned) }
  if (merged === null) return null
  const parts = readPage(merged)
  if (!parts) return { kind: 'no page', about: merged }
  const trouble = troubleIn(page, pages, parts)
  if (trouble) return trouble
  const again = [one, other].map(side => mergeTexts(base, merged, side, 'html'))
  const changed = again.find(text => text !== merged)
  return changed === undefined
    ? null
    : { kind: 'another when merged again', about: String(changed) }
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

function* lessThan({ hands, page }: Meeting): Generator<Meeting> {
  for (const [hand, changes] of hands.entries()) {
    for (const at of changes.keys()) {
      yield { page, hands: hands.with(hand, changes.toSpliced(at, 1)) }
    }
  }
  for (const less of lessOf(page)) yield { page: less, hands }
}

function* lessOf(parts: readonly Part[]): Generator<Part[]> {
  for (const [at, part] of parts.entries()) {
    if (parts.length > 1) yield parts.toSpliced(at, 1)
    if (part.parts) {
      for (const less of lessOf(part.parts)) yield parts.with(at, { ...part, parts: less })
    }
  }
}
