/*
 * Draws one menu entry as a button with optional icon, shortcut hint and second line, and reports
 * a click to its parent.
 */
import type { LucideIcon } from 'lucide-react'
import { cn, ICON_SM, MENU_HINT_CLASS, MENU_ITEM_CLASS, MENU_NOTE_CLASS } from '../../../ui'

export interface MenuItemProps {
  label: string
  // On a line of its own.
  subtitle?: string
  /**
   * Text to display only; no key is bound here.
   */
  hotkey?: string
  icon?: LucideIcon
  emphasis?: boolean
  /**
   * Closing the menu is up to the handler, as the entry knows nothing of the menu around it.
   */
  onSelect(): void
}

export function MenuItem({
  label,
  subtitle,
  hotkey,
  icon: Icon,
  emphasis = false,
  onSelect,
}: MenuItemProps) {
  return (
    <button
      type="button"
      className={cn(MENU_ITEM_CLASS, 'block py-1', emphasis && 'font-current text-fg')}
      onClick={onSelect}
    >
      <span className="flex items-center gap-2">
        {Icon && <Icon aria-hidden size={ICON_SM} className="text-subtle" />}
        <span className="min-w-0 truncate">{label}</span>
        {hotkey && <span className={cn(MENU_HINT_CLASS, 'font-text')}>{hotkey}</span>}
      </span>
      {subtitle && <span className={cn(MENU_NOTE_CLASS, 'block pl-[22px]')}>{subtitle}</span>}
    </button>
  )
}
