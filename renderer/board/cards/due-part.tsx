/*
 * Works out when an item is due and draws that as a label on its card. useDue resolves the item's
 * current occurrence and derives a tone from it, and DuePart builds the label, the count of days
 * and the tip from that same resolved schedule. The tone depends on the clock as well as on the
 * item, so useDue also hooks into useAtRefresh.
 */
import { isSameDay } from 'date-fns'
import { Repeat } from 'lucide-react'
import type { Item } from '../../../shared/records'
import { localDateString, safeParseISO } from '../../../shared/schedule/days'
import {
  getEffectiveDueOfSchedule,
  isResolvedScheduleOverdue,
  isTimed,
  safeDaysUntil,
} from '../../../shared/schedule/due-state'
import {
  type ResolvedOccurrenceSchedule,
  resolveOccurrenceSchedule,
} from '../../../shared/schedule/occurrence-schedule'
import { formatRecurrenceLabel } from '../../../shared/schedule/recurrence-labels'
import {
  formatScheduleExactLabel,
  formatScheduleRangeLabel,
} from '../../../shared/schedule/schedule-labels'
import { useAtRefresh } from '../../projects'
import { cn, Tip, useLocaleTag, useT } from '../../ui'

type DueTone = 'overdue' | 'today' | null

// When the item is due, and how that is to be drawn now.
export function useDue(item: Item, isDone: boolean) {
  const read = () => {
    const resolved = resolveOccurrenceSchedule(item)
    return { resolved, tone: dueToneFromResolved(resolved, isDone) }
  }
  // Joined into one string, the reading stays equal until the local day, the time zone offset or
  // the tone changes, as when 'today' turns into 'overdue'.
  useAtRefresh(() => {
    const now = new Date()
    return [localDateString(now), now.getTimezoneOffset(), read().tone].join()
  })
  return read()
}

function dueToneFromResolved(
  resolved: ResolvedOccurrenceSchedule,
  isDone: boolean,
  now = new Date(),
): DueTone {
  // Asked first, since an item whose time passed earlier today also matches the day below.
  if (isResolvedScheduleOverdue(resolved, isDone, now)) return 'overdue'
  const due = safeParseISO(getEffectiveDueOfSchedule(resolved.schedule))
  // isDone plays no part here: an item that is due today and not overdue has this tone even when
  // done. No readable date gives null.
  return due && isSameDay(due, now) ? 'today' : null
}

export const DUE_TONE_CLASS = {
  overdue: 'text-danger',
  today: 'font-current text-accent',
} as const

// When a card is due. What repeats shows its current occurrence.
export function DuePart({ item, isDone }: { item: Item; isDone: boolean }) {
  const t = useT()
  const locale = useLocaleTag()
  const { resolved, tone } = useDue(item, isDone)
  const { schedule, rule } = resolved
  const label = formatScheduleRangeLabel(schedule, locale)
  if (!label) return null
  // A schedule with a time gets no count of days.
  const days = isTimed(schedule) ? null : safeDaysUntil(getEffectiveDueOfSchedule(schedule))
  // 0 counts too, so an untimed item due today shows its count, while a past day shows none.
  const showsDays = days !== null && days >= 0 && tone !== 'overdue'
  // Parts that don't apply are falsy and are filtered out before joining. A repeating item with
  // neither tone nor count has only its recurrence in the tip.
  const tip = [
    (tone || showsDays) &&
      t('board.dueExact', { date: formatScheduleExactLabel(schedule, locale) }),
    rule && t('board.recurs', { label: formatRecurrenceLabel(rule, locale) }),
  ]
  return (
    <Tip content={tip.filter(Boolean).join(' · ')}>
      <span className={cn('relative flex items-center gap-1', tone && DUE_TONE_CLASS[tone])}>
        {rule && <Repeat aria-hidden size={12} />}
        <span>
          {tone === 'overdue' && <span className="sr-only">{t('board.overdue')}: </span>}
          {label}
          {showsDays && t('board.daysShort', { n: days })}
        </span>
      </span>
    </Tip>
  )
}
