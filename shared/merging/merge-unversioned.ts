import type { Sides } from './merge-changes'
import { mergeTexts } from './merge-texts'

// Of a text that keeps no versions. Where both changed the same words, `mine` holds: it is the later
// one.
export function mergeUnversioned({ began, mine, stored }: Sides<string>): string {
  return mergeTexts(began, mine, stored, 'text') ?? mine
}
