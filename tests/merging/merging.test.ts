/*
 * Tries merging on runs 1 to 60, holds the pages of runs 1 to 24 against what the editor would
 * store, and limits the processor time that long pages take.
 */
import { JSDOM } from 'jsdom'
import { expect, it } from 'vitest'
import { canonicalizeNoteDocForPersist, NoteReader } from '../../shared/editor/index'
import { changed } from './changes'
import { costsOfLongPages, exampleOf, troublesIn } from './examples'
import { htmlOf } from './page'
import { meetingOf } from './runs'

const FAULTS = [
  ...['doubled', 'lost', 'revived', 'written by nobody', 'an old version'],
  ...['tick of another', 'misplaced', 'another from the other side', 'a failure'],
]

// `npm run merging` looks at more of them, and at all that can go wrong.
it('leaves each thing once that stands on a page which several change at once', () => {
  const { wrong } = troublesIn(1, 60)
  const faults = wrong.filter(({ trouble }) => FAULTS.includes(trouble))
  // Compared with an empty list, so that a failure prints the examples themselves. Three at most,
  // since each is first made smaller.
  expect(faults.slice(0, 3).map(({ run }) => exampleOf(run))).toEqual([])
})

it('judges pages as the editor stores them', () => {
  const reader = new NoteReader(new JSDOM('<!doctype html>').window.document)
  for (let run = 1; run <= 24; run++) {
    const { hands, kind, page } = meetingOf(run)
    // The page before and after each hand's changes, not the merged one. Runs of plain text have
    // no HTML to compare.
    const pages = kind === 'text' ? [] : [page, ...hands.map(changes => changed(page, changes))]
    for (const html of pages.map(htmlOf)) {
      expect(canonicalizeNoteDocForPersist(reader.htmlToDoc(html)), `run ${run}`).toBe(html)
    }
  }
})

it('makes nobody wait for a long page', () => {
  for (const [page, cost] of costsOfLongPages(150_000)) expect(cost, page).toBeLessThan(2_000)
})
