/*
 * Checks how stored settings for the done column are read and what they then do to a card.
 * Unusable settings fall back to defaults, and visibility is decided from status, mode, age and
 * the board flag together.
 */
import { describe, expect, it } from 'vitest'
import {
  isBoardBaseVisible,
  type KanbanDoneDisplay,
  resolveKanbanDoneDisplay,
  resolveKanbanDoneHideDays,
} from './done-display'

it.each([
  ['collapse', 'hideOlderThan'],
  ['hideCards', 'hideColumn'],
  ['show', 'show'],
  ['', 'hideOlderThan'],
  [undefined, 'hideOlderThan'],
])('reads the stored mode %j', (raw, mode) => {
  expect(resolveKanbanDoneDisplay(raw)).toBe(mode)
})

// Fractions are cut off. Numbers outside 1 to 365 become the default 7 and are not moved to the
// nearest bound.
it.each([
  [30.8, 30],
  [0, 7],
  [366, 7],
  [Number.NaN, 7],
  ['30', 7],
])('reads %s days', (raw, days) => {
  expect(resolveKanbanDoneHideDays(raw)).toBe(days)
})

describe('a card on the board', () => {
  // Months count from 0, so this is 8 December, five minutes past midnight local time. With 7 days
  // the cutoff is the start of 2 December.
  const now = new Date(2026, 11, 8, 0, 5)
  const card = (status: string, updated_at: string, on_board = true) => ({
    status,
    updated_at,
    on_board,
  })
  // Late in the evening: days of the calendar count, not spans of 24 hours.
  const weekAgo = new Date(2026, 11, 1, 23, 50).toISOString()
  // One minute after the cutoff, so the card stays.
  const sixDaysAgo = new Date(2026, 11, 2, 0, 1).toISOString()

  it.each<[string, ReturnType<typeof card>, KanbanDoneDisplay, boolean]>([
    ['done a week ago', card('done', weekAgo), 'hideOlderThan', false],
    ['done six days ago', card('done', sixDaysAgo), 'hideOlderThan', true],
    ['done on a day without a time', card('done', '2026-12-01'), 'hideOlderThan', false],
    ['done at a time nobody can read', card('done', 'yesterday'), 'hideOlderThan', true],
    ['done long ago where all show', card('done', weekAgo), 'show', true],
    ['done where the column is hidden', card('done', sixDaysAgo), 'hideColumn', false],
    ['old, but not done', card('todo', '2020-01-01'), 'hideOlderThan', true],
    ['archived', card('archived', sixDaysAgo), 'show', false],
    ['taken off the board', card('todo', sixDaysAgo, false), 'show', false],
  ])('%s', (_name, row, mode, isVisible) => {
    // A fixed now keeps the results independent of the day the tests run.
    const opts = { doneColumnId: 'done', mode, hideDays: 7, now }
    expect(isBoardBaseVisible(row, opts)).toBe(isVisible)
  })
})
