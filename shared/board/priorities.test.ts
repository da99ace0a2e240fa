/*
 * Checks how stored priority levels are cleaned, labelled for saving and searched for a default.
 */
import { expect, it } from 'vitest'
import {
  DEFAULT_PRIORITY_SETTINGS,
  getDefaultPriorityId,
  normalizePrioritySettings,
  sanitizePrioritySettingsForSave,
} from './priorities'

const levels = (...ids: string[]) => ({
  levels: ids.map(id => ({ id, label: id, color: '#ffffff' })),
})

it('cleans a stored list and keeps each level once', () => {
  // The second "p" has a blank in front, yet counts as the same id; the empty id is dropped.
  expect(normalizePrioritySettings(levels('p', ' p', ''))).toEqual({
    levels: [{ id: 'p', label: 'p', color: '#ffffff', emphasis: false }],
  })
  expect(normalizePrioritySettings(levels(''))).toEqual(DEFAULT_PRIORITY_SETTINGS)
})

it('saves no level without a label', () => {
  const raw = {
    levels: [
      { id: 'a', label: ' ' },
      { id: 'b', label: 'Срочно' },
    ],
  }
  const saved = sanitizePrioritySettingsForSave(raw)
  expect(saved.levels.map(level => level.label)).toEqual(['Приоритет 1', 'Срочно'])
})

// Four levels without "medium" give index 4 / 2 = 2, which is "c"; a list with "medium" gives
// that, wherever it stands.
it.each([
  [undefined, 'medium'],
  [levels('a', 'b', 'c', 'd'), 'c'],
  [levels('a'), 'a'],
  [levels('a', 'b', 'medium'), 'medium'],
])('finds the usual level of a list', (settings, id) => {
  expect(getDefaultPriorityId(settings)).toBe(id)
})
