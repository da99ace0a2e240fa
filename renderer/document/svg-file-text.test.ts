// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { svgFileText } from './svg-file-text'

// Holds a no-break space, which must survive, and a vertical tab and half a surrogate pair, which
// XML forbids and which become spaces.
it('is a picture that any program opens, whatever its texts hold', () => {
  const svg = document.createElementNS('http://www.w3.org/2000/svg', 'svg')
  svg.textContent = '10\u00a0000 ₽\vи <ещё>\ud83d'
  const file = new DOMParser().parseFromString(svgFileText(svg), 'image/svg+xml')
  expect(file.documentElement.textContent).toBe('10\u00a0000 ₽ и <ещё> ')
})
