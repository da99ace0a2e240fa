/*
 * Draws the controls that make an item repeat: a checkbox, the frequency, the weekdays of a weekly
 * rule, and behind a disclosure the interval and the end, with the next occurrence in words below.
 * The rule is not kept in state here. It is read from the item at each render, and a control lays
 * its change over that rule and hands the whole text to onChange. A click therefore shows only
 * once the parent passes an item with the new recurrence. The number and date fields alone hold
 * something of their own: the text being typed.
 */
import { format } from 'date-fns'
import { type ReactNode, useId, useState } from 'react'
import type { MessageKey } from '../../../shared/messages'
import type { Item } from '../../../shared/records'
import { getDateLocale } from '../../../shared/schedule/days'
import { getScheduleDate } from '../../../shared/schedule/due-state'
import {
  recurrenceOf,
  recurrenceText,
  resolveOccurrenceSchedule,
} from '../../../shared/schedule/occurrence-schedule'
import {
  computeNextOccurrence,
  getRecurrenceAnchor,
  getRecurrenceEndType,
  hasAdvancedRecurrenceSettings,
  occurrencesBetween,
  type RecurrenceEnd,
  type RecurrenceFrequency,
  type RecurrenceRule,
} from '../../../shared/schedule/recurrence'
import {
  describeRecurrenceEnd,
  formatRecurrenceLabel,
  weekdayShort,
} from '../../../shared/schedule/recurrence-labels'
import type { Locale } from '../../../shared/settings/record'
import type { Translate } from '../../../shared/translate'
import { Checkbox, cn, Input, useLocaleTag, useT } from '../../ui'
import { Disclosure } from '../controls/disclosure'
import { capitalized } from '../controls/mini-calendar'

/**
 * The schedule fields come along with the rule because the anchor is derived from them, and so is
 * the occurrence from which a new end is measured.
 */
type Repeating = Pick<
  Item,
  'recurrence' | 'due_date' | 'due_end_date' | 'scheduled_at' | 'scheduled_end_at' | 'all_day'
>

interface RecurrenceFieldsProps {
  item: Repeating
  // The rule's text; null: no more.
  onChange(recurrence: string | null): void
}

// Each change is a whole new rule, written at once.
export function RecurrenceFields({ item, onChange }: RecurrenceFieldsProps) {
  const t = useT()
  const locale = useLocaleTag()
  const id = useId()
  const anchor = getRecurrenceAnchor(item.due_date, item.scheduled_at)
  // Without a date to count from there is nothing to repeat, so not even the checkbox is drawn.
  // The hooks stand above this return because React needs them in the same order at each render.
  if (!anchor) return null
  const rule = recurrenceOf(item)
  // Takes the place of a missing rule, so that ticking the checkbox writes a complete one.
  const current = rule ?? defaultRule(anchor)
  const put = (next: RecurrenceRule | null) => onChange(recurrenceText(next))
  // The merge is shallow. A change of the end must bring the whole end object, and a switch from
  // weekly to monthly still passes byWeekday on to recurrenceText.
  const patch = (change: Partial<RecurrenceRule>) => put({ ...current, ...change })

  return (
    <div className="flex flex-col gap-2 border-border-strong border-t pt-2">
      <label htmlFor={id} className="flex items-center gap-1.5 text-chrome-xs">
        <Checkbox
          id={id}
          checked={rule !== null}
          onChange={event => put(event.target.checked ? current : null)}
        />
        {t('recurrence.repeat')}
      </label>
      {rule && (
        <>
          <Group caption={t('recurrence.frequency')}>
            {FREQ_OPTIONS.map(([freq, key]) => (
              <Choice key={freq} chosen={rule.freq === freq} onClick={() => patch({ freq })}>
                {t(key)}
              </Choice>
            ))}
          </Group>
          {rule.freq === 'weekly' && <Weekdays rule={rule} anchor={anchor} onChange={patch} />}
          <Disclosure
            label={t('recurrence.configure')}
            summary={summaryOf(rule, t, locale)}
            defaultOpen={hasAdvancedRecurrenceSettings(rule)}
          >
            <IntervalAndEnd rule={rule} item={item} onChange={patch} />
          </Disclosure>
          <NextOccurrence rule={rule} anchor={anchor} allDay={item.all_day} />
        </>
      )}
    </div>
  )
}

/**
 * Weekdays are numbered as Date.getDay does, from 0 for Sunday to 6 for Saturday. An anchor on
 * Thursday, 5 March 2026, gives byWeekday [4], weekly and without an end.
 */
function defaultRule(anchor: Date): RecurrenceRule {
  return { freq: 'weekly', interval: 1, end: { type: 'never' }, byWeekday: [anchor.getDay()] }
}

const FREQ_OPTIONS = [
  ['daily', 'recurrence.freqDaily'],
  ['weekly', 'recurrence.freqWeekly'],
  ['monthly', 'recurrence.freqMonthly'],
  ['yearly', 'recurrence.freqYearly'],
] as const satisfies [RecurrenceFrequency, MessageKey][]

/**
 * The first of each pair is the tag of the end union. A click passes on only that tag, and
 * changeEnd finds the count or date that belongs to it.
 */
const END_OPTIONS = [
  ['never', 'recurrence.endNever'],
  ['until', 'recurrence.endUntil'],
  ['count', 'recurrence.endCount'],
] as const satisfies [RecurrenceEnd['type'], MessageKey][]

// From Monday on.
const WEEKDAY_ORDER = [1, 2, 3, 4, 5, 6, 0]

interface RuleEditProps {
  rule: RecurrenceRule
  /**
   * Takes only the fields that change; patch in RecurrenceFields fills in the rest from the
   * current rule.
   */
  onChange(change: Partial<RecurrenceRule>): void
}

function Weekdays({ rule, anchor, onChange }: RuleEditProps & { anchor: Date }) {
  const t = useT()
  const locale = useLocaleTag()
  // A weekly rule without weekdays shows the anchor's own day as chosen. The first toggle writes
  // that day out as well: with a Thursday anchor, a click on Monday gives [1, 4].
  const days = rule.byWeekday?.length ? rule.byWeekday : [anchor.getDay()]

  // A weekly rule keeps at least one.
  function toggle(day: number) {
    const others = days.filter(each => each !== day)
    // From [1, 4] a click on 4 leaves [1]. A click on 1 then finds no others and writes [1] again.
    const next = days.includes(day) ? (others.length > 0 ? others : days) : [...days, day]
    // Sorted by number, so Sunday comes first in the rule although it is drawn last. The list may
    // be the rule's own array here, and toSorted copies it instead of reordering it in place.
    onChange({ byWeekday: next.toSorted((a, b) => a - b) })
  }

  return (
    <Group caption={t('recurrence.days')}>
      {WEEKDAY_ORDER.map(day => (
        <Choice key={day} chosen={days.includes(day)} onClick={() => toggle(day)}>
          {capitalized(weekdayShort(day, locale))}
        </Choice>
      ))}
    </Group>
  )
}

function IntervalAndEnd({ rule, item, onChange }: RuleEditProps & { item: Repeating }) {
  const t = useT()
  const { end, interval, freq } = rule

  // Clicking the end that is already chosen keeps its count or date. Switching to another type
  // drops it, since the end is replaced as a whole.
  function changeEnd(type: RecurrenceEnd['type']) {
    // Both defaults below start from the schedule this yields and not from the item's first date,
    // which may lie far back in a long series.
    const { anchor, schedule: shown } = resolveOccurrenceSchedule(item)
    if (type === 'never') onChange({ end: { type } })
    else if (type === 'count') {
      const next = getRecurrenceAnchor(shown.due_date, shown.scheduled_at)
      // Those that have been count, too.
      const past = anchor && next ? occurrencesBetween(rule, anchor, anchor, next).length : 0
      // If occurrencesBetween finds 3, the count becomes 13, so ten are left beyond those. Without
      // an anchor or a shown date nothing counts as past, and it becomes 10.
      onChange({ end: { type, count: end.type === 'count' ? end.count : past + 10 } })
    } else {
      // A date field that was emptied leaves an until with an empty date; that counts as no date,
      // and the shown schedule's own takes its place.
      const date = end.type === 'until' && end.date ? end.date : getScheduleDate(shown)
      onChange({ end: { type, date } })
    }
  }

  return (
    <div className="flex flex-col gap-2 pb-1">
      <div className="flex items-center gap-1.5 text-chrome-xs">
        {t('recurrence.every')}
        <NumberField
          name={t('recurrence.every')}
          max={99}
          value={interval}
          onChange={value => onChange({ interval: value })}
        />
        {t(intervalUnitLabel(freq, interval))}
      </div>
      <Group caption={t('recurrence.end')}>
        {END_OPTIONS.map(([type, key]) => (
          <Choice
            key={type}
            chosen={getRecurrenceEndType(rule) === type}
            onClick={() => changeEnd(type)}
          >
            {t(key)}
          </Choice>
        ))}
      </Group>
      {end.type === 'until' && (
        <DateField
          name={t('recurrence.endUntil')}
          value={end.date}
          onChange={date => onChange({ end: { type: 'until', date } })}
        />
      )}
      {end.type === 'count' && (
        <div className="flex items-center gap-1.5 text-chrome-xs">
          <NumberField
            name={t('recurrence.endCount')}
            max={999}
            value={end.count}
            onChange={count => onChange({ end: { type: 'count', count } })}
          />
          {t('recurrence.times')}
        </div>
      )}
    </div>
  )
}

// What is typed may be empty for a moment; what is written never is.
function NumberField(props: {
  name: string
  value: number
  max: number
  onChange(value: number): void
}) {
  const { name, value, max, onChange } = props
  // Null means that nobody is typing and the value of the rule shows. An empty text is not null,
  // so ?? lets the field stand empty until it is left.
  const [typed, setTyped] = useState<string | null>(null)
  return (
    <Input
      type="number"
      inputSize="sm"
      className="w-16"
      min={1}
      max={max}
      aria-label={name}
      value={typed ?? value}
      onChange={event => {
        setTyped(event.target.value)
        // An empty field gives NaN, which like 0 becomes 1 through the ||. With a max of 99, 2.7
        // is cut to 2, -5 is raised to 1 and 250 lowered to 99, while the field goes on showing
        // what was typed until blur.
        onChange(Math.min(max, Math.max(1, Math.trunc(event.target.valueAsNumber) || 1)))
      }}
      onBlur={() => setTyped(null)}
    />
  )
}

// Between two keys there may be no date. An older one that comes back from the store would clear what
// stands there.
function DateField(props: { name: string; value: string; onChange(value: string): void }) {
  const { name, value, onChange } = props
  const [typed, setTyped] = useState<string | null>(null)
  return (
    <Input
      type="date"
      inputSize="sm"
      aria-label={name}
      value={typed ?? value}
      onChange={event => {
        // The field keeps the raw text while the corrected one is written: 0027-03-05 goes out as
        // 2027-03-05. Putting the corrected year into the field at once would disturb the digits
        // still to be typed.
        setTyped(event.target.value)
        // The browser takes "27" for the year 27. Nothing of the series would be left.
        onChange(event.target.value.replace(/^00/, '20'))
      }}
      onBlur={() => setTyped(null)}
    />
  )
}

function NextOccurrence(props: { rule: RecurrenceRule; anchor: Date; allDay: boolean }) {
  const { rule, anchor, allDay } = props
  const t = useT()
  const locale = useLocaleTag()
  // Reckoned from the present moment at each render; no timer renews it while the panel just
  // stands open.
  const next = computeNextOccurrence(rule, anchor, new Date())
  const pattern = allDay ? 'd MMM yyyy' : 'd MMM yyyy HH:mm'
  // A missing next occurrence passes through the && as it is, and the paragraph then ends after
  // the label of the rule.
  const date = next && format(next, pattern, { locale: getDateLocale(locale) })
  return (
    <p className="text-chrome-xs text-subtle">
      {formatRecurrenceLabel(rule, locale)}
      {date && ` · ${t('recurrence.nextLabel')} ${date}`}
    </p>
  )
}

function summaryOf(rule: RecurrenceRule, t: Translate, locale: Locale): string {
  // Only what departs from a plain rule is named. Interval 1 without an end gives two false parts,
  // which the filter drops, and so an empty summary.
  const parts = [
    rule.interval !== 1 && t('recurrence.everyCount', { count: rule.interval }),
    rule.end.type !== 'never' && describeRecurrenceEnd(rule.end, locale),
  ]
  return parts.filter(Boolean).join(' · ')
}

/**
 * Days and years have a key of their own for an interval of 1; weeks and months use the same key
 * for any number. The cases cover the frequencies, so there is no default.
 */
function intervalUnitLabel(freq: RecurrenceFrequency, interval: number): MessageKey {
  const isOne = interval === 1
  switch (freq) {
    case 'daily':
      return isOne ? 'recurrence.unitDay' : 'recurrence.unitDayShort'
    case 'weekly':
      return 'recurrence.unitWeek'
    case 'monthly':
      return 'recurrence.unitMonth'
    case 'yearly':
      return isOne ? 'recurrence.unitYear' : 'recurrence.unitYearShort'
  }
}

function Group({ caption, children }: { caption: string; children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a form's layout and legend
    <div role="group" aria-label={caption}>
      <p className="pb-1 text-compact text-subtle">{caption}</p>
      <div className="flex flex-wrap gap-0.5">{children}</div>
    </div>
  )
}

/**
 * aria-pressed tells a screen reader what the background shows to the eye. The explicit type keeps
 * a click from submitting a form around it, as a button does by default.
 */
function Choice(props: { chosen: boolean; onClick(): void; children: ReactNode }) {
  return (
    <button
      type="button"
      aria-pressed={props.chosen}
      className={cn(
        'h-control-sm rounded-sm px-1.5 text-chrome-xs text-muted hover:bg-hover hover:text-fg',
        props.chosen && 'bg-selected text-fg',
      )}
      onClick={props.onClick}
    >
      {props.children}
    </button>
  )
}
