import { expect, it, vi } from 'vitest'
import { runHistory } from './history'
import { repeatableId, repeatableNow } from './random'

vi.mock(import('../../backend/ids'), async original => ({
  ...(await original()),
  randomId: (length: number) => repeatableId(length),
}))
vi.spyOn(performance, 'now').mockImplementation(repeatableNow)
// Nor does anything begin by itself.
vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval'] })

// A seed repeats its run: SYNC_SEEDS=17 for one, SYNC_SEEDS=1-1000 for many.
const [first = 1, last = first] = (process.env.SYNC_SEEDS ?? '1-24').split('-').map(Number)
const seeds = Array.from({ length: last - first + 1 }, (_, index) => first + index)

it.each(seeds)('S1, S2: no text is lost and all are equal in the end, run %i', async seed => {
  expect(await runHistory(seed)).toEqual([])
})
