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

const catalog = buildShapeCatalog()
const shapes = buildShapeList(catalog)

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
  expect(groups.map(({ set, shapes }) => `${set.id}: ${shapes.map(({ id }) => id)}`)).toEqual(found)
})

describe('frequent shapes', () => {
  it('are ordered by uses, of which later ones count more', () => {
    const used = ['basic.circle', 'gone', 'basic.star', 'gone', 'gone', 'flow.data', 'basic.circle']
    const frequent = used.reduce(
      (entries, id, at) => bumpFrequentShape(entries, id, at),
      bumpFrequentShape([], 'basic.note', -1),
    )
    expect(frequent.map(({ id }) => id)).toEqual([
      'basic.note',
      'basic.circle',
      'gone',
      'basic.star',
      'flow.data',
    ])
    expect(resolveFrequentShapes(shapes, frequent).map(({ id }) => id)).toEqual([
      'basic.circle',
      'flow.data',
      'basic.star',
      'basic.note',
    ])
  })

  it('are six at most', () => {
    const frequent = shapes.map(({ id }, at) => ({ id, hits: 1, at }))
    expect(resolveFrequentShapes(shapes, frequent)).toEqual(shapes.slice(-6).reverse())
  })
})

describe('what the palette remembers', () => {
  const store = (version: number, state: unknown) =>
    places.setItem(`zelkora.shapePalette.v${version}`, JSON.stringify(state))
  const nothing = { open: false, frequent: [], expanded: null }
  const legacy = { open: true, recent: ['basic.circle', 'flow.process'], expanded: ['basic', 'c4'] }
  const migrated = {
    open: true,
    frequent: [
      { id: 'basic.circle', hits: 1, at: -1 },
      { id: 'flow.process', hits: 1, at: -2 },
    ],
    expanded: ['basic', 'c4', 'basic:more', 'frequent'],
  }

  it.each([
    ['nothing yet', null, null, nothing],
    ['an older record', null, legacy, migrated],
    ['a damaged record beside an older one', { open: true }, legacy, migrated],
    [
      'an older record without the basic shelf',
      null,
      { expanded: ['c4'] },
      { ...nothing, expanded: ['c4', 'frequent'] },
    ],
    [
      'a record with damaged parts',
      { open: 'true', frequent: [{ id: 'a', hits: '1', at: 1 }, null], expanded: [1, 'c4', null] },
      legacy,
      { ...nothing, expanded: ['c4'] },
    ],
  ])('%s', (_name, current, older, state) => {
    store(2, current)
    store(1, older)
    expect(loadShapePaletteState()).toEqual(state)
  })

  it('keeps what another palette wrote', () => {
    store(2, null)
    store(1, null)
    saveShapePaletteState({ expanded: ['c4'] })
    saveShapePaletteState({ open: true })
    const state = { open: true, frequent: [], expanded: ['c4'] }
    expect(loadShapePaletteState()).toEqual(state)
  })
})
