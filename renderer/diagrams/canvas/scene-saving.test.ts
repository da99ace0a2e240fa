import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { emptyScene, serializeExcalidrawDiagramBody } from '../../../shared/pages/diagram-body'
import { createSceneSaving } from './scene-saving'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

const scene = (...ids: string[]) => ({
  elements: ids.map((id, version) => ({ id, version })),
  appState: {},
  files: {},
})

function setUp(stored = scene('a'), body = 'as stored') {
  const seen = { bodies: [] as string[], pending: 0, settled: 0, refused: 0 }
  const saving = createSceneSaving({
    stored,
    body,
    onBody: body => seen.bodies.push(body),
    onPendingEdit: () => seen.pending++,
    onSettled: () => seen.settled++,
    onRefused: () => seen.refused++,
    whenFontsAreReady: () => Promise.resolve(),
  })
  return { saving, seen, stop: saving.start() }
}

it('hands a stroke over soon, and at once when it is asked', async () => {
  const { saving, seen } = setUp()
  saving.report(scene('a'))
  await vi.advanceTimersByTimeAsync(0)
  expect(saving.readBody()).toBe('as stored')
  saving.report(scene('a', 'b'))
  // The tab must know before it has the stroke.
  expect(seen).toMatchObject({ settled: 1, pending: 1, bodies: [] })
  await vi.advanceTimersByTimeAsync(300)
  expect(seen.bodies).toEqual([expect.stringContaining('"b"')])
  saving.report(scene('a', 'b', 'c'))
  expect(saving.readBody()).toContain('"c"')
  await vi.advanceTimersByTimeAsync(1000)
  expect(seen.bodies).toHaveLength(1)
})

it('keeps what was drawn elsewhere beside what is drawn here, before the canvas shows it and after', async () => {
  const text = (...ids: string[]) =>
    serializeExcalidrawDiagramBody({ ...emptyScene(), ...scene(...ids) })
  const { saving, seen } = setUp(scene('a'), text('a'))
  saving.report(scene('a'))
  await vi.advanceTimersByTimeAsync(0)
  expect(saving.bring(text('a'))).toBe(false)
  expect(saving.bring(text('a', 'b'))).toBe(true)
  expect(saving.readBody()).toBe(text('a', 'b'))
  saving.report(scene('a', 'c'))
  await vi.advanceTimersByTimeAsync(300)
  const shapes = (body: string) => [...body.matchAll(/"id": "(.)"/g)].map(([, id]) => id).sort()
  expect(seen.bodies.map(shapes)).toEqual([['a', 'b', 'c']])
  expect(saving.bring(seen.bodies[0]!)).toBe(true)

  saving.showed(scene('a', 'b', 'c'))
  expect(saving.bring(seen.bodies[0]!)).toBe(false)
  expect(saving.readBody()).toBe(seen.bodies[0])
  saving.report(scene('a', 'b', 'c', 'd'))
  expect(shapes(saving.readBody())).toEqual(['a', 'b', 'c', 'd'])
})

it('hands the last stroke over when the canvas goes', async () => {
  const { saving, seen, stop } = setUp()
  saving.report(scene('a'))
  await vi.advanceTimersByTimeAsync(0)
  saving.report(scene('a', 'b'))
  stop()
  expect(seen.bodies).toEqual([expect.stringContaining('"b"')])
})

it('tells once that a canvas which lost a part cannot be saved', async () => {
  const { saving, seen } = setUp(scene('a', 'b'))
  await vi.advanceTimersByTimeAsync(5000)
  expect(seen.settled).toBe(1)
  saving.report(scene('a'))
  await vi.advanceTimersByTimeAsync(300)
  expect(() => saving.readBody()).toThrow()
  expect(seen).toMatchObject({ refused: 1, bodies: [] })
})
