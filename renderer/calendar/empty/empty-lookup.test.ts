/*
 * Checks where an empty calendar leads, with a plain list of events in place of the real reader.
 * The grid shows the week from Monday, 2 March 2026, and hides the weekend.
 */
import { expect, it } from 'vitest'
import type { CalendarEvent } from '../../../shared/items/lists'
import { findEmptyInfo } from './empty-lookup'

const range = { from: '2026-03-02', toExclusive: '2026-03-09' }
const WEEKEND = [0, 6]

// "project day", all of them in whole days.
const events = (...texts: string[]) =>
  texts.map(text => {
    const [project_id = '', due_date = ''] = text.split(' ')
    return { id: text, project_id, due_date, all_day: true } as CalendarEvent
  })

function find(stored: CalendarEvent[], currentProjectId: string | null) {
  const spaceProjectIds = ['a', 'b', 'c']
  const projectIds = currentProjectId ? [currentProjectId] : spaceProjectIds
  return findEmptyInfo(
    range,
    { currentProjectId, projectIds, spaceProjectIds },
    WEEKEND,
    async ({ from, toExclusive }, ids) =>
      stored.filter(
        ({ project_id, due_date = '' }) =>
          ids.includes(project_id) && due_date! >= from && due_date! < toExclusive,
      ),
  )
}

// The 14th is a hidden Saturday, and the 12th comes before the 17th although it stands last. In
// the second row, 2027-03-08 is the last day before the horizon, which excludes 2027-03-09.
it.each([
  ['the nearest day that is shown', ['a 2026-03-14', 'a 2026-03-17', 'a 2026-03-12'], '2026-03-12'],
  ['within a year', ['a 2027-03-08'], '2027-03-08'],
])('leads to %s', async (_name, stored, day) => {
  const nearestDay = new Date(`${day}T00:00`)
  expect(await find(events(...stored), 'a')).toEqual({ kind: 'range', nearestDay })
})

it('names the other projects of the space that have dates, the fullest first', async () => {
  // Project a has just a hidden Saturday within the week, so nothing lies ahead for it. The others
  // are counted from the start of the week: two for c, one for b.
  const stored = events('b 2026-03-03', 'c 2026-04-06', 'c 2026-04-07', 'a 2026-03-07')
  expect(await find(stored, 'a')).toEqual({
    kind: 'project',
    routes: [
      { id: 'c', count: 2 },
      { id: 'b', count: 1 },
    ],
  })
  // A hidden Saturday makes no route to another project either.
  expect(await find(events('b 2026-03-07'), 'a')).toEqual({ kind: 'space' })
  expect(await find(events('b 2028-03-07'), null)).toEqual({ kind: 'space' })
})
