import { JSDOM } from 'jsdom'
import { expect, it } from 'vitest'
import { canonicalizeNoteDocForPersist, NoteReader } from '../../shared/editor/index'
import { mergeTexts } from '../../shared/text/merge-texts'
import { withDeleted } from '../../shared/text/with-deleted'
import { changed } from './changes'
import { costsOfLongPages, exampleOf, troublesIn } from './examples'
import { htmlOf, textOf } from './page'
import { meetingOf } from './runs'

const FAULTS = [
  ...['doubled', 'lost', 'revived', 'written by nobody', 'an old version'],
  ...['tick of another', 'misplaced', 'another from the other side', 'a failure'],
]

// `npm run merging` looks at more of them, and at all that can go wrong.
it('leaves each thing once that stands on a page which several change at once', () => {
  const { wrong } = troublesIn(1, 60)
  const faults = wrong.filter(({ trouble }) => FAULTS.includes(trouble))
  expect(faults.slice(0, 3).map(({ run }) => exampleOf(run))).toEqual([])
})

// Of an older version that was gone on from, beside the newer text that comes back.
it('leaves out nothing that one of two has deleted, when it is put back', () => {
  const wordsIn = (text: string) => new Set(text.replace(/<[^<>]*>/g, ' ').match(/[\p{L}\p{N}]+/gu))
  let apart = 0
  for (let run = 1; run <= 300; run++) {
    const { hands, kind, page } = meetingOf(run)
    const format = kind === 'text' ? 'text' : 'html'
    const written = format === 'text' ? textOf : htmlOf
    const older = written(page)
    const [newer = '', now = ''] = hands.map(changes => written(changed(page, changes)))
    const since = withDeleted(older, now, format)
    const whole = since === null ? null : mergeTexts(older, newer, since, format)
    if (whole === null) {
      apart += 1
      continue
    }
    const isMended = hands[1]?.some(change => change.kind === 'write')
    const known = wordsIn(older)
    const wanted = new Set([...wordsIn(now)].filter(word => !known.has(word)))
    if (!isMended) for (const word of wordsIn(newer)) wanted.add(word)
    const left = wordsIn(whole)
    expect(
      [...wanted].filter(word => !left.has(word)),
      `run ${run}`,
    ).toEqual([])
  }
  expect(apart).toBeLessThan(10)
})

it('judges pages as the editor stores them', () => {
  const reader = new NoteReader(new JSDOM('<!doctype html>').window.document)
  for (let run = 1; run <= 24; run++) {
    const { hands, kind, page } = meetingOf(run)
    const pages = kind === 'text' ? [] : [page, ...hands.map(changes => changed(page, changes))]
    for (const html of pages.map(htmlOf)) {
      expect(canonicalizeNoteDocForPersist(reader.htmlToDoc(html)), `run ${run}`).toBe(html)
    }
  }
})

it('makes nobody wait for a long page', () => {
  for (const [page, cost] of costsOfLongPages(150_000)) expect(cost, page).toBeLessThan(2_000)
})
