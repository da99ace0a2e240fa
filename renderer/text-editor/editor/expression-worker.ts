/*
 * Runs a search expression over texts in a worker, away from the page's own thread. It posts
 * `begun` before and `through` after, also when the expression throws.
 */
import { SEARCH_COUNT_CAP } from '../../../shared/limits'

export interface TriedExpression {
  search: string
  caseSensitive: boolean
  texts: readonly string[]
}

addEventListener('message', ({ data }: MessageEvent<TriedExpression>) => {
  postMessage('begun')
  try {
    goThrough(data)
  } catch {
    // What is wrong with it the search itself tells.
  }
  postMessage('through')
})

function goThrough({ search, caseSensitive, texts }: TriedExpression): void {
  const expression = new RegExp(search, caseSensitive ? 'gmu' : 'gmui')
  let count = 0
  for (const text of texts) {
    // The first match beyond the cap ends the run for all texts.
    for (const _ of text.matchAll(expression)) if (count++ === SEARCH_COUNT_CAP) return
  }
}
