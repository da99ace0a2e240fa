/*
 * Draws the hints for an item dragged from the grid towards the tray or the grid's lower edge.
 * Both components follow the `tray` state of the calendar's drag store, change nothing in it, and
 * let pointer events through so that they don't get in the way of the drag.
 */
import { dropZoneListHighlightClass, rowDropInsideClass } from '../../dnd'
import { cn, useT } from '../../ui'
import { useCalendarDrag } from '../drag/calendar-drag'
import { TRAY_DROP_STRIP_PX } from '../drag/tray-drag'

// What a drop beside the grid would do, where the pointer is.

// Over the tray.
export function TrayDropLayer() {
  const t = useT()
  const tray = useCalendarDrag(state => state.tray)
  if (!tray?.isOver) return null
  // Stays empty when the drop merely clears the date, and for a refused item that is no series:
  // then the highlight alone answers.
  const text =
    (tray.action === 'to-board' && t('calendar.trayDropToBoard')) ||
    (!tray.action && tray.isSeries && t('calendar.trayDropRecurring'))
  return (
    <div className="pointer-events-none absolute inset-x-4 top-0 bottom-3 z-10">
      <div className={cn(rowDropInsideClass(tray.action !== null), 'rounded-lg')} />
      {text && <DropText>{text}</DropText>}
    </div>
  )
}

// Along the lower edge of the grid, when no task lies beside it.
export function TrayDropStrip() {
  const t = useT()
  const tray = useCalendarDrag(state => state.tray)
  // Appears as soon as the pointer is near, and is highlighted once it is over. Without a possible
  // action it stays away, while the tray's layer also shows a refusal.
  if (!tray?.action || !tray.isNear) return null
  return (
    <div
      className={cn(
        'pointer-events-none absolute inset-x-0 bottom-0 z-20 grid place-items-center border border-border-strong border-dashed bg-raised text-chrome-xs text-muted',
        tray.isOver && cn('text-fg', dropZoneListHighlightClass(true)),
      )}
      style={{ height: TRAY_DROP_STRIP_PX }}
    >
      {t(tray.action === 'to-board' ? 'calendar.trayDropToBoard' : 'calendar.trayDropUnschedule')}
    </div>
  )
}

function DropText({ children }: { children: string }) {
  return (
    <div className="absolute inset-0 z-20 grid place-items-center">
      <span className="rounded-md bg-raised px-2.5 py-1 text-chrome-xs shadow-float">
        {children}
      </span>
    </div>
  )
}
