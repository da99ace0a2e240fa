import { useEffect } from 'react'
import { hasMod } from '../shell'
import { isAnyModalOpen, type ToastAction, translateCached as t, useToastStore } from '../ui'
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

// Takes back what the newest message offers to take back: dates that were changed, tasks that were
// taken off, done or deleted. In texts the key belongs to them.
export function useUndoKey(isOn: boolean): void {
  useEffect(() => {
    if (!isOn) return
    const listen = (event: KeyboardEvent) => {
      const isUndo = hasMod(event) && event.code === 'KeyZ' && !event.shiftKey && !event.altKey
      if (!isUndo || isAnyModalOpen() || isEditableTarget(document.activeElement)) return
      const undo = newestUndo()
      if (!undo) return
      event.preventDefault()
      undo()
    }
    window.addEventListener('keydown', listen)
    return () => window.removeEventListener('keydown', listen)
  }, [isOn])
}

function newestUndo(): (() => void) | null {
  const { toasts, dismiss } = useToastStore.getState()
  const labels = [t('item.undo'), t('calendar.undoReschedule')]
  const undoOf = ({ actions }: { actions?: readonly ToastAction[] }) =>
    actions?.find(({ label }) => labels.includes(label))
  const newest = toasts.findLast(undoOf)
  if (!newest) return null
  if (rescheduleUndo.isArmedBy(newest.id)) return () => void rescheduleUndo.runFromKeyboard()
  return () => {
    undoOf(newest)?.onClick()
    dismiss(newest.id)
  }
}
