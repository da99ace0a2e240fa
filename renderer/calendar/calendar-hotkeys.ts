import { useEffect } from 'react'
import { hasMod } from '../shell'
import { isAnyModalOpen } from '../ui'
import type { CalendarView } from './calendar-view'
import { shownGrid } from './grid/grid-api'
import { rescheduleUndo } from './schedule/reschedule-undo'

// One key each, told by its place on the keyboard.

const PLACES: Readonly<Record<string, CalendarView | 'today'>> = {
  KeyT: 'today',
  KeyM: 'dayGridMonth',
  KeyW: 'timeGridWeek',
  KeyD: 'timeGridDay',
}

type Press = Pick<KeyboardEvent, 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey' | 'target'>

function matchCalendarHotkey(press: Press): CalendarView | 'today' | null {
  if (press.ctrlKey || press.metaKey || press.altKey || press.shiftKey) return null
  return isEditableTarget(press.target) ? null : (PLACES[press.code] ?? null)
}

function isEditableTarget(target: EventTarget | null): boolean {
  if (!(target instanceof Node)) return false
  const element = target instanceof Element ? target : target.parentElement
  return Boolean(
    element?.closest('input, textarea, select, [contenteditable=""], [contenteditable="true"]'),
  )
}

export function useCalendarHotkeys(isOn: boolean): void {
  useEffect(() => {
    if (!isOn) return
    const listen = (event: KeyboardEvent) => {
      const place = isAnyModalOpen() ? null : matchCalendarHotkey(event)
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

// Takes back the newest change of a date. In texts the key belongs to them.
export function useUndoKey(isOn: boolean): void {
  useEffect(() => {
    if (!isOn) return
    const listen = (event: KeyboardEvent) => {
      const isUndo = hasMod(event) && event.code === 'KeyZ' && !event.shiftKey && !event.altKey
      if (!isUndo || isAnyModalOpen() || !rescheduleUndo.isArmed()) return
      if (isEditableTarget(document.activeElement)) return
      event.preventDefault()
      void rescheduleUndo.runFromKeyboard()
    }
    window.addEventListener('keydown', listen)
    return () => window.removeEventListener('keydown', listen)
  }, [isOn])
}
