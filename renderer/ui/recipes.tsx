import { cva, type VariantProps } from 'class-variance-authority'
import { cn } from './cn'

// The looks themselves are classes of styles/kit.css. They lie in a lower layer
// than utility classes, so a caller's utility always holds.

// Icon sizes in pixels: menus and chevrons, toolbars, rail and headers.
export const ICON_SM = 14
export const ICON_MD = 16
export const ICON_LG = 20
export const MENU_CHECK_SIZE = ICON_SM

export const buttonVariants = cva('', {
  variants: {
    variant: {
      primary: 'btn-primary',
      destructive: 'btn-destructive',
      destructiveOutline: 'btn-destructive-outline',
      outline: 'btn-outline',
      ghost: 'btn-ghost',
      text: 'btn-text',
    },
    // The default has no height or spacing of its own: the caller sets them.
    size: { default: '', sm: 'btn-sm', xs: 'btn-xs' },
  },
  defaultVariants: { variant: 'ghost', size: 'default' },
})
export type ButtonVariants = VariantProps<typeof buttonVariants>

// The buttons at the foot of a dialog.
export const DIALOG_BUTTON_CLASS = 'h-control-lg px-3.5 text-chrome-sm'

export const inputVariants = cva('field', {
  variants: {
    variant: { default: '', subtle: 'field-subtle', ghost: 'field-ghost' },
    inputSize: { default: '', sm: 'field-sm', xs: 'field-xs' },
  },
  defaultVariants: { variant: 'default', inputSize: 'default' },
})
export type InputVariants = VariantProps<typeof inputVariants>

// What floats: menus, popovers, hints.
export const FLOATING_CLASS = 'rounded-lg bg-raised text-fg shadow-float'

// For the bars beside a page: while one writes there, the browser takes them as they were painted
// instead of going through their icons.
export const PAINTED_APART = 'isolate'

export const MENU_ITEM_CLASS = 'menu-item'
export const MENU_SELECTED_CLASS = 'menu-selected'
export const MENU_DANGER_CLASS = 'menu-danger'
// Stands after its row, in an element of class "relative" that holds both.
export const MENU_ACTIONS_CLASS = 'menu-actions over-name'
export const MENU_NOTE_CLASS = 'menu-note'
export const MENU_HINT_CLASS = 'menu-note menu-hint'

// Of two that meet, since nothing between them applies, one shows.
export function MenuSeparator({ className }: { className?: string }) {
  return <hr className={cn('my-0.5 h-px border-0 bg-border-strong [hr+&]:hidden', className)} />
}

type ScaleExemption = 'multiline' | 'segment-inset' | 'section-label' | 'heading-preview' | 'range'

// Marks an element whose size leaves the common scale because of its role.
export function scaleExempt(reason: ScaleExemption): { 'data-scale-exempt': ScaleExemption } {
  return { 'data-scale-exempt': reason }
}
