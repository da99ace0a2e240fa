import { expect, it } from 'vitest'
import { layoutDiagram, naturalSizeFromViewBox } from './mermaid-layout'

it.each([
  ['larger than its frame', 'fill', [2000, 1000], [416, 216], null, 0.17, 0.17, true],
  ['smaller than its frame', 'fill', [200, 100], [800, 600], null, 1, 1, false],
  ['zoomed in', 'fill', [200, 100], [800, 600], 1.25, 1, 1.25, true],
  ['zoomed too far', 'fill', [200, 100], [800, 600], 9, 1, 4, true],
  ['zoomed out below the fit', 'fill', [2000, 1000], [416, 216], 0.01, 0.17, 0.17, true],
  ['with a height that follows it', 'hug', [1000, 500], [516, 0], null, 0.5, 0.5, true],
] as const)('a diagram %s', (_name, mode, natural, frame, zoom, fit, scale, hasControls) => {
  const size = ([width, height]: readonly [number, number]) => ({ width, height })
  const layout = layoutDiagram(size(natural), size(frame), mode, zoom)
  expect(layout).toMatchObject({ fit, scale, hasControls, bottomInset: hasControls ? 38 : 8 })
})

it.each([
  ['whole', 600, 446, 400 / 600, 400 / 600],
  ['whole at its own size', 600, 700, 1, 1],
  ['readable when it is very tall', 4000, 446, 0.1, 1],
])('a diagram is %s in a frame that may grow so high', (_name, height, maxHeight, fit, scale) => {
  const frame = { width: 800, height: 0 }
  const layout = layoutDiagram({ width: 200, height }, frame, 'hug', null, maxHeight)
  expect(layout).toMatchObject({ fit, scale, hasControls: fit < 1 })
})

it('needs a frame and a view box', () => {
  const diagram = { width: 10, height: 10 }
  expect(layoutDiagram(diagram, { width: 16, height: 99 }, 'hug', null)).toBeNull()
  expect(naturalSizeFromViewBox(' 0 0, 800 400 ')).toEqual({ width: 800, height: 400 })
  for (const wrong of [null, '0 0 800', '0 0 0 400', '0 0 a 400', '0 0 1 2 3']) {
    expect(naturalSizeFromViewBox(wrong)).toBeNull()
  }
})
