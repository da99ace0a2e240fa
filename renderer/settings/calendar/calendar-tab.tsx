/*
 * Renders the calendar settings: the working hours, how weekends look and which days they are, and
 * the reminders of events. The tab holds no state of its own; it draws what the settings say and
 * sends edits out through change. Calendar edits go through one helper that merges them into the
 * newest calendar part, while the reminders are a separate part of the settings. The weekday chips
 * report just the day that was clicked, and the tab works out the new list.
 */
import type { MessageKey } from '../../../shared/messages'
import type { CalendarSettings } from '../../../shared/settings/record'
import { cn, Input, Select, useLocaleTag, useT } from '../../ui'
import { ToggleChip } from '../choices'
import { isCalendarRangeValid } from '../stored-fields'
import type { TabProps } from '../tabs'
import { Field, SettingsSwitchRow, TabHeader } from '../widgets'
import { NotificationsOsWarning } from './notifications-os-warning'

// 0 is Sunday. The week begins on Monday.
const WEEKDAYS = [1, 2, 3, 4, 5, 6, 0]

/**
 * In the order of the list. The type check refuses a value that the setting doesn't know and a
 * label key without a message, but it doesn't notice a mode that is absent here.
 */
const WEEKEND_MODES = [
  { value: 'normal', labelKey: 'settings.weekendNormal' },
  { value: 'highlight', labelKey: 'settings.weekendHighlight' },
  { value: 'hide', labelKey: 'settings.weekendHide' },
] as const satisfies readonly { value: CalendarSettings['weekendMode']; labelKey: MessageKey }[]

/**
 * Minutes before the event; 1440 is 24 × 60, a whole day. The list below needs strings, so the
 * number is turned into text for it and back when one is picked.
 */
const LEAD_TIMES = [
  { minutes: 0, labelKey: 'settings.notifyAtEvent' },
  { minutes: 5, labelKey: 'settings.notify5' },
  { minutes: 15, labelKey: 'settings.notify15' },
  { minutes: 30, labelKey: 'settings.notify30' },
  { minutes: 60, labelKey: 'settings.notify60' },
  { minutes: 1440, labelKey: 'settings.notify1440' },
] as const satisfies readonly { minutes: number; labelKey: MessageKey }[]

export function CalendarTab({ settings, change }: TabProps) {
  const t = useT()
  const { calendar, notifications } = settings
  // Tells about the two times together, so both fields turn red at once. A wrong range is still
  // handed to change: here it is marked, not held back.
  const isRangeValid = isCalendarRangeValid(calendar)
  // The patch is a function of the present calendar, because the weekend days are computed from
  // the list as it stands at that moment.
  const changeCalendar = (patch: (now: CalendarSettings) => Partial<CalendarSettings>) =>
    change(now => ({ calendar: { ...now.calendar, ...patch(now.calendar) } }))

  // A plain function that returns elements, not a component. A component declared in here would be
  // a new type on every render, so React would mount the input afresh and the focus would be lost
  // while typing.
  const timeField = (field: 'workDayStart' | 'workDayEnd') => (
    <Field anchorId={`calendar.${field}`} label={t(`settings.${field}`)}>
      <Input
        type="time"
        aria-label={t(`settings.${field}`)}
        aria-invalid={!isRangeValid || undefined}
        className={cn('tabular-nums', !isRangeValid && 'border-danger')}
        value={calendar[field]}
        onChange={event => {
          // Read out at once, so that the updater doesn't depend on what the field holds when it
          // runs.
          const { value } = event.target
          changeCalendar(() => ({ [field]: value }))
        }}
      />
    </Field>
  )

  // The warning and the lead time are rendered only while the reminders are on, which is why the
  // lead time's handler can write enabled as true.
  return (
    <>
      <TabHeader title={t('settings.calendarTitle')} hint={t('settings.calendarHint')} />
      <div className="flex flex-col gap-3.5">
        <div className="grid grid-cols-[repeat(auto-fit,minmax(7rem,1fr))] gap-3">
          {timeField('workDayStart')}
          {timeField('workDayEnd')}
        </div>
        {!isRangeValid && (
          <p role="alert" className="text-chrome-xs text-danger">
            {t('settings.workDayRangeError')}
          </p>
        )}
        <Field anchorId="calendar.weekendMode" label={t('settings.weekendMode')}>
          <Select
            ariaLabel={t('settings.weekendMode')}
            value={calendar.weekendMode}
            options={WEEKEND_MODES.map(({ value, labelKey }) => ({ value, label: t(labelKey) }))}
            onChange={weekendMode => changeCalendar(() => ({ weekendMode }))}
          />
        </Field>
        <Field anchorId="calendar.weekendDays" label={t('settings.weekendDays')}>
          <WeekdayChips
            chosen={calendar.weekendDays}
            onToggle={day =>
              changeCalendar(({ weekendDays }) => ({ weekendDays: toggled(weekendDays, day) }))
            }
          />
        </Field>

        <div className="mt-1.5 flex flex-col gap-2.5">
          <SettingsSwitchRow
            anchorId="calendar.notify"
            label={t('settings.notifyOnEvent')}
            hint={t('settings.notifyHint')}
            checked={notifications.enabled}
            onCheckedChange={enabled =>
              change(now => ({ notifications: { ...now.notifications, enabled } }))
            }
          />
          {notifications.enabled && (
            <>
              <NotificationsOsWarning />
              <Field anchorId="calendar.notifyLead" label={t('settings.notifyLead')}>
                <Select
                  ariaLabel={t('settings.notifyLead')}
                  value={String(notifications.leadMinutes)}
                  options={LEAD_TIMES.map(({ minutes, labelKey }) => ({
                    value: String(minutes),
                    label: t(labelKey),
                  }))}
                  onChange={minutes =>
                    change({ notifications: { enabled: true, leadMinutes: Number(minutes) } })
                  }
                />
              </Field>
            </>
          )}
        </div>
      </div>
    </>
  )
}

interface WeekdayChipsProps {
  chosen: readonly number[]
  onToggle(day: number): void
}

function WeekdayChips({ chosen, onToggle }: WeekdayChipsProps) {
  const tag = useLocaleTag()
  // The format getter returns a function bound to its formatter, so it can be taken off the object
  // and called alone.
  const { format } = new Intl.DateTimeFormat(tag, { weekday: 'short' })
  return (
    <div className="flex gap-1">
      {WEEKDAYS.map(day => {
        // The first of January 2023 was a Sunday.
        const name = format(new Date(2023, 0, 1 + day))
        // Day 1 gives the second of January, a Monday, and day 6 the seventh, a Saturday. Some
        // languages write short weekday names in lower case, hence the capital.
        return (
          <ToggleChip key={day} isChosen={chosen.includes(day)} onClick={() => onToggle(day)}>
            {name.charAt(0).toUpperCase() + name.slice(1)}
          </ToggleChip>
        )
      })}
    </div>
  )
}

/**
 * Returns a new list and leaves the given one as it was. Sorting by number makes the result
 * independent of the order of clicks: 5 added to [0, 6] gives [0, 5, 6], and 6 toggled again gives
 * [0, 5].
 */
function toggled(days: readonly number[], day: number): number[] {
  if (days.includes(day)) return days.filter(each => each !== day)
  return [...days, day].sort((a, b) => a - b)
}
