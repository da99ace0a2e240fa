import { cn, FLOATING_CLASS } from '../../ui'
import { useCalendarDrag } from './calendar-drag'

// Says what becomes of the dragged event, at the foot of the grid: the pointer has the event itself.
// On the right, where no toast covers it.
export function DragChip() {
  const text = useCalendarDrag(state => state.hint ?? state.preview)
  if (!text) return null
  return (
    <div className="pointer-events-none absolute inset-x-0 bottom-10 z-30 flex justify-end px-10">
      <span className={cn(FLOATING_CLASS, 'max-w-full truncate px-3 py-1.5 text-chrome-xs')}>
        {text}
      </span>
    </div>
  )
}
