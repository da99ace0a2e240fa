import { expect, it } from 'vitest'
import { keepUnchanged } from './keep-unchanged'

const copy = <Value>(value: Value): Value => JSON.parse(JSON.stringify(value))
const before = { rows: [{ id: 'a', tags: ['x'] }, { id: 'b' }], count: { a: 1 }, date: null }

it.each([
  ['a changed field', { ...before, date: '2026-01-01' }],
  ['a field less', { rows: before.rows, count: before.count }],
  ['a field more', { ...before, more: 1 }],
  ['a field that says nothing in place of another', { rows: before.rows, date: null, x: null }],
  ['a new first row', { ...before, rows: [{ id: 'c' }, ...before.rows] }],
  ['a row less', { ...before, rows: before.rows.slice(1) }],
  ['rows that changed places', { ...before, rows: before.rows.toReversed() }],
  ['a list in place of a record', { ...before, count: [] }],
])('takes over %s and keeps the rest', (_name, next) => {
  const kept = keepUnchanged(before, copy(next))
  expect(kept).toEqual(next)
  expect(kept).not.toBe(before)
  for (const row of kept.rows) {
    const known = before.rows.find(({ id }) => id === row.id)
    if (known) expect(row).toBe(known)
  }
})

it('is the same value when nothing changed', () => {
  expect(keepUnchanged(before, copy(before))).toBe(before)
})
