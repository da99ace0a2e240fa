// @vitest-environment jsdom
import { describe, expect, it } from 'vitest'
import { buildShapeCatalog, buildShapeList } from '../../../shared/shapes/catalog'
import { places } from '../../shell'
import {
  bumpFrequentShape,
  loadShapePaletteState,
  resolveFrequentShapes,
  saveShapePaletteState,
} from './palette-state'
import { groupShapesBySet, searchShapes } from './shape-search'

/**
 * Built once for all the tests below, which only read it.
 */
const catalog = buildShapeCatalog()
const shapes = buildShapeList(catalog)

// Letter case and spaces around the query don't count, and part of a word is enough. A match may
// also come from a synonym.
it.each([
  ['ЗВЕЗД', ['basic: basic.star']],
  [' РОМБ ', ['basic: basic.diamond', 'flowchart: flow.decision']],
  ['контейнер', ['c4: c4.container', 'architecture: arch.runtimeContainer']],
  ['база данных', ['c4: c4.database']],
  ['документ', ['flowchart: flow.document']],
  ['kafka', ['architecture: arch.queue']],
  ['нет такой', []],
])('finds by "%s"', (query, found) => {
  const groups = groupShapesBySet(catalog, searchShapes(shapes, query))
  // Groups are compared in order too, so the sets must come out as the catalogue lists them.
  expect(groups.map(({ set, shapes }) => `${set.id}: ${shapes.map(({ id }) => id)}`)).toEqual(found)
})

describe('frequent shapes', () => {
  it('are ordered by uses, of which later ones count more', () => {
    // The index of each use serves as its time. Counted up: circle 2, gone 3, star 1, data 1, and
    // the note once at -1.
    const used = ['basic.circle', 'gone', 'basic.star', 'gone', 'gone', 'flow.data', 'basic.circle']
    const frequent = used.reduce(
      (entries, id, at) => bumpFrequentShape(entries, id, at),
      bumpFrequentShape([], 'basic.note', -1),
    )
    // Stored entries stay in the order of first use. Sorting is left to resolveFrequentShapes.
    expect(frequent.map(({ id }) => id)).toEqual([
      'basic.note',
      'basic.circle',
      'gone',
      'basic.star',
      'flow.data',
    ])
    // 'gone' has the most uses but no shape in the catalogue, so it drops out. Circle leads with
    // two uses; the three with one use follow from the latest to the earliest.
    expect(resolveFrequentShapes(shapes, frequent).map(({ id }) => id)).toEqual([
      'basic.circle',
      'flow.data',
      'basic.star',
      'basic.note',
    ])
  })

  it('are six at most', () => {
    // With equal hits only the time decides, so the last six shapes win, the latest first.
    const frequent = shapes.map(({ id }, at) => ({ id, hits: 1, at }))
    expect(resolveFrequentShapes(shapes, frequent)).toEqual(shapes.slice(-6).reverse())
  })
})

describe('what the palette remembers', () => {
  const store = (state: unknown) => places.setItem('zelkora.shapePalette.v2', JSON.stringify(state))
  // Null for expanded means that no shelf was ever toggled, which differs from an empty list.
  const nothing = { open: false, frequent: [], expanded: null }

  // The damage is dropped piece by piece: 'true' is no boolean and '1' no number, yet 'c4'
  // survives between its bad neighbours.
  it.each([
    ['nothing yet', null, nothing],
    [
      'a record with damaged parts',
      { open: 'true', frequent: [{ id: 'a', hits: '1', at: 1 }, null], expanded: [1, 'c4', null] },
      { ...nothing, expanded: ['c4'] },
    ],
  ])('%s', (_name, current, state) => {
    store(current)
    expect(loadShapePaletteState()).toEqual(state)
  })

  // Each save names only the part it changes. The second one must not wipe the shelves that the
  // first has stored.
  it('keeps what another palette wrote', () => {
    store(null)
    saveShapePaletteState({ expanded: ['c4'] })
    saveShapePaletteState({ open: true })
    const state = { open: true, frequent: [], expanded: ['c4'] }
    expect(loadShapePaletteState()).toEqual(state)
  })
})
