/*
 * Covers the life of a board's column set: stored data of unknown form is normalized, labels and
 * limits are edited, and the set is filled up for saving. Normalizing drops or replaces what it
 * can't use instead of throwing, and edits return a new set, so a test can still compare with the
 * one before.
 */
import { describe, expect, it } from 'vitest'
import {
  DEFAULT_KANBAN_SETTINGS,
  isDefaultKanbanColumnLabel,
  isKanbanColumnsStructuralChange,
  isKanbanWipLimitExceeded,
  type KanbanSettings,
  KanbanSettingsSchema,
  normalizeKanbanColumnWipLimit,
  normalizeKanbanSettings,
  sanitizeKanbanSettingsForSave,
  updateKanbanColumnLabel,
  updateKanbanColumnWipLimit,
  validateKanbanColumnLabel,
} from './columns'

/**
 * Ids come from the position, so two sets of equal length have the same ids whatever their labels.
 */
function columns(...labels: string[]): KanbanSettings {
  return { columns: labels.map((label, at) => ({ id: `c${at}`, label, color: '#ffffff' })) }
}

describe('a stored column set', () => {
  // A blank id is empty once trimmed, and null is no record, so the last case also ends up without
  // columns.
  it.each([[null], [{ columns: [] }], [{ columns: 'x' }], [{ columns: [{ id: ' ' }, null] }]])(
    'without columns is the default one: %j',
    raw => expect(normalizeKanbanSettings(raw)).toEqual(DEFAULT_KANBAN_SETTINGS),
  )

  it('loses repeated columns and whatever is no icon, colour or limit', () => {
    // Ids are trimmed before they are compared, so the second "a" is a repeat and the first one
    // wins. The limit 2.9 is cut to 2, while 1000 is above 999 and dropped, not lowered.
    const raw = {
      columns: [
        { id: ' a ', label: ' First ', color: 'FFF', icon: ' Flag ', wipLimit: 2.9 },
        { id: 'a', label: 'Again', color: '#000000' },
        { id: 'b', color: 'red', icon: 'flag', wipLimit: 1000 },
      ],
    }
    expect(normalizeKanbanSettings(raw)).toEqual({
      columns: [
        { id: 'a', label: 'First', color: '#ffffff', icon: 'Flag', wipLimit: 2 },
        { id: 'b', label: '', color: '#6366f1' },
      ],
    })
  })

  it('is saved with every label filled', () => {
    const saved = sanitizeKanbanSettingsForSave(columns('', 'Ждут', ' '))
    // The number is the column's place in the set, not a count of the empty labels: the third
    // column becomes 3.
    expect(saved.columns.map(column => column.label)).toEqual(['Колонка 1', 'Ждут', 'Колонка 3'])
    expect(KanbanSettingsSchema.safeParse(saved).success).toBe(true)
  })
})

// Length is measured after trimming, so 43 typed characters with 40 between the spaces still pass.
it.each([
  ['   ', { ok: false, error: 'Введите название' }],
  ['x'.repeat(41), { ok: false, error: 'Слишком длинное название (макс. 40)' }],
  [`  ${'x'.repeat(40)} `, { ok: true, value: 'x'.repeat(40) }],
])('checks the label %j', (label, result) => {
  expect(validateKanbanColumnLabel(label)).toEqual(result)
})

it('changes the label and the limit of one column', () => {
  const before = columns('A', 'B')
  const limited = updateKanbanColumnWipLimit(before, 'c1', 5)
  expect(limited.columns[1]?.wipLimit).toBe(5)
  // 0 counts as no limit, so the old limit is removed and not stored as 0.
  expect(updateKanbanColumnWipLimit(limited, 'c1', 0)).toEqual(before)
  expect(updateKanbanColumnLabel(before, 'c0', ' C ')).toEqual(columns('C', 'B'))
  // A refused label gives back the very same object, not an equal copy.
  expect(updateKanbanColumnLabel(before, 'c0', ' ')).toBe(before)
})

it.each([0, 1000, -3, Number.NaN, '5'])('takes %s for no limit', raw => {
  expect(normalizeKanbanColumnWipLimit(raw)).toBeUndefined()
})

it('lets a column be full, but not more than full', () => {
  expect([5, 6].map(count => isKanbanWipLimitExceeded(count, 5))).toEqual([false, true])
})

// The older capitals count only for their own column. An id such as "constructor" has to be among
// the default columns first, so a property that every object inherits can't match.
it.each([
  ['done', ' СДЕЛАНО ', true],
  ['done', 'Сделано', true],
  ['todo', 'СДЕЛАНО', false],
  ['constructor', 'x', false],
])('tells whether %s has its default label in %j', (id, label, isDefault) => {
  expect(isDefaultKanbanColumnLabel(id, label)).toBe(isDefault)
})

it('takes only other columns or another order for a new structure', () => {
  const before = columns('A', 'B')
  const { columns: list } = before
  // Labels differ here but the ids are c0 and c1 in both, and only ids are compared, place by
  // place.
  expect(isKanbanColumnsStructuralChange(before, columns('C', 'D'))).toBe(false)
  expect(isKanbanColumnsStructuralChange(before, columns('A', 'B', 'C'))).toBe(true)
  expect(isKanbanColumnsStructuralChange(before, { columns: list.toReversed() })).toBe(true)
})
