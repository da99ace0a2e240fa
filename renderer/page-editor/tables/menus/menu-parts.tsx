/*
 * Draws the rows and buttons that the table menus are built from: plain rows, rows with a check
 * mark, square icon buttons and small text buttons. Words come in ready for display and a press
 * goes out through onClick, so the parts hold no state and know nothing of the editor. They differ
 * in how they are switched off: a plain row keeps its place in the focus order and merely loses
 * its handler, while toggles and icon buttons use the native attribute and tell Tip about it.
 */
import { Check, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn, MENU_CHECK_SIZE, MENU_DANGER_CLASS, MENU_ITEM_CLASS, Tip } from '../../../ui'

// Rows and buttons of the menus about tables.

interface RowProps {
  label: string
  tip?: string | undefined
  icon?: LucideIcon | undefined
  danger?: boolean
  disabled?: boolean | undefined
  // Behind the label.
  children?: ReactNode
  onClick(): void
}

export function TableMenuItem(props: RowProps) {
  const { label, tip, icon: Icon, danger, disabled, children, onClick } = props
  const row = (
    <button
      type="button"
      role="menuitem"
      // Natively disabled it would take the focus out of the text, which closes the menu.
      aria-disabled={disabled}
      className={cn(MENU_ITEM_CLASS, danger && MENU_DANGER_CLASS)}
      onClick={disabled ? undefined : onClick}
    >
      {Icon && <Icon aria-hidden size={14} />}
      <span className="grow truncate">{label}</span>
      {children}
    </button>
  )
  // Without a tip the bare button is returned, so a row isn't wrapped for nothing.
  return tip ? <Tip content={tip}>{row}</Tip> : row
}

interface ToggleProps {
  label: string
  tip?: string | undefined
  icon: LucideIcon
  checked: boolean
  disabled?: boolean
  onClick(): void
}

/**
 * A long label is cut off by truncate, so the tip falls back to the label and the whole of it can
 * still be read.
 */
export function MenuToggle({ label, tip, icon: Icon, checked, disabled, onClick }: ToggleProps) {
  return (
    <Tip content={tip ?? label} wrapDisabled={disabled ?? false} wrapClassName="flex w-full">
      <button
        type="button"
        role="menuitemcheckbox"
        aria-checked={checked}
        disabled={disabled}
        className={cn(MENU_ITEM_CLASS, 'disabled:opacity-40', checked && 'text-accent')}
        onClick={onClick}
      >
        <Icon aria-hidden size={14} />
        <span className="grow truncate">{label}</span>
        <MenuCheck isOn={checked} />
      </button>
    </Tip>
  )
}

// Keeps its place where there is none.
export function MenuCheck({ isOn }: { isOn: boolean }) {
  return (
    <Check aria-hidden size={MENU_CHECK_SIZE} className={isOn ? 'text-accent!' : 'invisible'} />
  )
}

interface IconButtonProps {
  label: string
  icon: LucideIcon
  disabled?: boolean | undefined
  onClick(): void
}

export function MenuIconBtn({ label, icon: Icon, disabled = false, onClick }: IconButtonProps) {
  return (
    <Tip content={label} wrapDisabled={disabled}>
      <button
        type="button"
        role="menuitem"
        aria-label={label}
        disabled={disabled}
        className="grid size-7 place-items-center rounded-sm text-muted hover:bg-hover hover:text-fg disabled:opacity-40"
        onClick={onClick}
      >
        <Icon aria-hidden size={15} />
      </button>
    </Tip>
  )
}

interface FormatButtonProps {
  label: string
  name: string
  tip: string
  onClick(): void
}

/**
 * What is seen is only a short sign, so name goes into aria-label and is what a screen reader says
 * in its place.
 */
export function MenuFormatBtn({ label, name, tip, onClick }: FormatButtonProps) {
  return (
    <Tip content={tip}>
      <button
        type="button"
        role="menuitem"
        aria-label={name}
        className="h-6 rounded-sm px-1.5 text-chrome-xs text-muted hover:bg-hover hover:text-fg"
        onClick={onClick}
      >
        {label}
      </button>
    </Tip>
  )
}
