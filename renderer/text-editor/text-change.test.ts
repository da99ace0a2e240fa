/*
 * Checks how many changes are found between two texts, and that applying them to the old one gives
 * the new one.
 */
import { expect, it } from 'vitest'
import { changedRanges } from './text-change'

it.each([
  ['one line', 'a\nb\nc\n', 'a\nbb\nc\n', 1],
  ['lines around one that stays', 'a\nb\nc', 'a1\nb\nc1\nd', 3],
  ['everything', 'a', '', 1],
  ['nothing', 'a\n', 'a\n', 0],
])('changes %s and leaves the rest', (_name, before, after, count) => {
  const changes = changedRanges(before, after)
  expect(changes).toHaveLength(count)
  // Applied from the last to the first, since all positions count in the old text.
  const changed = changes.reduceRight(
    (text, { from, to, insert }) => text.slice(0, from) + insert + text.slice(to),
    before,
  )
  expect(changed).toBe(after)
})
