/*
 * Lets a person set an item's schedule: a calendar for the first day and, once expanded, fields
 * for the times and the end and a switch for whole days. The draft lives in useScheduleEditor; the
 * controls call its setters, which pass a patch to onChange as soon as the draft yields one. Which
 * fields are drawn and which note stands below them is derived from the draft at each render. Only
 * a half-typed time and an open question about losing the end are kept in the parts themselves.
 */
import { ChevronRight, Sun } from 'lucide-react'
import { type FocusEvent, useEffect, useId, useLayoutEffect, useRef, useState } from 'react'
import type { MessageKey } from '../../../shared/messages'
import { localDateString, parseDay, safeFormat } from '../../../shared/schedule/days'
import type { ScheduleFields, SchedulePatch } from '../../../shared/schedule/schedule'
import {
  isSingleDayAllDay,
  type ScheduleRange,
  schedulePatchBlocker,
} from '../../../shared/schedule/schedule-range'
import {
  Button,
  focusedText,
  ICON_SM,
  Input,
  MENU_ITEM_CLASS,
  Switch,
  useLocaleTag,
  useT,
} from '../../ui'
import { MiniCalendar, MiniCalendarButton } from '../controls/mini-calendar'
import { useScheduleEditor } from './use-schedule-editor'

interface ScheduleRangeFieldsProps {
  item: ScheduleFields
  onChange(patch: SchedulePatch): void
  // An item that repeats has no last day of its own.
  hideEndDate: boolean
  // The fields for times and the end are shown.
  expanded: boolean
  /**
   * The parent owns the expanded flag; this asks for it to be set.
   */
  onExpand(): void
}

export function ScheduleRangeFields(props: ScheduleRangeFieldsProps) {
  const { item, hideEndDate, onExpand } = props
  const t = useT()
  const locale = useLocaleTag()
  // Taken once at mount, so the calendar and the defaults for new times refer to the same moment
  // through all renders.
  const [now] = useState(() => new Date())
  const editor = useScheduleEditor(item, props.onChange, now)
  const { range } = editor
  // A schedule with times or several days opens the fields even while the parent still has them
  // closed.
  const isShown = props.expanded || hasHiddenSchedule(range)
  const fields = useRef<HTMLDivElement>(null)
  const takesFocus = useRef(false)

  // Brings the parent's flag in line with what is shown. Without it the fields would fold away as
  // soon as a slot became one whole day, right under the switch that was just used.
  useEffect(() => {
    if (isShown && !props.expanded) onExpand()
  }, [isShown, props.expanded, onExpand])
  // Only a click on the button that opens the fields sets takesFocus, so fields that open by
  // themselves leave the focus where it is. The effect runs when the fields are in the DOM but not
  // yet painted.
  useLayoutEffect(() => {
    if (!isShown || !takesFocus.current) return
    takesFocus.current = false
    const first = fields.current?.querySelector<HTMLElement>('button, input')
    // Whoever writes beside the panel has a use for a time, and none for a button.
    if (first?.matches('input') || !focusedText()) first?.focus()
  }, [isShown])

  const blocker = range && schedulePatchBlocker(range)
  // The times and the switch need a start date, and one that does not block the patch. Until then
  // only the calendar and the end's date can be set.
  const isDateReady = Boolean(range?.startDate) && blocker !== 'date'
  const isTimed = isDateReady && range?.allDay === false
  const note = noteOf(range, blocker, editor.endClamped)
  // Of whole days a series repeats the first one, of a night all of it.
  const lastDay = isTimed ? range?.endDate : range?.startDate

  return (
    <div className="flex flex-col gap-2">
      <MiniCalendar
        selected={parseDay(range?.startDate)}
        span={[range?.startDate, range?.endDate]}
        now={now}
        ariaLabel={t('scheduleRange.date')}
        onSelect={day => editor.setStartDate(localDateString(day))}
      />
      {isShown ? (
        <div ref={fields} className="flex flex-col gap-1.5">
          {isTimed && (
            <Row label={t('scheduleRange.start')}>
              <TimeField
                name={t('scheduleRange.startTime')}
                value={range?.startTime ?? ''}
                onChange={editor.setStartTime}
              />
            </Row>
          )}
          <Row label={t('scheduleRange.end')}>
            {hideEndDate ? (
              <span className="text-chrome-xs">
                {safeFormat(lastDay, 'd MMMM yyyy', lastDay || '—', locale)}
              </span>
            ) : (
              <MiniCalendarButton
                value={range?.endDate ?? ''}
                min={range?.startDate}
                now={now}
                ariaLabel={t('scheduleRange.endDate')}
                onChange={editor.setEndDate}
              />
            )}
            {isTimed && (
              <TimeField
                name={t('scheduleRange.endTime')}
                value={range?.endTime ?? ''}
                onChange={editor.setEndTime}
              />
            )}
          </Row>
        </div>
      ) : (
        <button
          type="button"
          className={MENU_ITEM_CLASS}
          onClick={() => {
            // The pressed button disappears with this click and would take the focus with it. The
            // mark is set before onExpand, so the layout effect finds it when the fields appear.
            takesFocus.current = true
            onExpand()
          }}
        >
          <ChevronRight aria-hidden size={ICON_SM} />
          {t('scheduleRange.configure')}
        </button>
      )}
      {note && (
        <p role="status" className="text-chrome-xs text-muted">
          {t(note)}
        </p>
      )}
      {isShown && isDateReady && range && (
        <AllDaySwitch range={range} onChange={editor.setAllDay} />
      )}
    </div>
  )
}

/**
 * The calendar alone tells one whole day completely. 5 March all day gives false, 5 to 7 March or
 * 5 March at 10:00 gives true, and a draft without a start date hides nothing.
 */
function hasHiddenSchedule(range: ScheduleRange | null): boolean {
  return Boolean(range?.startDate) && !(range?.allDay && isSingleDayAllDay(range))
}

/**
 * One note at a time, by rank: what keeps the schedule from being written comes first, then an end
 * that was not read, then an end that was replaced.
 */
function noteOf(
  range: ScheduleRange | null,
  blocker: 'date' | 'time' | null,
  endClamped: boolean,
): MessageKey | null {
  if (blocker === 'date') return 'scheduleRange.dateUnparsed'
  if (blocker === 'time') return 'scheduleRange.timeIncomplete'
  if (range?.endUnread !== undefined) return 'scheduleRange.endNotRead'
  return endClamped ? 'scheduleRange.endClamped' : null
}

function Row({ label, children }: { label: string; children: React.ReactNode }) {
  return (
    <div className="flex items-center gap-1.5">
      <span className="w-12 shrink-0 text-chrome-xs text-subtle">{label}</span>
      {children}
    </div>
  )
}

// Takes a time over when it is whole. On the way from 15:00 to 16:30 stands 01:00, and what would be
// made of that could not be typed on.
function TimeField({ name, value, onChange }: TimeFieldProps) {
  const [typed, setTyped] = useState<string | null>(null)
  function take() {
    if (typed === null) return
    setTyped(null)
    // Leaving the field with the same time writes nothing. For an end, handing it over would strip
    // the mark of an inferred one although nobody changed it.
    if (typed !== value) onChange(typed)
  }
  // The timer and the unmount cleanup run later than the render that set them up. Through this ref
  // they reach the latest take, with the current text and callback, and not the one of the first
  // render.
  const takeLast = useRef(take)
  useLayoutEffect(() => {
    takeLast.current = take
  })
  const taking = useRef(0)
  // Closing what it stands in is another way to leave it.
  useLayoutEffect(
    () => () => {
      // The timer goes first. After unmounting there is no further render to clear the typed text
      // that take closes over, so a timer left running would hand the same time over twice.
      clearTimeout(taking.current)
      takeLast.current()
    },
    [],
  )
  function leave({ relatedTarget }: FocusEvent) {
    // The browser builds a time anew when it changes. One that is just being pressed would not get the
    // focus then, and what is typed next would go to the page.
    if (relatedTarget?.matches('[type=time]')) {
      // With no delay given, this still waits until the current event is over. The other time
      // field has the focus by then, and the change can be rendered.
      taking.current = window.setTimeout(() => takeLast.current())
    } else take()
  }
  return (
    <Input
      type="time"
      inputSize="sm"
      step={900}
      aria-label={name}
      className="w-auto"
      value={typed ?? value}
      onChange={event => setTyped(event.target.value)}
      onBlur={leave}
      onKeyDown={event => event.key === 'Enter' && take()}
    />
  )
}

interface TimeFieldProps {
  name: string
  value: string
  onChange(value: string): void
}

// Whole days have no end time. One that nobody could read would be gone for good: it is asked.
function AllDaySwitch(props: { range: ScheduleRange; onChange(allDay: boolean): void }) {
  const { range, onChange } = props
  const t = useT()
  const id = useId()
  const [askedFor, setAskedFor] = useState<ScheduleRange | null>(null)
  // The question belongs to one range object, not to a flag. An edit or a change from elsewhere
  // brings another object, and the question goes away unanswered.
  const isAsking = askedFor === range && range.endUnread !== undefined

  function answer(agreed: boolean) {
    setAskedFor(null)
    if (agreed) onChange(true)
    // The answer buttons vanish with the question, so the focus returns to the switch, unless text
    // has it elsewhere.
    if (!focusedText()) document.getElementById(id)?.focus()
  }

  return (
    <>
      <label htmlFor={id} className="flex items-center gap-1.5 text-chrome-xs">
        <Sun aria-hidden size={ICON_SM} className="text-subtle" />
        <span className="grow">{t('scheduleRange.allDay')}</span>
        <Switch
          id={id}
          aria-label={t('scheduleRange.allDay')}
          checked={range.allDay}
          onCheckedChange={allDay => {
            // While the question stands nothing is changed, and the switch stays off because it
            // follows range.allDay.
            if (allDay && range.endUnread !== undefined) setAskedFor(range)
            else onChange(allDay)
          }}
        />
      </label>
      {isAsking && (
        <div
          role="alert"
          aria-label={t('scheduleRange.endLossTitle')}
          className="rounded-md bg-danger-tint p-2 text-chrome-xs"
        >
          <p className="font-strong">{t('scheduleRange.endLossTitle')}</p>
          <p className="mt-1 text-muted">{t('scheduleRange.endLossMessage')}</p>
          <div className="mt-2 flex justify-end gap-1.5">
            <Button size="xs" onClick={() => answer(false)}>
              {t('confirm.cancel')}
            </Button>
            <Button size="xs" variant="destructiveOutline" onClick={() => answer(true)}>
              {t('scheduleRange.endLossConfirm')}
            </Button>
          </div>
        </div>
      )}
    </>
  )
}
