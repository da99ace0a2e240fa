/*
 * Draws the bar above the grid: the steps through time, the title of the shown days, the button
 * for a new task and the choice of view. Steps and view changes go straight to the grid on show
 * and set nothing here; title and view come back through the store, once the grid's new place is
 * written there. When the bar is compact, the labels of the task button and the views give way to
 * tips.
 */
import { ChevronLeft, ChevronRight, Columns3, Grid3x3, Plus, RectangleVertical } from 'lucide-react'
import { Button, ICON_MD, ICON_SM, SegmentedControl, Tip, useT } from '../ui'
import { useCompactMode } from '../workspace'
import { type CalendarView, useCalendarView } from './calendar-view'
import { shownGrid } from './grid/grid-api'
import { quickAddCommands } from './quick-add/quick-add-commands'

/**
 * The buttons stand in this order. The ids are the grid's own view names and reach changeView as
 * they are.
 */
const VIEW_OPTIONS = [
  { id: 'timeGridWeek', label: 'calendar.viewWeek', Icon: Columns3 },
  { id: 'timeGridDay', label: 'calendar.viewDay', Icon: RectangleVertical },
  { id: 'dayGridMonth', label: 'calendar.viewMonth', Icon: Grid3x3 },
] as const

const CALENDAR_TOOLBAR_COMPACT_BELOW_PX = 640

export function CalendarToolbar() {
  const t = useT()
  const { ref, compact } = useCompactMode(CALENDAR_TOOLBAR_COMPACT_BELOW_PX)
  // Title and view are selected one by one, so a change of only the range or the day in the store
  // doesn't draw the bar again.
  const title = useCalendarView(state => state.title)
  const view = useCalendarView(state => state.view)
  return (
    <header
      ref={ref}
      className="flex min-h-bar-toolbar shrink-0 flex-wrap items-center gap-1 px-4 py-1 text-chrome-xs"
    >
      <h1 className="mr-3 font-heading text-chrome-lg">{t('calendar.heading')}</h1>
      <Button size="sm" aria-label={t('calendar.prevPeriod')} onClick={() => shownGrid()?.prev()}>
        <ChevronLeft aria-hidden size={ICON_MD} />
      </Button>
      <Button size="sm" aria-label={t('calendar.nextPeriod')} onClick={() => shownGrid()?.next()}>
        <ChevronRight aria-hidden size={ICON_MD} />
      </Button>
      <Button size="sm" onClick={() => shownGrid()?.today()}>
        {t('calendar.today')}
      </Button>
      <h2
        aria-live="polite"
        className="min-w-32 flex-1 truncate text-center font-strong text-chrome-md first-letter:uppercase"
      >
        {title}
      </h2>
      <Tip content={compact ? t('calendar.taskButton') : undefined}>
        <Button
          size="sm"
          className="mr-1"
          aria-label={t('calendar.taskButton')}
          onClick={event =>
            quickAddCommands.startFromButton(event.currentTarget.getBoundingClientRect())
          }
        >
          <Plus aria-hidden size={ICON_MD} className="text-accent" />
          {!compact && t('calendar.taskButton')}
        </Button>
      </Tip>
      <SegmentedControl<CalendarView>
        ariaLabel={t('calendar.viewAria')}
        value={view}
        onChange={next => shownGrid()?.changeView(next)}
        items={VIEW_OPTIONS.map(({ id, label, Icon }) => ({
          id,
          icon: <Icon aria-hidden size={compact ? ICON_SM : ICON_MD} />,
          ...(compact ? { tip: t(label), ariaLabel: t(label) } : { label: t(label) }),
        }))}
      />
    </header>
  )
}
