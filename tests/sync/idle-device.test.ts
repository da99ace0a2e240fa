/*
 * Runs the scenario once per seed, 1 to 12 unless SYNC_SEEDS names others such as "7" or "20-25",
 * and expects no troubles.
 */
import { expect, it } from 'vitest'
import { lieThere } from './idle-device'

// As in the histories.
const [first = 1, last = first] = (process.env.SYNC_SEEDS ?? '1-12').split('-').map(Number)
const seeds = Array.from({ length: last - first + 1 }, (_, index) => first + index)

it.each(seeds)(
  'T7: nobody is asked because of a device that only lies there, run %i',
  async seed => {
    expect(await lieThere(seed)).toEqual([])
  },
)
