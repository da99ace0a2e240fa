import { foldCase } from '../../../shared/text/fold-letters'
import { placeOfWord } from '../../../shared/text/place-of-word'

// Marks words in a text that is shown, without touching its elements.

export type HighlightName = 'search-preview-match' | 'search-preview-file-match'

// Answers the place at which the page opens.
export function highlightTerms(
  root: Element,
  terms: readonly string[],
  name: HighlightName,
): Range | null {
  clearHighlights(name)
  const ranges = rangesOf(root, terms)
  if (ranges.length > 0) CSS.highlights.set(name, new Highlight(...ranges))
  const place = placeOfWord(ranges, ({ startContainer, startOffset, endOffset }) => {
    const text = startContainer.textContent ?? ''
    return [text.slice(0, startOffset).slice(-2), text.slice(endOffset, endOffset + 2)]
  })
  return place ?? null
}

export function clearHighlights(name: HighlightName): void {
  CSS.highlights.delete(name)
}

// Those of the first term come first.
function rangesOf(root: Element, terms: readonly string[]): Range[] {
  const ranges: Range[][] = terms.map(() => [])
  const texts = document.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const node = texts.currentNode as Text // the walker shows nothing else
    if (node.parentElement?.closest(NOT_FOUND_IN)) continue
    const text = foldCase(node.data)
    terms.forEach((term, index) => {
      ranges[index]?.push(...placesOf(text, term).map(at => rangeIn(node, at, term)))
    })
  }
  return ranges.flat()
}

// Marked already, or the program's own words.
const NOT_FOUND_IN = 'mark, button, .section-label, .note-table-summary'

function placesOf(text: string, term: string): number[] {
  const places: number[] = []
  const [shown, sought] = [withPlainBlanks(text), withPlainBlanks(term)]
  for (let at = shown.indexOf(sought); at >= 0; at = shown.indexOf(sought, at + term.length)) {
    places.push(at)
  }
  return places
}

// Amounts in tables are held together by others.
function withPlainBlanks(text: string): string {
  return text.replaceAll('\u00a0', ' ')
}

function rangeIn(node: Text, start: number, term: string): Range {
  const range = document.createRange()
  range.setStart(node, start)
  range.setEnd(node, start + term.length)
  return range
}
