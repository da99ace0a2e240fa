/*
 * Listens on the window for single keys that take the calendar to today or to another view. A
 * press goes through the matcher and then to the grid on show; it is kept from the browser only
 * when both a match and a grid are there.
 */
import { useEffect } from 'react'
import { isAnyModalOpen, isEditableTarget } from '../ui'
import type { CalendarView } from './calendar-view'
import { shownGrid } from './grid/grid-api'

// One key each, told by its place on the keyboard.

const PLACES: Readonly<Record<string, CalendarView | 'today'>> = {
  KeyT: 'today',
  KeyM: 'dayGridMonth',
  KeyW: 'timeGridWeek',
  KeyD: 'timeGridDay',
}

type Press = Pick<KeyboardEvent, 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey' | 'target'>

function matchCalendarHotkey(press: Press): CalendarView | 'today' | null {
  // Any modifier rules the press out, so Ctrl+D or Shift+T stays free for others.
  if (press.ctrlKey || press.metaKey || press.altKey || press.shiftKey) return null
  return isEditableTarget(press.target) ? null : (PLACES[press.code] ?? null)
}

export function useCalendarHotkeys(isOn: boolean): void {
  useEffect(() => {
    if (!isOn) return
    const listen = (event: KeyboardEvent) => {
      // Whoever was writing beside the calendar goes on there.
      const isTaken = event.defaultPrevented || isAnyModalOpen()
      const place = isTaken ? null : matchCalendarHotkey(event)
      const grid = shownGrid()
      if (!place || !grid) return
      event.preventDefault()
      if (place === 'today') grid.today()
      else grid.changeView(place)
    }
    window.addEventListener('keydown', listen)
    return () => window.removeEventListener('keydown', listen)
  }, [isOn])
}
