/*
 * Checks how sortSidebarEntries orders two entries by rank, old number, title and id. Each case
 * lays its fields over entries that are otherwise titled and named a and b.
 */
import { describe, expect, it } from 'vitest'
import { sortSidebarEntries } from './sidebar-entry'

describe('the order of entries', () => {
  // In the first case 'Z' (code unit 90) precedes 'a' (97), while an alphabetical comparison would
  // put a0 first.
  it.each([
    ['by rank, whatever the language', [{ sidebar_rank: 'a0' }, { sidebar_rank: 'Zz' }], 'b a'],
    [
      'equal ranks by title, not by the old numbers',
      [
        { sidebar_rank: 'a0', title: 'я', sidebar_sort_order: 1 },
        { sidebar_rank: 'a0', title: 'Б', sidebar_sort_order: 2 },
      ],
      'b a',
    ],
    [
      'by the old numbers as long as one has no rank',
      [{ sidebar_rank: 'a0', sidebar_sort_order: 2 }, { sidebar_sort_order: 1 }],
      'b a',
    ],
    ['titles of one spelling by id', [{ title: 'План' }, { title: 'план' }], 'a b'],
  ])('%s', (_name, [a, b], order) => {
    const sorted = sortSidebarEntries([
      { id: 'a', title: 'a', ...a },
      { id: 'b', title: 'b', ...b },
    ])
    expect(sorted.map(({ id }) => id).join(' ')).toBe(order)
  })
})
