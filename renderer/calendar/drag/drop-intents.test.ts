/*
 * Puts one drop per row through resolveDropIntent and compares what comes out. A row states just
 * the facts that differ from a plain note of project alpha over a calendar of all projects.
 */
import { expect, it } from 'vitest'
import { classifyCrossSurfaceZone, type DropIntentItemFacts } from '../../dnd'
import { type CalendarDropInput, resolveDropIntent } from './drop-intents'

/**
 * The null matters: it says that the page doesn't repeat, while a missing recurrence counts as not
 * loaded.
 */
const inTree: DropIntentItemFacts = { project_id: 'alpha', on_board: false, recurrence: null }
const dueAtTen = { kind: 'schedule', itemId: 'x', dateKey: '2026-03-05', time: '10:00' }

type Case = [
  name: string,
  zoneId: string,
  facts: Partial<CalendarDropInput>,
  // An intent, a reason, or null for a refusal without one.
  verdict: object | string | null,
]

const SLOT = 'calendar-slot:2026-03-05T10:00'

it.each<Case>([
  ['a page into the calendar', SLOT, {}, dueAtTen],
  ['a whole day', 'calendar-slot:2026-03-05', {}, { ...dueAtTen, time: null }],
  ['a repeating page', SLOT, { item: { ...inTree, recurrence: 'W' } }, 'recurringSchedule'],
  [
    'a page that is not loaded',
    SLOT,
    { item: { project_id: 'alpha', on_board: false } },
    'factsLoading',
  ],
  ['another calendar', SLOT, { scopeProjectId: 'beta' }, 'foreignProjectCalendar'],
  ['a diagram', SLOT, { sourceKind: 'diagram-root' }, null],
])('%s', (_name, zoneId, facts, expected) => {
  // The row's facts come last and replace `item` as a whole, so a row that leaves out recurrence
  // really has none.
  const verdict = resolveDropIntent({
    sourceKind: 'note',
    sourceId: 'x',
    item: inTree,
    zone: classifyCrossSurfaceZone(zoneId, []),
    scopeProjectId: null,
    ...facts,
  })
  expect(verdict.kind === 'intent' ? verdict.intent : verdict.reasonKey).toEqual(expected)
})
