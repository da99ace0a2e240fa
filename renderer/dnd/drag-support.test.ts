/*
 * Checks that calendar slot ids come back unchanged from parsing and building, with a time or for
 * the whole day, and that near misses give null.
 */
import { expect, it } from 'vitest'
import { buildCalendarSlotZoneId, parseCalendarSlotZoneId } from './drag-support'

it.each([
  ['calendar-slot:2025-03-07', { dateKey: '2025-03-07', time: null }],
  ['calendar-slot:2025-03-07T09:30', { dateKey: '2025-03-07', time: '09:30' }],
])('reads %s and writes it again', (zoneId, slot) => {
  expect(parseCalendarSlotZoneId(zoneId)).toEqual(slot)
  expect(buildCalendarSlotZoneId(slot)).toBe(zoneId)
})

// A one-digit hour, added seconds, another prefix.
it.each(['calendar-slot:2025-03-07T9:30', 'calendar-slot:2025-03-07T09:30:00', 'row:2025-03-07'])(
  'takes %s for no slot',
  zoneId => expect(parseCalendarSlotZoneId(zoneId)).toBeNull(),
)
