/*
 * Checks the catalogue, the points its shapes are drawn with, and the placing of a shape on a
 * canvas. The catalogue is built once and shared by the tests, which only read it. Expected
 * counts, points and frames are literal, so a new shape or a finer sampling of arcs needs new
 * numbers here.
 */
import { expect, it } from 'vitest'
import { buildShapeCatalog, buildShapeList } from './catalog'
import { arc, type Point, shapeBounds } from './geometry'
import { materializeShape } from './placing'

const catalog = buildShapeCatalog()
const shapes = buildShapeList(catalog)
const shape = (id: string) => shapes.find(each => each.id === id)!
const pointsOf = (id: string, line = 1) => {
  const { x, y, points = [] } = shape(id).elements[line]!
  return points.map(
    ([px, py]): Point => [Math.round((x + px) * 100) / 100, Math.round((y + py) * 100) / 100],
  )
}

it('shows borrowed shapes in their place, and lists every shape once', () => {
  expect(catalog.map(({ id, shapes }) => [id, shapes.length])).toEqual([
    ['basic', 16],
    ['flowchart', 10],
    ['c4', 8],
    ['bpmn', 10],
    ['db', 8],
    ['architecture', 19],
    ['network', 8],
  ])
  expect(catalog[0]?.shapes.slice(8, 10).map(({ id, set }) => [id, set])).toEqual([
    ['flow.document', 'flowchart'],
    ['c4.person', 'c4'],
  ])
  expect(new Set(shapes.map(({ id }) => id)).size).toBe(77)
  // The counts above add up to 79, and the two borrowed shapes in basic are left out here.
  expect(shapes).toHaveLength(77)
})

// Four times the steps of a quarter, and one for the start that is repeated at the end: radius 5
// takes 3 steps a quarter, hence 13.
it.each([
  [5, 13],
  [8, 17],
  [13, 21],
  [21, 25],
  [28, 29],
  [36, 33],
  [46, 37],
  [60, 41],
  [80, 49],
  [100, 53],
  [2, 9],
  [0.25, 5],
])('a circle of radius %s has %i points', (radius, count) => {
  expect(arc(0, 0, radius, radius, 0, 360)).toHaveLength(count)
})

it('draws a star', () => {
  expect(pointsOf('basic.star')).toEqual([
    [60, 0],
    [74.83, 44.87],
    [120, 45.84],
    [84, 74.53],
    [97.08, 120],
    [60, 92.87],
    [22.92, 120],
    [36, 74.53],
    [0, 45.84],
    [45.17, 44.87],
    [60, 0],
  ])
})

it('draws a cloud over a flat bottom', () => {
  const cloud = pointsOf('basic.cloud')
  expect(cloud).toHaveLength(49)
  // The last two points span the flat bottom, and the last repeats the first.
  expect([cloud[0], cloud.at(-2), cloud.at(-1)]).toEqual([
    [0, 96],
    [160, 96],
    [0, 96],
  ])
})

it('closes an outline once', () => {
  expect(pointsOf('basic.capsule')).toHaveLength(37)
})

it.each([
  ['flow.document', { x: 0, y: 0, width: 160, height: 92 }],
  ['c4.person', { x: 24, y: 4, width: 72, height: 136 }],
  ['arch.secret', { x: 0, y: 18, width: 100, height: 102 }],
  ['arch.serverlessFunction', { x: 8, y: 0, width: 56, height: 120 }],
  ['arch.eventBus', { x: 0, y: 0, width: 220, height: 40 }],
])('the base of %s holds its label', (id, frame) => {
  expect(shape(id).elements[0]).toMatchObject(frame)
})

const style = {
  strokeColor: '#e03131',
  strokeWidth: 4,
  strokeStyle: 'solid',
  fontFamily: 5,
  roughness: 1,
}

it('places a shape by its whole extent, in the style of the moment, as a group of its own', () => {
  let ids = 0
  const place = (id: string) =>
    materializeShape(shape(id), { center: { x: 500, y: 300 }, style, nextId: () => `n${ids++}` })
  const [bus, other] = [place('arch.eventBus'), place('arch.eventBus')]
  // The base is only 40 high, but the whole extent is 220 by 96, and that is centred: 500 - 110 =
  // 390 and 300 - 48 = 252.
  expect(shapeBounds(bus)).toEqual({ x: 390, y: 252, width: 220, height: 96 })
  const all = [...bus, ...other]
  expect(new Set(all.map(({ id }) => id)).size).toBe(all.length)
  // One group id for each placing, even of the same shape.
  expect(new Set(all.flatMap(({ groupIds }) => groupIds)).size).toBe(2)
  expect(place('c4.boundary')).toEqual([
    expect.objectContaining({
      ...style,
      roundness: { type: 3 },
      customData: { zelkoraShape: { id: 'c4.boundary' } },
    }),
  ])
})
