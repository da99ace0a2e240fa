import { foldCase } from '../../shared/text/fold-letters'

// Excerpts come as plain text, each match in it between "[[" and "]]".

interface SnippetSegment {
  text: string
  match: boolean
}

function parseSnippetSegments(excerpt: string): SnippetSegment[] {
  return excerpt
    .split(/\[\[(.+?)\]\]/)
    .map((text, place) => ({ text, match: place % 2 === 1 }))
    .filter(({ text }) => text !== '')
}

export function firstSnippetMatch(excerpt: string | null | undefined): string | null {
  const segments = parseSnippetSegments(excerpt ?? '')
  return segments.find(({ text, match }) => match && text.trim() !== '')?.text ?? null
}

// What to mark in the whole text.
export function matchTermsFromExcerpt(excerpt: string | null | undefined): string[] {
  const terms = parseSnippetSegments(excerpt ?? '')
    .filter(({ match }) => match)
    .map(({ text }) => foldCase(text.trim()))
  return [...new Set(terms)].filter(term => term.length >= 2)
}

export function HighlightedSnippet({ text }: { text: string }) {
  return parseSnippetSegments(text).map(({ text: part, match }, place) =>
    // biome-ignore lint/suspicious/noArrayIndexKey: the parts have no other name
    match ? <mark key={place}>{part}</mark> : part,
  )
}
