import { expect, it } from 'vitest'
import { costsOfLongPages, exampleOf, troublesIn } from './examples'

// `npm run merging` looks at more of them, and at all that can go wrong.
it('loses nothing of what two have written on one page', () => {
  const { wrong } = troublesIn(1, 300)
  const lost = wrong.filter(({ trouble }) => trouble === 'lost')
  expect(lost.slice(0, 3).map(({ run }) => exampleOf(run))).toEqual([])
})

it('makes nobody wait for a page of 1 MB', () => {
  for (const [page, cost] of costsOfLongPages()) expect(cost, page).toBeLessThan(3_000)
})
