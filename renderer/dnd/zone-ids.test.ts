/*
 * Checks that zone ids and calendar slot ids survive reading and writing, and that other strings
 * are answered with null. Each valid pair is tested in both directions, so a format changed on one
 * side alone fails here.
 */
import { expect, it } from 'vitest'
import {
  buildCalendarSlotZoneId,
  buildZoneId,
  type DropZoneDescriptor,
  parseCalendarSlotZoneId,
  parseZoneId,
} from './zone-ids'

// Only the first colon after the prefix divides project from folder, so the folder 'f1:old' stays
// whole. The word that stands for null differs by kind.
it.each<[string, DropZoneDescriptor]>([
  ['entries:alpha:f1:old', { kind: 'entry-list', projectId: 'alpha', folderId: 'f1:old' }],
  ['entries:alpha:__none__', { kind: 'entry-list', projectId: 'alpha', folderId: null }],
  ['project-row:alpha', { kind: 'project-row', projectId: 'alpha' }],
  ['folder:w1', { kind: 'project-list', folderId: 'w1' }],
  ['folder:__none__', { kind: 'project-list', folderId: null }],
  ['item-folder-target:alpha:f1', { kind: 'item-folder-row', projectId: 'alpha', folderId: 'f1' }],
  [
    'item-folders:alpha:__root__',
    { kind: 'item-folder-children', projectId: 'alpha', parentId: null },
  ],
  ['folder-target:w1', { kind: 'workspace-folder-row', folderId: 'w1' }],
  ['workspace-folder-siblings:root', { kind: 'workspace-folder-children', parentId: null }],
  ['workspace-folders:root', { kind: 'workspace-folder-root' }],
  ['board-columns', { kind: 'board-columns' }],
  ['note-editor:n_1', { kind: 'note-editor', itemId: 'n_1' }],
])('%s', (zoneId, zone) => {
  expect(parseZoneId(zoneId)).toEqual(zone)
  expect(buildZoneId(zone)).toBe(zoneId)
})

// Column and slot ids must give null, because the classifier looks for a column only when no zone
// was parsed. The others lack a part or, like 'folder:a:b', have one too many.
it.each([
  'todo',
  'col_m1_abcde',
  'calendar-slot:2026-03-05',
  'entries:alpha:',
  'entries::f1',
  'item-folders:alpha',
  'folder:a:b',
  'note-editor:',
  '',
])('"%s" is no zone of the tree', zoneId => expect(parseZoneId(zoneId)).toBeNull())

it.each([
  ['calendar-slot:2025-03-07', { dateKey: '2025-03-07', time: null }],
  ['calendar-slot:2025-03-07T09:30', { dateKey: '2025-03-07', time: '09:30' }],
])('reads %s and writes it again', (zoneId, slot) => {
  expect(parseCalendarSlotZoneId(zoneId)).toEqual(slot)
  expect(buildCalendarSlotZoneId(slot)).toBe(zoneId)
})

// The pattern covers the whole string: a one-digit hour or added seconds make it fail rather than
// yield a slot without a time.
it.each(['calendar-slot:2025-03-07T9:30', 'calendar-slot:2025-03-07T09:30:00', 'row:2025-03-07'])(
  'takes %s for no slot',
  zoneId => expect(parseCalendarSlotZoneId(zoneId)).toBeNull(),
)
