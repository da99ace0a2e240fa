/*
 * Checks which runs of digits after `#` count as a colour and which are passed over.
 */
import { expect, it } from 'vitest'
import { findHexColors } from './hex-swatches'

it('colours are three, six or eight digits, and end there', () => {
  const text = '#abc #AABBCC #11223344; #abcd #a1b2c #abcdefa #abcdefg #abc_ #123;'
  expect(findHexColors(text).map(({ color }) => color)).toEqual([
    '#abc',
    '#AABBCC',
    '#11223344',
    '#123',
  ])
})
