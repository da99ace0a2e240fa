/*
 * Runs a table of drops between tree, board and calendar through the rules and compares each
 * verdict with the expected one. A row's zone id first goes through the classifier, with two known
 * columns, and its facts are laid over a default input, so a row names only what differs from an
 * ordinary page. The verdict is then reduced to one value that fits the row's last entry.
 */
import { expect, it } from 'vitest'
import {
  classifyCrossSurfaceZone,
  type DropIntentInput,
  type DropIntentItemFacts,
  resolveDropIntent,
} from './drop-intents'

/**
 * The null matters: were `recurrence` left out, the plain drops into the calendar would end in
 * 'factsLoading'.
 */
const inTree: DropIntentItemFacts = { project_id: 'alpha', on_board: false, recurrence: null }
const onBoard = { ...inTree, on_board: true }
const toBoard = { kind: 'move-to-board', itemId: 'x', columnId: 'todo' }
const dueAtTen = { kind: 'schedule', itemId: 'x', dateKey: '2026-03-05', time: '10:00' }

type Case = [
  name: string,
  sourceKind: DropIntentInput['sourceKind'],
  zoneId: string,
  facts: Partial<DropIntentInput>,
  // An intent, a reason, null for a refusal without one, or undefined: not between surfaces.
  verdict: object | string | null | undefined,
]

const SLOT = 'calendar-slot:2026-03-05T10:00'

it.each<Case>([
  ['a page onto a column', 'note', 'todo', {}, toBoard],
  ['onto another project', 'note', 'todo', { scopeProjectId: 'beta' }, 'foreignProjectBoard'],
  ['a page that is there already', 'note', 'todo', { item: onBoard }, null],
  ['a page nobody knows', 'note', 'todo', { item: null }, null],
  ['a diagram onto a column', 'diagram-root', 'todo', {}, null],
  ['a project onto a column', 'project', 'todo', {}, null],
  ['a card onto a column', 'kanban-card', 'todo', { item: onBoard }, undefined],
  ['a page into the calendar', 'note', SLOT, {}, dueAtTen],
  ['a whole day', 'note', 'calendar-slot:2026-03-05', {}, { ...dueAtTen, time: null }],
  ['a repeating page', 'note', SLOT, { item: { ...inTree, recurrence: 'W' } }, 'recurringSchedule'],
  [
    'a page that is not loaded',
    'note',
    SLOT,
    { item: { project_id: 'alpha', on_board: false } },
    'factsLoading',
  ],
  ['another calendar', 'note', SLOT, { scopeProjectId: 'beta' }, 'foreignProjectCalendar'],
  [
    'a card into a folder',
    'kanban-card',
    'item-folder-target:alpha:docs',
    { item: onBoard },
    { kind: 'return-to-tree', itemId: 'x', projectId: 'alpha', folderId: 'docs' },
  ],
  [
    'a card of several',
    'kanban-card',
    'project-row:alpha',
    { item: onBoard, selectedCardCount: 3 },
    'multiSelectTree',
  ],
  [
    'a card into an archived project',
    'kanban-card',
    'project-row:alpha',
    { item: onBoard, targetProjectStatus: 'archived' },
    null,
  ],
  ['a page within the tree', 'note', 'project-row:alpha', {}, undefined],
  ['a card onto a folder of projects', 'kanban-card', 'folder-target:w', {}, undefined],
])('%s', (_name, sourceKind, zoneId, facts, expected) => {
  // The spread stands last so that a row's facts win. It replaces `item` as a whole and merges
  // nothing, which is how the page that is not loaded comes to have no `recurrence`.
  const verdict = resolveDropIntent({
    sourceKind,
    sourceId: 'x',
    item: inTree,
    zone: classifyCrossSurfaceZone(zoneId, ['todo', 'done']),
    scopeProjectId: null,
    targetProjectStatus: 'active',
    selectedCardCount: 1,
    ...facts,
  })
  // A null verdict becomes undefined here, while a refusal without a reason stays null, so the two
  // outcomes remain distinct in the table.
  const said = verdict?.kind === 'intent' ? verdict.intent : verdict?.reasonKey
  expect(said).toEqual(expected)
})
