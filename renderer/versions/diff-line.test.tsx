/*
 * Draws diff lines to static markup and checks how much of a line's text is left in it.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, it } from 'vitest'
import { diffLinesWithWordHighlights } from '../../shared/text/text-diff'
import { DiffLine } from './diff-line'

it('draws of a line of megabytes no more than a window can wrap, and all that changed', () => {
  // Six characters 200,000 times are 1.2 million, far over the 5000 from which a line is cut.
  const text = 'слово '.repeat(200_000)
  const lines = diffLinesWithWordHighlights(text, `${text}конец`) ?? []
  const drawn = lines.map(line => renderToStaticMarkup(<DiffLine line={line} />))
  expect(drawn.join('').length).toBeLessThan(20_000)
  expect(drawn[1]).toContain('>конец</span>')
})

it('draws a paragraph whole, however many of its words changed', () => {
  // 72 and 1200 characters make 1272, under the limit, so no word may be missing.
  const text = `${'раз два '.repeat(9)}${'слово '.repeat(200)}`
  const lines = diffLinesWithWordHighlights(text, text.replaceAll('два', 'три')) ?? []
  const drawn = lines.map(line => renderToStaticMarkup(<DiffLine line={line} />))
  expect(drawn[0]?.replace(/<[^>]*>/g, '')).toBe(`- ${text}`)
})
