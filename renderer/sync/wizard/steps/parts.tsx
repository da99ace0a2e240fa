/*
 * Holds the pieces from which the wizard's steps are built: texts, frames, lists of checks, notes
 * and buttons. They keep no state and draw what their props say, while the steps pass in the
 * handlers. Those that wrap a native element hand on its other attributes, so a step can add a
 * role, an aria attribute or disabled without a prop being declared for it here.
 */
import {
  CircleAlert,
  CircleCheck,
  LoaderCircle,
  type LucideIcon,
  TriangleAlert,
} from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { cn, ICON_LG, ICON_MD } from '../../../ui'
import type { Wizard, WizardCheck, WizardState } from '../wizard-state'

// What every step is given.
export interface StepProps {
  /**
   * Steps draw from state and write through wizard: they call its setState with the keys that
   * change, or pass it to an action such as runCheck.
   */
  wizard: Wizard
  state: WizardState
}

/**
 * The icon is renamed to Icon because JSX takes a tag in lower case for an HTML element.
 */
export function StepHeading({ icon: Icon, children }: { icon: LucideIcon; children: ReactNode }) {
  return (
    <h3 className="flex items-start gap-2 text-pretty font-strong text-chrome-md">
      <Icon aria-hidden size={ICON_MD} className="mt-0.5 text-subtle" />
      {children}
    </h3>
  )
}

export function StepText({ className, children }: { className?: string; children: ReactNode }) {
  return <p className={cn('text-pretty text-muted', className)}>{children}</p>
}

/**
 * className is taken out of the rest and merged; left in, the spread after it would replace the
 * border and padding of the frame.
 */
export function Framed({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      className={cn('rounded-lg border border-border-strong px-3.5 py-3', className)}
      {...props}
    />
  )
}

interface SpinnerProps {
  size?: number
  className?: string
}

/**
 * A className that is given replaces the accent colour and isn't added to it. RestoreStep uses
 * this with text-current, so that the spinner takes the colour of the primary button it stands in.
 */
export function Spinner({ size = ICON_MD, className = 'text-accent' }: SpinnerProps) {
  return <LoaderCircle aria-hidden size={size} className={cn('animate-spin', className)} />
}

/**
 * The label is the key of its row, so two checks in one list must not have the same. With
 * role="status" a screen reader tells of the rows as they change, without taking the focus.
 */
export function CheckList({ checks }: { checks: readonly WizardCheck[] }) {
  return (
    <Framed role="status" className="flex flex-col gap-2.5">
      {checks.map(check => (
        <CheckRow key={check.label} {...check} />
      ))}
    </Framed>
  )
}

/**
 * The signs are hidden from screen readers, so the label and the detail have to say by themselves
 * what happened. On failure the label turns red too, while the detail stays subdued.
 */
function CheckRow({ label, state, detail }: WizardCheck) {
  return (
    <div className="flex items-start gap-2.5">
      <span className="mt-0.5 flex">
        {state === 'ok' && <CircleCheck aria-hidden size={ICON_MD} className="text-success" />}
        {state === 'run' && <Spinner />}
        {state === 'fail' && <CircleAlert aria-hidden size={ICON_MD} className="text-danger" />}
      </span>
      <span className="wrap-anywhere min-w-0 text-pretty">
        <span className={cn('block', state === 'fail' && 'text-danger')}>{label}</span>
        {detail && <span className="block text-chrome-xs text-subtle">{detail}</span>}
      </span>
    </div>
  )
}

interface WarningNoteProps {
  // A heading above it has the sign already.
  hasSign?: boolean
  children: ReactNode
}

/**
 * With role="alert" a screen reader reads the note out as soon as it appears, which is how an
 * error that comes up in an open step is noticed.
 */
export function WarningNote({ hasSign = true, children }: WarningNoteProps) {
  return (
    <div
      role="alert"
      className="flex items-start gap-2.5 rounded-lg border border-warning/30 bg-warning-tint px-3.5 py-2.5 text-chrome-sm"
    >
      {hasSign && <TriangleAlert aria-hidden size={ICON_MD} className="mt-px text-warning" />}
      <div className="wrap-anywhere min-w-0 text-pretty">{children}</div>
    </div>
  )
}

/**
 * A button inside a form submits it unless its type says otherwise, hence type="button" here and
 * in WideButton. A caller could still override it, as the props come later.
 */
export function LinkButton({ className, ...props }: ComponentProps<'button'>) {
  return (
    <button
      type="button"
      className={cn(
        'rounded-sm text-pretty text-left text-accent text-chrome-sm hover:underline',
        'disabled:text-subtle disabled:no-underline',
        className,
      )}
      {...props}
    />
  )
}

/**
 * The native title is a string for a tooltip. Here title is the first line of the button and may
 * be any node, such as the text with a badge in FounderModeStep, so the native one has to go
 * before it can be declared anew.
 */
interface WideButtonProps extends Omit<ComponentProps<'button'>, 'title'> {
  // The one thing to do here.
  isPrimary?: boolean
  icon: ReactNode
  title: ReactNode
  hint: ReactNode
  // At its right edge.
  end?: ReactNode
}

// A choice that says what it means, in two lines.
export function WideButton({
  isPrimary = false,
  icon,
  title,
  hint,
  end,
  className,
  ...props
}: WideButtonProps) {
  // The caller's className comes after the button's own classes: CloudButton takes the round
  // corners away with it, and FounderModeStep marks the chosen mode. The hover colour applies
  // under enabled:hover, so a caller who wants another one has to use the same variant, as
  // FounderModeStep does.
  return (
    <button
      type="button"
      className={cn(
        'flex w-full items-center gap-3 rounded-lg px-3.5 text-left',
        isPrimary
          ? 'btn-primary justify-start whitespace-normal py-3.5'
          : 'border border-border-control py-2.5 transition-colors duration-(--motion-fast) enabled:hover:bg-hover disabled:opacity-45',
        className,
      )}
      {...props}
    >
      <span className={cn('flex shrink-0', !isPrimary && 'text-muted')}>{icon}</span>
      <span className="min-w-0 flex-1">
        <span className="block font-current">{title}</span>
        <span
          className={cn(
            'block text-pretty font-text text-chrome-xs',
            isPrimary ? 'opacity-90' : 'text-subtle',
          )}
        >
          {hint}
        </span>
      </span>
      {end}
    </button>
  )
}

/**
 * Props to spread into an icon, not a component, so a step can still put a className beside them.
 * Hidden from screen readers, which get the text of the button.
 */
export const LARGE_ICON = { 'aria-hidden': true, size: ICON_LG } as const

/**
 * The three looks exclude each other, and without a tone the badge is neutral. A tone says how
 * something turned out, as in CloudButton; the badges of FounderModeStep merely name a mode and
 * have none.
 */
export function Badge({ tone, children }: { tone?: 'ok' | 'warn'; children: ReactNode }) {
  return (
    <span
      className={cn(
        'shrink-0 rounded-sm px-1.5 text-compact',
        tone === undefined && 'bg-hover text-muted',
        tone === 'ok' && 'bg-success-tint text-success',
        tone === 'warn' && 'bg-warning-tint text-warning',
      )}
    >
      {children}
    </span>
  )
}
