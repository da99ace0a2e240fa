/*
 * Runs changeAtOnce once for each seed and expects no troubles; SYNC_SEEDS picks the range, such
 * as 3-5.
 */
import { expect, it } from 'vitest'
import { changeAtOnce } from './small-changes'

// As in the histories.
const [first = 1, last = first] = (process.env.SYNC_SEEDS ?? '1-4').split('-').map(Number)
const seeds = Array.from({ length: last - first + 1 }, (_, index) => first + index)

it.each(seeds)('T7: what several change at once stands there once, run %i', async seed => {
  expect(await changeAtOnce(seed)).toEqual([])
})
