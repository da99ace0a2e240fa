import type { ComponentProps, ElementType, FocusEvent, ReactNode, WheelEvent } from 'react'
import { dateTag } from '../../shared/translate'
import { cn } from './cn'
import { isFocusComingBack, isFocusLeaving } from './focus'
import { Tip } from './overlays/tip'
import {
  type ButtonVariants,
  buttonVariants,
  type InputVariants,
  inputVariants,
  scaleExempt,
} from './recipes'
import { useLocaleTag } from './texts/locale'

export type ButtonProps = ComponentProps<'button'> & ButtonVariants

export function Button({ variant, size, type = 'button', className, ...props }: ButtonProps) {
  return (
    <button type={type} className={cn(buttonVariants({ variant, size }), className)} {...props} />
  )
}

// For whoever types, a look into another program is no end: what a field does when it is left or
// entered waits until it is.
function whenLeftOrEntered<Field extends Element>({ onBlur, onFocus }: FocusProps<Field>) {
  return {
    onBlur: (event: FocusEvent<Field>) => isFocusLeaving(event) && onBlur?.(event),
    onFocus: (event: FocusEvent<Field>) => isFocusComingBack(event) || onFocus?.(event),
  }
}

interface FocusProps<Field> {
  onBlur?: ((event: FocusEvent<Field>) => void) | undefined
  onFocus?: ((event: FocusEvent<Field>) => void) | undefined
}

export type InputProps = ComponentProps<'input'> & InputVariants

// The browser writes down what stands in fields, in plain files. `autoComplete` keeps it from that.
export function Input({ variant, inputSize, type = 'text', className, ...props }: InputProps) {
  // The browser writes a time or a date in the language that the field was made with. English alone
  // would be the American one, with hours up to twelve and the month first.
  const tag = dateTag(useLocaleTag())
  const lang = type === 'time' || type === 'date' ? tag : undefined
  return (
    <input
      key={lang}
      lang={lang}
      type={type}
      autoComplete="off"
      className={cn(inputVariants({ variant, inputSize }), className)}
      onWheel={type === 'number' ? keepNumber : undefined}
      {...props}
      {...whenLeftOrEntered(props)}
    />
  )
}

// Whoever scrolls on over a number that he has typed would change it: the browser steps the field
// that has the focus, unless it can only be read.
function keepNumber({ currentTarget }: WheelEvent<HTMLInputElement>): void {
  if (currentTarget.readOnly) return
  currentTarget.readOnly = true
  setTimeout(() => {
    currentTarget.readOnly = false
  })
}

interface LabelledProps {
  label: string
  className?: string
  // One field.
  children: ReactNode
}

export function Labelled({ label, className, children }: LabelledProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the field inside is an input
    <label className={cn('block', className)}>
      <span className="mb-1 block text-chrome-xs text-subtle">{label}</span>
      {children}
    </label>
  )
}

export type TextareaProps = ComponentProps<'textarea'> & InputVariants

export function Textarea({ variant, inputSize, className, ...props }: TextareaProps) {
  return (
    <textarea
      {...scaleExempt('multiline')}
      autoComplete="off"
      className={cn(inputVariants({ variant, inputSize }), className)}
      {...props}
      {...whenLeftOrEntered(props)}
    />
  )
}

export function Checkbox({ className, ...props }: Omit<ComponentProps<'input'>, 'type'>) {
  return <input type="checkbox" className={cn('check', className)} {...props} />
}

export interface SwitchProps extends Omit<ComponentProps<'input'>, 'type' | 'role' | 'onChange'> {
  checked: boolean
  onCheckedChange(checked: boolean): void
}

export function Switch({ checked, onCheckedChange, className, ...props }: SwitchProps) {
  return (
    <input
      type="checkbox"
      role="switch"
      checked={checked}
      aria-checked={checked}
      className={cn('switch', className)}
      onChange={event => onCheckedChange(event.target.checked)}
      {...props}
    />
  )
}

// One hotkey, as formatHotkey writes it.
export function Kbd({ className, ...props }: ComponentProps<'kbd'>) {
  return <kbd className={cn('kbd', className)} {...props} />
}

export interface SegmentItem<Id extends string> {
  id: Id
  label?: ReactNode
  icon?: ReactNode
  ariaLabel?: string
  testId?: string
  disabled?: boolean
  tip?: ReactNode
}

export interface SegmentedControlProps<Id extends string> {
  items: readonly SegmentItem<NoInfer<Id>>[]
  value: Id
  onChange(id: NoInfer<Id>): void
  ariaLabel: string
  className?: string
  itemClassName?: string
}

export function SegmentedControl<Id extends string>({
  items,
  value,
  onChange,
  ariaLabel,
  className,
  itemClassName,
}: SegmentedControlProps<Id>) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a form's layout and legend
    <div role="group" aria-label={ariaLabel} className={cn('segments', className)}>
      {items.map(item => (
        <Tip key={item.id} content={item.tip}>
          {/* Not natively disabled: it stays focusable and tells its tip. */}
          <button
            type="button"
            {...scaleExempt('segment-inset')}
            className={cn('segment', itemClassName)}
            aria-pressed={item.id === value}
            aria-label={item.ariaLabel}
            aria-disabled={item.disabled || undefined}
            data-testid={item.testId}
            onMouseDown={event => event.preventDefault()}
            onClick={item.disabled ? undefined : () => onChange(item.id)}
          >
            {item.icon}
            {item.label}
          </button>
        </Tip>
      ))}
    </div>
  )
}

export interface SectionLabelProps {
  density: 'tree' | 'menu' | 'panel'
  gap?: 'lead' | 'flush'
  as?: ElementType
  tone?: 'default' | 'destructive'
  className?: string
  'aria-hidden'?: boolean
  children: ReactNode
}

// The small caption above a group of rows or controls.
export function SectionLabel({
  density,
  gap = 'lead',
  as: Element = 'p',
  tone = 'default',
  className,
  ...props
}: SectionLabelProps) {
  return (
    <Element
      {...scaleExempt('section-label')}
      className={cn(
        'section-label',
        SECTION_SIZE[density],
        gap === 'lead' && SECTION_LEAD[density],
        tone === 'destructive' && 'text-danger',
        className,
      )}
      {...props}
    />
  )
}

const SECTION_SIZE = {
  tree: 'pb-0.5 text-[10px]/[14px]',
  menu: 'pb-0.5 text-[10px]/[14px]',
  panel: 'pb-1 text-[11px]/[16px]',
}
const SECTION_LEAD = { tree: 'pt-2', menu: 'pt-1.5', panel: 'pt-3' }
