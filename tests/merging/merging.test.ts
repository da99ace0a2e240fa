import { expect, it } from 'vitest'
import { troublesIn } from './examples'

// `npm run merging` looks at more of them, and at all that can go wrong.
it('loses nothing of what two have written on one page', () => {
  const { found } = troublesIn(1, 500)
  expect(found.filter(({ trouble }) => trouble === 'lost')).toEqual([])
})
