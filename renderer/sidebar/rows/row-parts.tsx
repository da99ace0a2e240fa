import { ChevronDown, ChevronRight, LayoutGrid } from 'lucide-react'
import type { MouseEvent } from 'react'
import { cn } from '../../ui'
import { SIDEBAR_ROW_MARKER_ATTR } from './row-marks'

// Small parts that the rows of the tree share.

const SIDEBAR_CHEVRON_GLYPH_SIZE = 10
const BOARD_COUNT_SLOT_PX = 32

// Whatever stands beside the count leaves it this room: all have the same, up to three figures.
export function boardCountSlotPx(count: number): number {
  return BOARD_COUNT_SLOT_PX + 7 * Math.max(0, String(count).length - 3)
}

// For the pointer: the keys of the row do the same.
export function RowChevron(props: {
  expanded: boolean
  label: string
  onToggle(deep: boolean): void
}) {
  const Icon = props.expanded ? ChevronDown : ChevronRight
  return (
    <button
      type="button"
      tabIndex={-1}
      className="sidebar-chevron"
      aria-expanded={props.expanded}
      aria-label={props.label}
      onClick={event => {
        // Folding chooses nothing.
        event.stopPropagation()
        props.onToggle(event.altKey)
      }}
      onDoubleClick={event => event.stopPropagation()}
      // Whoever presses it goes on with the keys of the row.
      onFocus={event =>
        event.currentTarget.closest<HTMLElement>('.sidebar-row')?.focus({ preventScroll: true })
      }
    >
      <Icon aria-hidden size={SIDEBAR_CHEVRON_GLYPH_SIZE} />
    </button>
  )
}

export function LocationMarker() {
  return <span {...{ [SIDEBAR_ROW_MARKER_ATTR]: '' }} aria-hidden className="sidebar-marker" />
}

// What a row shows as a bare number, in words for those who hear it.
export function SrOnlyCount({ text }: { text: string }) {
  return <span className="sr-only"> {text}</span>
}

export function BoardCountBadge(props: { count: number; className?: string; slot?: boolean }) {
  return (
    <span
      aria-hidden
      className={cn(
        'ml-auto flex shrink-0 items-center justify-end gap-[3px] text-[10px]/[14px] text-subtle tabular-nums',
        props.className,
      )}
      style={props.slot ? { minWidth: boardCountSlotPx(props.count) } : undefined}
    >
      <LayoutGrid size={11} />
      {props.count}
    </span>
  )
}

export const PRIMARY_BUTTON = 0
const MIDDLE_BUTTON = 1

export function middleClickProps(onMiddleClick: () => void) {
  return {
    // The browser would begin to scroll by itself.
    onMouseDown(event: MouseEvent) {
      if (event.button === MIDDLE_BUTTON) event.preventDefault()
    },
    onAuxClick(event: MouseEvent) {
      if (event.button !== MIDDLE_BUTTON) return
      event.preventDefault()
      onMiddleClick()
    },
  }
}
