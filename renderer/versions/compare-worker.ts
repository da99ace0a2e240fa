/*
 * Compares the texts of two versions in a worker, so that the window stays free meanwhile. One
 * message with a pair brings one answer: diff lines, an empty list for equal texts, or null.
 */
import { bodyToComparedText } from '../../shared/pages/plain-text'
import type { ItemVersion } from '../../shared/records'
import { diffLinesWithWordHighlights, type TextDiffLine } from '../../shared/text/text-diff'

export interface ComparedVersions {
  older: ItemVersion
  newer: ItemVersion
}

// Null: the texts are too large.
export type ComparedTexts = TextDiffLine[] | null

addEventListener('message', ({ data }: MessageEvent<ComparedVersions>) => {
  const [older, newer] = [bodyToComparedText(data.older), bodyToComparedText(data.newer)]
  // Formats alone may have changed.
  const lines: ComparedTexts = older === newer ? [] : diffLinesWithWordHighlights(older, newer)
  postMessage(lines)
})
