/*
 * Checks that oversized or malformed payloads are refused early and with the right issue. The
 * first group puts `withPayloadCap` around `failFastArray` and uses a recording list to see which
 * entries were read. The second calls the two reorder tests directly on raw values, where
 * undefined means no objection.
 */
import { describe, expect, it } from 'vitest'
import { z } from 'zod'
import {
  boardReorderUpdatesOverflow,
  countOverflow,
  failFastArray,
  reorderUpdatesOverflow,
  withPayloadCap,
} from './payload-caps'

// Numbers only, and a record of which entries were looked at.
function countingList() {
  // Filled before the check, so the entry that fails is recorded too.
  const seen: unknown[] = []
  const entry = z.unknown().superRefine((value, context) => {
    seen.push(value)
    if (typeof value !== 'number') context.addIssue('not a number')
  })
  return { seen, list: failFastArray(entry) }
}

describe('a capped list', () => {
  it('refuses one entry too many with the reason alone, without reading any', () => {
    const { seen, list } = countingList()
    const capped = withPayloadCap(list, countOverflow(3, 'too many'))
    // All four entries are strings, so reading even one would add a "not a number" issue to the
    // expected reason.
    const refused = capped.safeParse(['a', 'b', 'c', 'd'])
    expect(refused.error?.issues.map(issue => issue.message)).toEqual(['too many'])
    // Has to come before the parse below, which records 1, 2 and 3 in the same array.
    expect(seen).toEqual([])
    expect(capped.parse([1, 2, 3])).toEqual([1, 2, 3])
  })

  it('leaves a value that is no list to the schema inside', () => {
    const capped = withPayloadCap(failFastArray(z.string()), countOverflow(3, 'too many'))
    // The text has nine characters, over the cap of 3, but `countOverflow` measures arrays only.
    expect(capped.safeParse('long text').error?.issues).toMatchObject([
      { code: 'invalid_type', expected: 'array' },
    ])
  })

  it('stops at the first bad entry and names its place', () => {
    const { seen, list } = countingList()
    const refused = z.object({ ids: list }).safeParse({ ids: [1, 2, 'bad', 4, 'bad'] })
    // `failFastArray` puts the index 2 in front of the issue's path, and the object around it adds
    // `ids`.
    expect(refused.error?.issues.map(issue => issue.path)).toEqual([['ids', 2]])
    expect(seen).toEqual([1, 2, 'bad'])
  })

  it('reports eight issues of an entry at most, as they were raised', () => {
    // The empty object lacks all twelve fields; the issues kept are those of `field0` to `field7`.
    const fields = Array.from({ length: 12 }, (_, index) => [`field${index}`, z.string()])
    const refused = failFastArray(z.object(Object.fromEntries(fields))).safeParse([{}])
    expect(refused.error?.issues).toHaveLength(8)
    expect(refused.error?.issues[7]).toMatchObject({ code: 'invalid_type', path: [0, 'field7'] })
  })
})

describe('the size of a reorder', () => {
  // Repeating one id is fine here: these tests add up list lengths and don't look for duplicates.
  const ids = (count: number) => Array.from({ length: count }, () => 'id')

  // Each size makes one group. Groups are counted before ids, so nine empty ones are refused with
  // a total of 0.
  it.each([
    ['1,000 projects', reorderUpdatesOverflow, 'project_ids', [500, 500], undefined],
    [
      '1,001 projects',
      reorderUpdatesOverflow,
      'project_ids',
      [500, 501],
      'проектов в перестановке больше 1000',
    ],
    [
      '9 empty groups',
      reorderUpdatesOverflow,
      'project_ids',
      Array(9).fill(0),
      'групп в перестановке больше 8',
    ],
    ['100,000 cards', boardReorderUpdatesOverflow, 'item_ids', [99_999, 1], undefined],
    [
      '100,001 cards',
      boardReorderUpdatesOverflow,
      'item_ids',
      [99_999, 2],
      'карточек в перестановке больше 100000',
    ],
    [
      '17 empty columns',
      boardReorderUpdatesOverflow,
      'item_ids',
      Array(17).fill(0),
      'колонок в перестановке больше 16',
    ],
  ])('%s', (_name, overflow, key, sizes: number[], reason) => {
    expect(overflow(sizes.map(size => ({ [key]: ids(size) })))).toBe(reason)
  })

  it.each([[undefined], ['text'], [[null, 1, {}, { project_ids: 'text' }]]])(
    'leaves %j to the schema',
    raw => {
      expect(reorderUpdatesOverflow(raw)).toBeUndefined()
    },
  )
})
