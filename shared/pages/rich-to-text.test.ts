import { expect, it } from 'vitest'
import { richToText } from './rich-to-text'

// Reading on from each tag to the next quote once took a minute here.
it('reads a page of megabytes without a quote in it', () => {
  expect(richToText('<p>слово <strong>и</strong> дело</p>'.repeat(200_000))).toHaveLength(2_599_999)
})
