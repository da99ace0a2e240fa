import { create } from 'zustand'
import type { LeaveAction } from '../schedule/unschedule'

// What is shown while an event is dragged or pulled.

export interface TrayDrag {
  // What a drop beside the grid would do. Null: it would be refused.
  action: LeaveAction
  // Only because the event repeats.
  isSeries: boolean
  isOver: boolean
  // Close to the grid's lower edge, where the drop goes when nothing else is there.
  isNear: boolean
}

interface CalendarDrag {
  // The day and the hours of the event.
  preview: string | null
  // What a drop into the tree would do.
  hint: string | null
  tray: TrayDrag | null
}

const NO_DRAG: CalendarDrag = { preview: null, hint: null, tray: null }

export const useCalendarDrag = create<CalendarDrag>(() => NO_DRAG)

// The pointer moves often, what is shown changes rarely.
export function setCalendarDrag(patch: Partial<CalendarDrag>): void {
  const shown = useCalendarDrag.getState()
  const isSame = (Object.keys(patch) as (keyof CalendarDrag)[]).every(
    key => patch[key] === shown[key],
  )
  if (!isSame) useCalendarDrag.setState(patch)
}
