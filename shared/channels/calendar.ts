import { z } from 'zod'
import type { CalendarEvent } from '../items/lists'
import { COLLECTION_MAX_IDS } from '../limits'
import {
  CappedItemId,
  CappedProjectId,
  countOverflow,
  failFastArray,
  withPayloadCap,
} from '../payload-caps'
import type { Item } from '../records'
import { parseDay } from '../schedule/days'
import type { SchedulePatch } from '../schedule/schedule'
import { request } from './channel'
import { ScheduleMoment } from './item-payloads'

const Day = z.string().refine(text => parseDay(text) !== null, 'Ожидается дата YYYY-MM-DD')

// An event of a series stands for one occurrence. It is the series that can be written.
const WrittenId = CappedItemId.refine(
  id => !id.includes('@'),
  'Недопустимый идентификатор элемента',
)

// An item's schedule as it was, to put it back.
export type ScheduleSnapshot = SchedulePatch & { recurrence: string | null }

export const calendarChannels = {
  'calendar:events': request(
    z.object({
      from: Day,
      // The first day that is no longer asked for.
      to: Day,
      projectIds: withPayloadCap(
        failFastArray(CappedProjectId),
        countOverflow(COLLECTION_MAX_IDS, `проектов в запросе больше ${COLLECTION_MAX_IDS}`),
      ),
    }),
  ).answers<CalendarEvent[]>(),
  'calendar:reschedule': request(
    z.union([
      z.object({ id: WrittenId, due: Day }),
      z
        .object({
          id: WrittenId,
          scheduled_at: ScheduleMoment,
          scheduled_end_at: ScheduleMoment,
        })
        .refine(
          ({ scheduled_at, scheduled_end_at }) =>
            Date.parse(scheduled_end_at) > Date.parse(scheduled_at),
          'Конец слота раньше начала',
        ),
    ]),
  ).answers<Item>(),
  'calendar:unschedule': request(z.object({ id: WrittenId })).answers<{
    item: Item
    prior: ScheduleSnapshot
  }>(),
}
