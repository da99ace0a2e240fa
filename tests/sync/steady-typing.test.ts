/*
 * Expects typeSteadily to report no problems for each seed; SYNC_SEEDS set to 7 runs that seed
 * alone.
 */
import { expect, it } from 'vitest'
import { typeSteadily } from './steady-typing'

// As in the histories.
const [first = 1, last = first] = (process.env.SYNC_SEEDS ?? '1-8').split('-').map(Number)
const seeds = Array.from({ length: last - first + 1 }, (_, index) => first + index)

it.each(seeds)('T7: nothing is lost that people type without a pause, run %i', async seed => {
  expect(await typeSteadily(seed)).toEqual([])
})
