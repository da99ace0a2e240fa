/*
 * Checks how stored palettes are cleaned, when the defaults step in, and that names match
 * regardless of case and outer spaces.
 */
import { expect, it } from 'vitest'
import { dedupLabels, filterLabelFromPalette, normalizeLabelPalette } from './label-palette'

// The last row is an array whose entries both drop out: a blank name and a number.
it.each([[[]], ['x'], [null], [[{ name: ' ' }, 7]]])('offers the default labels for %j', raw => {
  expect(normalizeLabelPalette(raw).map(label => label.name)).toEqual([
    'Срочно',
    'Баг',
    'Фича',
    'Дизайн',
  ])
})

it('cleans a stored palette and keeps the first of each name', () => {
  // The second entry loses to the first, and its colour goes with it.
  const stored = [{ name: ' Bug ' }, { name: 'bug', color: '#fff' }, { name: 2026, color: 'FFF' }]
  expect(normalizeLabelPalette(stored)).toEqual([
    { name: 'Bug', color: '#64748b' },
    { name: '2026', color: '#ffffff' },
  ])
})

it('tells labels apart by name, whatever its case', () => {
  const labels = ['Дом', ' дом', 'Сад'].map(name => ({ name, color: '#ffffff' }))
  expect(dedupLabels(labels).map(label => label.name)).toEqual(['Дом', 'Сад'])
  expect(filterLabelFromPalette(labels, 'ДОМ').map(label => label.name)).toEqual(['Сад'])
})
