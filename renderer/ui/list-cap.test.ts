import { expect, it } from 'vitest'
import { capListForRender } from './list-cap'

it.each([
  [200, 0, { shown: 200, hiddenCount: 0, nextChunk: 0 }],
  [450, 0, { shown: 200, hiddenCount: 250, nextChunk: 200 }],
  [450, 200, { shown: 400, hiddenCount: 50, nextChunk: 50 }],
  [450, 400, { shown: 450, hiddenCount: 0, nextChunk: 0 }],
])('draws of %d entries, %d of them asked for, what the cap allows', (length, extra, expected) => {
  const { visible, ...rest } = capListForRender(Array(length).fill(0), 200, extra)
  expect({ shown: visible.length, ...rest }).toEqual(expected)
})
