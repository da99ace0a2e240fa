import type { CalendarOptions, DayHeaderContentArg } from '@fullcalendar/core'
import ruLocale from '@fullcalendar/core/locales/ru'
import dayGridPlugin from '@fullcalendar/daygrid'
import interactionPlugin from '@fullcalendar/interaction'
import FullCalendar from '@fullcalendar/react'
import timeGridPlugin from '@fullcalendar/timegrid'
import { memo, useCallback, useMemo, useState } from 'react'
import { ARCHIVED_STATUS } from '../../../shared/board/columns'
import {
  resolveSlotMaxTime,
  resolveSlotMinTime,
  toGridSlotTime,
} from '../../../shared/schedule/calendar-slots'
import type { CalendarSettings } from '../../../shared/settings/record'
import { useProjectDoneColumn } from '../../projects'
import { useAppStore } from '../../shell'
import { useLocaleTag, useT } from '../../ui'
import { showPlace, useCalendarView } from '../calendar-view'
import { GESTURES } from '../events/event-gestures'
import type { CalendarGridEvent } from '../model/grid-event'
import { hiddenDaysOf, scrollTimeForWorkDay } from '../model/visible-days'
import { quickAddCommands } from '../quick-add/quick-add-commands'
import { drawEventWith } from './event-content'
import { connectGrid } from './grid-api'
import { useHoursInView } from './hours-in-view'

const HOURS = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const

// Whatever depends on neither events nor settings. The grid compares its options by identity.
const OPTIONS: CalendarOptions = {
  plugins: [timeGridPlugin, dayGridPlugin, interactionPlugin],
  headerToolbar: false,
  firstDay: 1,
  height: '100%',
  expandRows: true,
  dayMaxEvents: true,
  eventDisplay: 'block',
  editable: true,
  eventResizableFromStart: true,
  selectable: true,
  // Until the card that belongs to it closes.
  unselectAuto: false,
  droppable: true,
  dragRevertDuration: 0,
  eventShortHeight: 0,
  // Side by side: no event lies on the name of another.
  slotEventOverlap: false,
  views: { timeGridDay: { eventMaxStack: 8 } },
  slotDuration: '00:30:00',
  snapDuration: '00:30:00',
  slotLabelInterval: '01:00:00',
  slotLabelFormat: HOURS,
  eventTimeFormat: HOURS,
  nowIndicator: true,
  dayHeaderFormat: { weekday: 'short' },
  dayHeaderContent: drawDayHeader,
  datesSet: showPlace,
  // The grid says that it can be unfolded, but not that it can be pressed.
  moreLinkDidMount: ({ el }) => el.setAttribute('role', 'button'),
  moreLinkClick() {
    keepDayListInSight()
    return 'popover'
  },
  select: quickAddCommands.startFromSelection,
  ...GESTURES,
}

interface CalendarGridProps {
  isNarrow: boolean
  events: readonly CalendarGridEvent[]
  settings: CalendarSettings
}

export const CalendarGrid = memo(function CalendarGrid({
  isNarrow,
  events,
  settings,
}: CalendarGridProps) {
  const locale = useLocaleTag()
  const t = useT()
  const priorities = useAppStore(state => state.priorities)
  const { workDayStart, workDayEnd } = settings
  const doneColumnOf = useProjectDoneColumn()
  const drawEvent = useMemo(
    () =>
      drawEventWith(
        priorities,
        ({ status, project_id }) =>
          status === ARCHIVED_STATUS || status === doneColumnOf(project_id),
      ),
    [priorities, doneColumnOf],
  )
  const businessHours = useMemo(
    () => ({ daysOfWeek: [0, 1, 2, 3, 4, 5, 6], startTime: workDayStart, endTime: workDayEnd }),
    [workDayStart, workDayEnd],
  )
  // From a full hour on: the grid counts the hours that it names from here.
  const slotMin = useMemo(
    () => resolveSlotMinTime(workDayStart, events, 60),
    [workDayStart, events],
  )
  const slotMax = useMemo(() => resolveSlotMaxTime(workDayEnd, events), [workDayEnd, events])
  const scrollTime = useMemo(() => scrollTimeForWorkDay(workDayStart, new Date()), [workDayStart])
  useHoursInView(slotMin, slotMax, scrollTime)
  const [{ day, view }] = useState(useCalendarView.getState)
  const connect = useCallback(
    (grid: FullCalendar | null) => connectGrid(grid?.getApi() ?? null),
    [],
  )
  return (
    <FullCalendar
      ref={connect}
      {...OPTIONS}
      initialView={view}
      initialDate={day ?? undefined}
      // More would be strips without a word: they follow in a list, as in the month.
      eventMaxStack={isNarrow ? 2 : 3}
      // In English too the day comes first, as in all other dates.
      locale={locale === 'ru' ? ruLocale : 'en-gb'}
      allDayText={t('scheduleRange.allDay')}
      events={events as CalendarGridEvent[]}
      eventContent={drawEvent}
      businessHours={businessHours}
      hiddenDays={hiddenDaysOf(settings)}
      slotMinTime={toGridSlotTime(slotMin)}
      slotMaxTime={toGridSlotTime(slotMax)}
      scrollTime={scrollTime}
      scrollTimeReset={false}
    />
  )
})

// The grid opens the list of a whole day at that day, also in the last week or column, and cuts it
// off there.
// It draws the list in its own time.
function keepDayListInSight(framesLeft = 10) {
  const list = document.querySelector<HTMLElement>('.calendar .fc-more-popover')
  const frame = list?.offsetParent
  if (!list || !frame) {
    if (framesLeft > 0) requestAnimationFrame(() => keepDayListInSight(framesLeft - 1))
    return
  }
  const lowest = Math.max(0, frame.clientHeight - list.offsetHeight - 8)
  if (list.offsetTop > lowest) list.style.top = `${lowest}px`
  const rightmost = Math.max(0, frame.clientWidth - list.offsetWidth - 8)
  if (list.offsetLeft > rightmost) list.style.left = `${rightmost}px`
}

// A month's head has weekdays only.
function drawDayHeader(
  { text, date, view }: DayHeaderContentArg,
  draw: (tag: string, attributes: object | null, ...children: unknown[]) => unknown,
) {
  if (view.type === 'dayGridMonth') return text
  return draw('span', null, text, ' ', draw('b', null, date.getDate()))
}
