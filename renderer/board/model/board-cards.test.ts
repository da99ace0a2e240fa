/*
 * Checks the board model with small boards of two projects: which columns and cards are shown,
 * what is counted, what the filters let through, and how clicks change a selection. A fixed clock
 * and a helper with default input let each case state only what matters to it.
 */
import { expect, it } from 'vitest'
import type { Item } from '../../../shared/records'
import { card } from '../testing'
import { type BoardInput, boardCards } from './board-cards'
import { type BoardFilters, EMPTY_BOARD_FILTERS } from './board-filters'
import { applyKanbanSelectionClick, NOTHING_SELECTED } from './card-selection'

const columns = [...'ABCD'].map(id => ({ id, label: id, color: '#111111' }))
/**
 * A Thursday at noon, local time. The dates in the cases below are chosen around it.
 */
const now = new Date(2026, 2, 5, 12)

/**
 * Project p uses A and B, q uses B and C, and D belongs to neither. The given input is spread last
 * and so overrides any default.
 */
function board(items: Item[], input: Partial<BoardInput> = {}) {
  return boardCards({
    items,
    kanban: { columns },
    kanbanColumnsByProject: { p: ['A', 'B'], q: ['B', 'C'] },
    currentProjectId: null,
    scopeProjectIds: ['p', 'q'],
    filters: EMPTY_BOARD_FILTERS,
    doneDisplay: 'hideOlderThan',
    hideDays: 7,
    now,
    ...input,
  })
}

const idsOf = (items: readonly Item[]) => items.map(item => item.id)

it('shows the columns of all projects, and those that still hold cards', () => {
  const view = board([
    card({ id: 'done here', status: 'B' }),
    card({ id: 'not here', status: 'B', project_id: 'q' }),
    card({ id: 'outside', status: 'D' }),
    card({ id: 'lost', status: 'gone' }),
    card({ id: 'first', status: 'A' }),
  ])
  expect(view.renderColumns.map(column => column.id)).toEqual(['A', 'B', 'C', 'D'])
  // D is in no project but still holds a card. The status "gone" is no column at all, so it adds
  // none.
  expect([...view.safetyNetColumnIds]).toEqual(['D'])
  expect(view.doneColumnId).toBe('C')
  // Both cards stand in B, which is the done column of p but not of q.
  expect(view.boardTasks.filter(view.isDoneItem).map(task => task.id)).toEqual(['done here'])
  expect(idsOf(view.getColumnTasks('A'))).toEqual(['first', 'lost'])
  expect(view.getColumnCount('A')).toBe(2)
  // The lost card is drawn and counted in the first column, yet the column's menu leaves it out,
  // since its status is not A.
  expect(idsOf(view.getColumnTasksForMenu('A'))).toEqual(['first'])
})

it('hides what was done a week ago, but counts it', () => {
  // Late in the evening on purpose: from 26 February at 23:00 to the clock's noon is only six and
  // a half days, yet the card counts as seven days old.
  const at = (day: number) => new Date(2026, 1, day, 23).toISOString()
  const view = board([
    card({ id: 'six days', status: 'B', updated_at: at(27) }),
    card({ id: 'seven days', status: 'B', updated_at: at(26) }),
  ])
  expect(idsOf(view.getColumnTasks('B'))).toEqual(['six days'])
  expect(view.getColumnCount('B')).toBe(2)
  expect(view.baseVisibleCount).toBe(1)
})

const day = (date: string) => ({ due_date: `2026-03-${date}` })
const label = (name: string) => ({ labels: [{ name, color: '#111111' }] })
/**
 * The week of the clock runs from Monday 2 to Sunday 8 March. The weekly series began on a Monday
 * in 2020, so it falls in that week and is not overdue.
 */
const tasks = [
  card({ id: 'late', ...day('04'), ...label('Дом') }),
  card({ id: 'today', ...day('05'), priority: 'high', ...label('Сад') }),
  card({ id: 'sunday', ...day('08'), ...label('дом'), priority: 'high' }),
  card({ id: 'next week', ...day('09') }),
  card({ id: 'series', due_date: '2020-01-06', recurrence: 'weekly' }),
  card({ id: 'some day' }),
]

// Label names match in any case. Values within one filter are alternatives, while different
// filters must all hold: "late" has a wanted label but not the priority.
it.each<[Partial<BoardFilters>, string[]]>([
  [{ labels: ['ДОМ'] }, ['late', 'sunday']],
  [{ labels: ['дом', 'сад'], priorities: ['high'] }, ['today', 'sunday']],
  [{ due: ['overdue'] }, ['late']],
  [{ due: ['today', 'none'] }, ['today', 'some day']],
  [{ due: ['week'] }, ['late', 'today', 'sunday', 'series']],
])('%j leaves %j', (filters, expected) => {
  const view = board(tasks, { filters: { ...EMPTY_BOARD_FILTERS, ...filters } })
  // The board's tasks are taken before any filter, so the test is applied here by hand.
  const shown = view.boardTasks.filter(view.passesFilters)
  expect(idsOf(shown)).toEqual(expected)
})

it('selects cards by click, one by one and in ranges', () => {
  const keys = { shiftKey: false, ctrlKey: false, metaKey: false }
  const click = (selection: typeof NOTHING_SELECTED, id: string, held: Partial<typeof keys>) =>
    applyKanbanSelectionClick(selection, { id, columnItemIds: [...'abcde'], ...keys, ...held })
  const one = click(NOTHING_SELECTED, 'b', { ctrlKey: true })
  const range = click(one, 'd', { shiftKey: true })
  expect([...range.ids]).toEqual(['b', 'c', 'd'])
  // The range still starts from b, the card clicked first, and replaces the earlier range.
  expect([...click(range, 'a', { shiftKey: true }).ids]).toEqual(['a', 'b'])
  expect([...click(range, 'c', { ctrlKey: true }).ids]).toEqual(['b', 'd'])
  // A card outside the given column has no range to span, so it is added to what is selected.
  expect([...click(range, 'x', { shiftKey: true }).ids]).toEqual(['b', 'c', 'd', 'x'])
})
