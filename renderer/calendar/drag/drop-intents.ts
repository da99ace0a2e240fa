/*
 * Decides what a drop onto a calendar slot means, and words the caption for it. resolveDropIntent
 * gives either a schedule with the slot's day and time or a refusal, and buildIntentCaption
 * describes such a schedule. Neither of them writes anything.
 */
import { formatCalendarSlotLabel } from '../../../shared/schedule/calendar-slots'
import type { Locale } from '../../../shared/settings/record'
import type { Translate } from '../../../shared/translate'
import type { CalendarSlot, CrossSurfaceVerdict, DropIntentInput } from '../../dnd'

// A page of the tree that is dropped into the calendar gets that date, and stays in the tree.

export interface Schedule extends CalendarSlot {
  kind: 'schedule'
  itemId: string
}

export type RefusalReason = 'foreignProjectCalendar' | 'recurringSchedule' | 'factsLoading'

export interface CalendarDropInput extends DropIntentInput {
  // What the calendar shows; null: all projects.
  scopeProjectId: string | null
}

export function resolveDropIntent(
  input: CalendarDropInput,
): CrossSurfaceVerdict<Schedule, RefusalReason> {
  const { sourceKind, sourceId: itemId, item, zone, scopeProjectId } = input
  // Without a reason, as this is no drop of a page onto a slot at all, or nothing is known of the
  // item.
  if (sourceKind !== 'note' || !item || zone?.kind !== 'calendar-slot') return forbidden(null)
  const isForeign = scopeProjectId !== null && scopeProjectId !== item.project_id
  if (isForeign) return forbidden('foreignProjectCalendar')
  // Must come before the next check: undefined is falsy too, and a page whose rule isn't loaded
  // would pass as one that doesn't repeat.
  if (item.recurrence === undefined) return forbidden('factsLoading')
  if (item.recurrence) return forbidden('recurringSchedule')
  const { dateKey, time } = zone
  return { kind: 'intent', intent: { kind: 'schedule', itemId, dateKey, time } }
}

export function buildIntentCaption(
  { dateKey, time }: Schedule,
  t: Translate,
  locale: Locale,
): string {
  const slot = formatCalendarSlotLabel(dateKey, time, locale)
  return `${t('dnd.scheduleOn')} · ${slot} — ${t('dnd.staysInTree')}`
}

function forbidden(reasonKey: RefusalReason | null): CrossSurfaceVerdict<Schedule, RefusalReason> {
  return { kind: 'forbidden', reasonKey }
}
