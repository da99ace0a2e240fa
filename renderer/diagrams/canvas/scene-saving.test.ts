/*
 * Drives the saving of a scene on fake timers, with counters in place of the tab. The first report
 * settles the canvas by way of the fonts promise, later edits wait 300 ms, and readBody or
 * stopping takes the scene before that delay is over.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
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

function setUp(stored = scene('a')) {
  const seen = { bodies: [] as string[], pending: 0, settled: 0, refused: 0 }
  const saving = createSceneSaving({
    stored,
    body: 'as stored',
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
  // No time passes, but the fonts promise resolves and settles the gate with the first report as
  // its base.
  await vi.advanceTimersByTimeAsync(0)
  expect(saving.readBody()).toBe('as stored')
  saving.report(scene('a', 'b'))
  // The tab must know before it has the stroke.
  expect(seen).toMatchObject({ settled: 1, pending: 1, bodies: [] })
  await vi.advanceTimersByTimeAsync(300)
  expect(seen.bodies).toEqual([expect.stringContaining('"b"')])
  saving.report(scene('a', 'b', 'c'))
  // This also cancels the waiting emission, so the tab gets no second call for c.
  expect(saving.readBody()).toContain('"c"')
  await vi.advanceTimersByTimeAsync(1000)
  expect(seen.bodies).toHaveLength(1)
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
  // Without any report the cap of 5000 ms settles the canvas, and the stored scene becomes the
  // guard.
  await vi.advanceTimersByTimeAsync(5000)
  expect(seen.settled).toBe(1)
  saving.report(scene('a'))
  await vi.advanceTimersByTimeAsync(300)
  // The emission has failed and told of it already; asking again throws without telling twice.
  expect(() => saving.readBody()).toThrow()
  expect(seen).toMatchObject({ refused: 1, bodies: [] })
})
