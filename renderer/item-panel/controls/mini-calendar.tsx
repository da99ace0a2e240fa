/*
 * Draws a month as a grid of days to choose from, and a button that opens this grid in a popover
 * and deals in day texts instead of dates. The grid owns the month shown and the day the keyboard
 * stands on; the chosen day belongs to the caller and comes back in as a prop. Keys work out a new
 * day from the active one and turn the month if needed, and the focus follows after the render.
 */
import {
  addDays,
  addMonths,
  endOfWeek,
  format,
  isSameMonth,
  startOfMonth,
  startOfWeek,
} from 'date-fns'
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react'
import { getDateLocale, localDateString, parseDay } from '../../../shared/schedule/days'
import { Button, cn, ICON_SM, MENU_ITEM_CLASS, Popover, useLocaleTag, useT } from '../../ui'

interface MiniCalendarProps {
  selected: Date | null
  // The first and the last day of what the chosen one belongs to.
  span?: readonly [string | undefined, string | undefined]
  // The earliest day that can be chosen.
  min?: Date | null
  now?: Date
  ariaLabel?: string
  onSelect(day: Date): void
}

// One month in six weeks, and one day of it that the keyboard stands on.
export function MiniCalendar({
  selected,
  span: [from = '', to = ''] = ['', ''],
  min = null,
  now = new Date(),
  ariaLabel,
  onSelect,
}: MiniCalendarProps) {
  const t = useT()
  const locale = getDateLocale(useLocaleTag())
  const selectedKey = selected && localDateString(selected)
  const [month, setMonth] = useState(() => startOfMonth(selected ?? now))
  const [focusedKey, setFocusedKey] = useState<string | null>(null)
  const [shownFor, setShownFor] = useState(selectedKey)
  // A choice made outside turns the month during the render itself, before anything is painted.
  // Texts are compared because an equal day can come in as a new Date. Storing the new key ends
  // the repeat, and a cleared choice leaves the month where it is.
  if (shownFor !== selectedKey) {
    setShownFor(selectedKey)
    if (selected) setMonth(startOfMonth(selected))
  }

  const root = useRef<HTMLDivElement>(null)
  const takesFocus = useRef(false)
  useLayoutEffect(() => {
    // Runs after each render, since the day to focus may exist only once the month has turned.
    // Without the flag, turning by the arrow buttons would pull the focus into the grid.
    if (!takesFocus.current) return
    takesFocus.current = false
    root.current?.querySelector<HTMLElement>('[data-day-active=true]')?.focus()
  })

  const first = startOfWeek(month, WEEK)
  // Six weeks hold any month: 31 days beginning on a Sunday need 6 + 31 = 37 cells.
  const days = Array.from({ length: 42 }, (_, index) => addDays(first, index))
  // Compared as day texts, so the time of day in either date plays no part.
  const isBlocked = (day: Date) => min !== null && localDateString(day) < localDateString(min)
  const isUsable = (day: Date | null): day is Date =>
    day !== null && isSameMonth(day, month) && !isBlocked(day)
  const selectable = days.find(isUsable)
  // The first match wins: the day last focused, the chosen one, today, then the first that can be
  // chosen. Turned to a May that holds none of the first three, with no minimum, the grid stands
  // on 1 May. In a month blocked throughout it is the first cell, itself disabled.
  const active =
    [parseDay(focusedKey), selected, now].find(isUsable) ?? selectable ?? (days[0] as Date)
  const activeKey = localDateString(active)

  function move(event: KeyboardEvent) {
    const target = KEYS[event.key]?.(active)
    if (!target) return
    event.preventDefault()
    const key = localDateString(target)
    // Home on a Monday leads to the same day. Going on could set the flag with no render to use it
    // up, and a later one would then take the focus.
    if (isBlocked(target) || key === activeKey) return
    takesFocus.current = true
    setFocusedKey(key)
    if (!isSameMonth(target, month)) setMonth(startOfMonth(target))
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a form's layout and legend
    <div ref={root} role="group" aria-label={ariaLabel} className="min-w-[228px]" onKeyDown={move}>
      <div className="flex items-center">
        <Button
          size="xs"
          tabIndex={-1}
          aria-label={t('miniCalendar.prevMonth')}
          onClick={() => setMonth(addMonths(month, -1))}
        >
          <ChevronLeft aria-hidden size={ICON_SM} />
        </Button>
        <span aria-live="polite" className="grow text-center text-chrome-sm font-current">
          {capitalized(format(month, 'LLLL yyyy', { locale }))}
        </span>
        <Button
          size="xs"
          // The only way out of a month in which nothing can be chosen.
          tabIndex={selectable ? -1 : 0}
          aria-label={t('miniCalendar.nextMonth')}
          onClick={() => setMonth(addMonths(month, 1))}
        >
          <ChevronRight aria-hidden size={ICON_SM} />
        </Button>
      </div>
      <div className="mt-1 grid grid-cols-7 text-center text-compact">
        {days.slice(0, 7).map(day => (
          <span key={day.getTime()} className="py-1 text-subtle">
            {capitalized(format(day, 'EEEEEE', { locale }))}
          </span>
        ))}
        {days.map(day => {
          const key = localDateString(day)
          const isSelected = key === selectedKey
          const isToday = key === localDateString(now)
          // An end left out makes no span: an empty start is ruled out here, and no key sorts at
          // or before an empty end.
          const isInSpan = from !== '' && key >= from && key <= to
          return (
            <button
              key={key}
              type="button"
              aria-label={format(day, 'd MMMM yyyy', { locale })}
              aria-pressed={isSelected}
              disabled={isBlocked(day)}
              tabIndex={key === activeKey ? 0 : -1}
              data-day={key}
              data-day-active={key === activeKey}
              className={cn(
                'relative grid h-7 place-items-center rounded-sm text-chrome-xs tabular-nums hover:bg-hover disabled:opacity-45',
                isInSpan && 'rounded-none bg-selected',
                isInSpan && key === from && 'rounded-l-sm',
                isInSpan && key === to && 'rounded-r-sm',
                !isSameMonth(day, month) && 'text-subtle',
                isToday &&
                  !isSelected &&
                  'font-strong text-accent after:absolute after:bottom-0.5 after:size-1 after:rounded-full after:bg-accent',
                isSelected && 'bg-accent-solid text-on-solid hover:bg-accent-solid',
              )}
              // The first click of two can turn to another month, and put another day there.
              onClick={({ detail }) => detail < 2 && onSelect(day)}
              onFocus={() => setFocusedKey(key)}
            >
              {day.getDate()}
            </button>
          )
        })}
      </div>
    </div>
  )
}

/**
 * Weeks begin on Monday. The grid and the Home and End keys share this, so those keys stay in the
 * row.
 */
const WEEK = { weekStartsOn: 1 } as const

const KEYS: Readonly<Record<string, (day: Date) => Date>> = {
  ArrowLeft: day => addDays(day, -1),
  ArrowRight: day => addDays(day, 1),
  ArrowUp: day => addDays(day, -7),
  ArrowDown: day => addDays(day, 7),
  Home: day => startOfWeek(day, WEEK),
  End: day => endOfWeek(day, WEEK),
  // A day the other month lacks becomes its last: 31 March goes to 28 or 29 February.
  PageUp: day => addMonths(day, -1),
  PageDown: day => addMonths(day, 1),
}

interface MiniCalendarButtonProps {
  // A day's text, or nothing.
  value: string
  /**
   * Also the start of the marked span, which runs from here to the value.
   */
  min?: string | undefined
  now?: Date
  ariaLabel: string
  className?: string
  onChange(day: string): void
}

export function MiniCalendarButton({
  value,
  min,
  now,
  ariaLabel,
  className,
  onChange,
}: MiniCalendarButtonProps) {
  const t = useT()
  const locale = getDateLocale(useLocaleTag())
  const [isOpen, setOpen] = useState(false)
  const day = parseDay(value)
  // Serves a chosen day and clearing, which passes an empty text; both close the popover.
  const choose = (text: string) => {
    onChange(text)
    setOpen(false)
  }
  return (
    <Popover
      open={isOpen}
      onOpenChange={setOpen}
      label={ariaLabel}
      contentClassName="p-2"
      trigger={
        <Button
          variant="outline"
          size="sm"
          aria-label={ariaLabel}
          className={cn(!day && 'text-subtle', className)}
        >
          {day ? format(day, 'd MMMM yyyy', { locale }) : t('miniCalendar.selectDate')}
        </Button>
      }
    >
      <MiniCalendar
        selected={day}
        span={[min, value]}
        min={parseDay(min)}
        {...(now && { now })}
        onSelect={chosen => choose(localDateString(chosen))}
      />
      {day && (
        <button
          type="button"
          className={cn(MENU_ITEM_CLASS, 'mt-1 justify-center')}
          onClick={() => choose('')}
        >
          {t('miniCalendar.clear')}
        </button>
      )}
    </Popover>
  )
}

/**
 * Some languages write months and weekdays small: marzo 2025 becomes Marzo 2025.
 */
export function capitalized(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1)
}
