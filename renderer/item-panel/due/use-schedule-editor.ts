/*
 * Stands between the schedule fields and the item. A setter applies one edit to the draft, and
 * commit keeps the result and sends a patch if there is one. When the item then returns with that
 * patch, the draft already equals it and stays as it is.
 */
import { useState } from 'react'
import {
  buildClearSchedulePatch,
  hasSchedule,
  type ScheduleFields,
  type SchedulePatch,
} from '../../../shared/schedule/schedule'
import {
  fromItem,
  rangeEqualsItem,
  type ScheduleRange,
  toItemPatch,
} from '../../../shared/schedule/schedule-range'
import {
  type ScheduleEditResult,
  setAllDay,
  setEndDate,
  setEndTime,
  setStartDate,
  setStartTime,
} from './schedule-edits'

// The schedule as it is being typed. Each edit that makes one is written at once; half a time
// stays here. A change from elsewhere replaces it.
export function useScheduleEditor(
  item: ScheduleFields,
  onChange: (patch: SchedulePatch) => void,
  now: Date,
) {
  const [draft, setDraft] = useState<ScheduleRange | null>(() => read(item))
  // Remembers which draft was clamped, by identity. Any other draft ends the note without a reset.
  const [clampedDraft, setClampedDraft] = useState<ScheduleRange | null>(null)
  const [known, setKnown] = useState(item)
  // Setting state while rendering makes React render again at once. Since known then equals the
  // item, it happens once per change.
  if (!isSameSchedule(known, item)) {
    setKnown(item)
    if (!draft || !rangeEqualsItem(draft, item)) setDraft(read(item))
  }

  function commit({ range, endClamped }: ScheduleEditResult) {
    setDraft(range)
    setClampedDraft(endClamped ? range : null)
    // A null range clears the schedule; a range that yields no patch stays in the draft only.
    const patch = range ? toItemPatch(range) : buildClearSchedulePatch()
    if (patch) onChange(patch)
  }

  return {
    range: draft,
    endClamped: draft !== null && draft === clampedDraft,
    setStartDate: (value: string) => commit(setStartDate(draft, value)),
    setStartTime: (value: string) => commit(setStartTime(draft, value, now)),
    setEndDate: (value: string) => commit(setEndDate(draft, value)),
    setEndTime: (value: string) => commit(setEndTime(draft, value, now)),
    setAllDay(allDay: boolean) {
      if (draft?.startDate) commit(setAllDay(draft, allDay, now))
    },
  }
}

function read(item: ScheduleFields): ScheduleRange | null {
  return hasSchedule(item) ? fromItem(item) : null
}

function isSameSchedule(a: ScheduleFields, b: ScheduleFields): boolean {
  return (
    a.due_date === b.due_date &&
    a.due_end_date === b.due_end_date &&
    a.scheduled_at === b.scheduled_at &&
    a.scheduled_end_at === b.scheduled_end_at &&
    a.all_day === b.all_day
  )
}
