/*
 * Gives the access settings their common frame: a card with title, state and switch, titled
 * sections inside it, and small buttons and alerts for both. Nothing here has state; the callers
 * pass what to show and are called back on a press.
 */
import type { ReactNode } from 'react'
import { Button, type ButtonProps, SectionLabel, Switch } from '../../ui'
import { EnvStatusLine, type EnvTone, Hint } from '../widgets'

interface ChannelCardProps {
  title: string
  hint: string
  /**
   * Null leaves the line out.
   */
  status: string | null
  /**
   * Undefined counts as neutral, so a caller may pass a tone it has no value for.
   */
  tone?: EnvTone
  switchLabel: string
  switchDisabled: boolean
  enabled: boolean
  onEnabledChange(enabled: boolean): void
  /**
   * Stands in the head, so a warning or an error shows even when the card has no content.
   */
  notices?: ReactNode
  /**
   * A falsy value leaves out the lower part with its border. A fragment counts as content even
   * when all in it is empty, so the caller must test for that itself.
   */
  children?: ReactNode
}

// One way into the program, with its switch at the top.
export function ChannelCard({
  title,
  hint,
  status,
  tone = 'neutral',
  switchLabel,
  switchDisabled,
  enabled,
  onEnabledChange,
  notices,
  children,
}: ChannelCardProps) {
  // The label names the section for assistive technology, and the tests find a card by it.
  return (
    <section aria-label={title} className="setting-card">
      <div className="flex items-start gap-4 p-3">
        <div className="flex min-w-0 flex-1 flex-col gap-1.5">
          <div>
            <h4 className="font-strong">{title}</h4>
            <Hint>{hint}</Hint>
          </div>
          {status && <EnvStatusLine tone={tone}>{status}</EnvStatusLine>}
          {notices}
        </div>
        <Switch
          aria-label={switchLabel}
          disabled={switchDisabled}
          checked={enabled}
          onCheckedChange={onEnabledChange}
        />
      </div>
      {children && (
        <div className="flex flex-col gap-5 border-surface-border border-t p-3">{children}</div>
      )}
    </section>
  )
}

interface ChannelSectionProps {
  title: string
  /**
   * Placed at the right of the heading; false or undefined leaves the heading alone.
   */
  action?: ReactNode
  children: ReactNode
}

export function ChannelSection({ title, action, children }: ChannelSectionProps) {
  return (
    <section>
      <div className="mb-1 flex min-h-control-sm items-center justify-between gap-2">
        <SectionLabel density="panel" gap="flush" as="h5" className="pb-0">
          {title}
        </SectionLabel>
        {action}
      </div>
      <div className="flex flex-col gap-2">{children}</div>
    </section>
  )
}

/**
 * The alert role makes screen readers announce the text when it appears.
 */
export function Alert({ children }: { children: string }) {
  return (
    <div role="alert">
      <EnvStatusLine tone="error">{children}</EnvStatusLine>
    </div>
  )
}

interface ActionProps {
  label: string
  disabled?: boolean
  variant?: ButtonProps['variant']
  onClick(): void
}

/**
 * The remaining props, disabled and onClick, are spread last and reach the button unchanged.
 * Without a variant it is outlined, so the primary or destructive choice stands out beside it.
 */
export function Action({ label, variant = 'outline', ...props }: ActionProps) {
  return (
    <Button variant={variant} size="sm" className="px-3 text-chrome-sm" {...props}>
      {label}
    </Button>
  )
}

// Beside the heading of a section.
export function TextAction({ label, onClick }: Pick<ActionProps, 'label' | 'onClick'>) {
  return (
    <Button variant="text" size="xs" className="text-chrome-xs" onClick={onClick}>
      {label}
    </Button>
  )
}
