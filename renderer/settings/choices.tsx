/*
 * Draws two kinds of button for picking settings, a wide one with a check mark and a small chip.
 * Neither keeps state: the parent says what is chosen and decides what a click does, and
 * aria-pressed tells screen readers the same.
 */
import { Check, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn, ICON_MD, MENU_CHECK_SIZE } from '../ui'

interface ChoiceProps {
  isChosen: boolean
  onClick(): void
  icon?: LucideIcon
  children: ReactNode
}

// One of a few, wide enough for an icon and a word.
export function ChoiceButton({ isChosen, onClick, icon: Icon, children }: ChoiceProps) {
  // The check mark is hidden but keeps its room, so the label doesn't shift or get cut differently
  // when the choice changes.
  return (
    <button
      type="button"
      aria-pressed={isChosen}
      className="setting-choice h-control-lg gap-2 rounded-md pr-2.5 pl-3 text-chrome-sm"
      onClick={onClick}
    >
      {Icon && <Icon aria-hidden size={ICON_MD} />}
      <span className="min-w-0 flex-1 truncate text-left">{children}</span>
      <Check
        aria-hidden
        size={MENU_CHECK_SIZE}
        className={cn('shrink-0 text-accent', !isChosen && 'invisible')}
      />
    </button>
  )
}

// One of a row of chips, each on or off.
export function ToggleChip({ isChosen, onClick, children }: Omit<ChoiceProps, 'icon'>) {
  return (
    <button
      type="button"
      aria-pressed={isChosen}
      className="setting-choice h-control-sm rounded-sm px-2 text-chrome-xs tabular-nums"
      onClick={onClick}
    >
      {children}
    </button>
  )
}
