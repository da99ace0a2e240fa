/*
 * Holds the pieces that the toolbar and its menus are built from: icon buttons, menu triggers,
 * menu rows and the line between groups. Triggers and rows pass unknown props on to the button,
 * after their own, so a caller can add handlers or replace an attribute.
 */
import { ChevronDown, type LucideIcon } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { Button, cn, ICON_MD, MENU_ITEM_CLASS, MENU_SELECTED_CLASS, Tip } from '../../ui'

interface ToolButtonProps {
  label: string
  icon: LucideIcon
  /**
   * Left out, the button isn't announced as a switch; false means a switch that is off.
   */
  active?: boolean
  disabled?: boolean
  onClick(event: React.MouseEvent<HTMLButtonElement>): void
}

export function ToolButton({ label, icon: Icon, active, disabled, onClick }: ToolButtonProps) {
  return (
    <Tip content={label} wrapDisabled={disabled ?? false}>
      <Button
        size="sm"
        aria-label={label}
        aria-pressed={active}
        disabled={disabled}
        className={cn(active && 'bg-selected text-accent')}
        onClick={onClick}
      >
        <Icon aria-hidden size={ICON_MD} />
      </Button>
    </Tip>
  )
}

interface MenuTriggerProps extends ComponentProps<'button'> {
  active?: boolean
  // False: it acts at once, in the place where a menu can stand.
  isMenu?: boolean
  children: ReactNode
}

/**
 * The arrow is made invisible rather than removed, so the width stays the same.
 */
export function MenuTrigger({
  active,
  isMenu = true,
  children,
  className,
  ...props
}: MenuTriggerProps) {
  return (
    <Button
      size="sm"
      className={cn('gap-0.5 px-1.5', active && 'bg-selected text-accent', className)}
      {...props}
    >
      {children}
      <ChevronDown aria-hidden size={10} className={cn('text-subtle', !isMenu && 'invisible')} />
    </Button>
  )
}

interface MenuRowProps extends ComponentProps<'button'> {
  icon?: LucideIcon | undefined
  current?: boolean
}

/**
 * A row whose icon needs a colour of its own passes it as a child instead of `icon`.
 */
export function MenuRow({ icon: Icon, current, className, children, ...props }: MenuRowProps) {
  return (
    <button
      type="button"
      className={cn(MENU_ITEM_CLASS, current && MENU_SELECTED_CLASS, className)}
      aria-current={current}
      {...props}
    >
      {Icon && <Icon aria-hidden size={14} />}
      {children}
    </button>
  )
}

/**
 * Hidden by the width of the container, not of the window.
 */
export function Rule() {
  return (
    <span aria-hidden className="mx-1 h-4 w-px shrink-0 bg-surface-border @max-[31rem]:hidden" />
  )
}
