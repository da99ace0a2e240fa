import type { LucideIcon } from 'lucide-react'
import { type ReactNode, useId } from 'react'
import { Button, cn, SectionLabel, Switch } from '../ui'

// What the tabs of the settings are built from. They hold no state of their own.

// By its value the search finds the control that it leads to.
export const ANCHOR_ATTR = 'data-settings-anchor'

interface TabHeaderProps {
  title: ReactNode
  hint?: ReactNode
  actions?: ReactNode
}

export function TabHeader({ title, hint, actions }: TabHeaderProps) {
  return (
    <header className="mb-3.5 shrink-0">
      <div className="flex flex-wrap justify-between gap-x-2 gap-y-2">
        <h3 className="font-strong text-chrome-md">{title}</h3>
        {/* Higher than the title, which stands at one height in all tabs. */}
        {actions && <div className="-mt-1">{actions}</div>}
      </div>
      {hint && <Hint className={cn(actions && 'mt-1')}>{hint}</Hint>}
    </header>
  )
}

interface SettingsSectionProps {
  title: string
  action?: ReactNode
  children: ReactNode
}

// A group of settings inside a tab, under a small heading.
export function SettingsSection({ title, action, children }: SettingsSectionProps) {
  return (
    <section className="mt-5">
      <div className="mb-1 flex items-center justify-between gap-2">
        <SectionLabel density="panel" gap="flush" as="h4" className={cn(action && 'pb-0')}>
          {title}
        </SectionLabel>
        {action}
      </div>
      {children}
    </section>
  )
}

export function Hint({ className, children }: { className?: string; children: ReactNode }) {
  return <p className={cn('text-pretty text-chrome-xs text-subtle', className)}>{children}</p>
}

interface FieldProps {
  // For the eye only: the control has a name of its own.
  label: string
  anchorId?: string
  children: ReactNode
}

export function Field({ label, anchorId, children }: FieldProps) {
  return (
    <div {...{ [ANCHOR_ATTR]: anchorId }} className="rounded-md">
      <span className="mb-1 block text-chrome-xs text-subtle">{label}</span>
      {children}
    </div>
  )
}

// Rows that follow one another share a border.
const ROW_CLASS = 'setting-row'

interface SettingsSwitchRowProps {
  label: string
  hint?: ReactNode
  checked: boolean
  onCheckedChange(checked: boolean): void
  anchorId?: string
}

export function SettingsSwitchRow({
  label,
  hint,
  checked,
  onCheckedChange,
  anchorId,
}: SettingsSwitchRowProps) {
  const id = useId()
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch is an input
    <label {...{ [ANCHOR_ATTR]: anchorId }} className={ROW_CLASS}>
      <RowText id={id} label={label} hint={hint} />
      <Switch
        aria-labelledby={id}
        aria-describedby={hint ? `${id}-hint` : undefined}
        checked={checked}
        onCheckedChange={onCheckedChange}
      />
    </label>
  )
}

interface SettingsRowProps {
  label: ReactNode
  hint?: ReactNode
  anchorId?: string
  children: ReactNode
}

// The same row for what is no switch: its controls stand at the right.
export function SettingsRow({ label, hint, anchorId, children }: SettingsRowProps) {
  const id = useId()
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a form's layout and legend
    <div role="group" aria-labelledby={id} {...{ [ANCHOR_ATTR]: anchorId }} className={ROW_CLASS}>
      <RowText id={id} label={label} hint={hint} />
      {children}
    </div>
  )
}

function RowText({ id, label, hint }: { id: string; label: ReactNode; hint: ReactNode }) {
  return (
    <span className="min-w-0 flex-1">
      <span id={id} className="block">
        {label}
      </span>
      {hint && (
        <span id={`${id}-hint`} className="block text-pretty text-chrome-xs text-subtle">
          {hint}
        </span>
      )}
    </span>
  )
}

interface DangerZoneProps {
  title: string
  hint: ReactNode
  className?: string
  children: ReactNode
}

export function DangerZone({ title, hint, className, children }: DangerZoneProps) {
  return (
    <section className={cn('rounded-lg border border-danger/30 bg-danger-tint p-3', className)}>
      <SectionLabel density="panel" gap="flush" as="h3" tone="destructive">
        {title}
      </SectionLabel>
      <Hint className="mb-2.5">{hint}</Hint>
      {children}
    </section>
  )
}

export type EnvTone = 'ok' | 'warn' | 'error' | 'neutral'

interface ToneClasses {
  dot: string
  text: string
  plate: string
  plateText: string
  icon: string
  action: string
}

// How the state of something outside the program looks: a permission, a connection, an update.
export const ENV_TONE: Record<EnvTone, ToneClasses> = {
  ok: {
    dot: 'bg-success',
    text: 'text-success',
    plate: 'border-success/30 bg-success-tint',
    plateText: 'text-fg',
    icon: 'text-success',
    action: 'border-success hover:bg-success-tint',
  },
  warn: {
    dot: 'bg-warning',
    text: 'text-warning',
    plate: 'border-warning/30 bg-warning-tint',
    plateText: 'text-fg',
    icon: 'text-warning',
    action: 'border-warning hover:bg-warning-tint',
  },
  error: {
    dot: 'bg-danger',
    text: 'text-danger',
    plate: 'border-danger/30 bg-danger-tint',
    plateText: 'text-fg',
    icon: 'text-danger',
    action: 'border-danger hover:bg-danger-tint',
  },
  neutral: {
    dot: 'bg-subtle',
    text: 'text-muted',
    plate: 'border-surface-border bg-surface/45',
    plateText: 'text-muted',
    icon: 'text-subtle',
    action: '',
  },
}

interface EnvStatusPlateProps {
  tone: EnvTone
  icon?: LucideIcon
  children: ReactNode
  action?: { label: string; onClick(): void; disabled?: boolean }
  dataAttrs?: Record<`data-${string}`, string>
}

export function EnvStatusPlate({
  tone,
  icon: Icon,
  children,
  action,
  dataAttrs,
}: EnvStatusPlateProps) {
  const classes = ENV_TONE[tone]
  return (
    <div
      data-tone={tone}
      {...dataAttrs}
      className={cn('flex items-center gap-3 rounded-lg border px-3 py-2', classes.plate)}
    >
      <p
        className={cn(
          'flex min-w-0 flex-1 items-center gap-2 text-pretty text-chrome-xs',
          classes.plateText,
        )}
      >
        {Icon && <Icon aria-hidden size={15} className={cn('shrink-0', classes.icon)} />}
        <span className="min-w-0 wrap-anywhere">{children}</span>
      </p>
      {action && (
        <Button
          variant="outline"
          size="sm"
          className={cn('shrink-0 px-2.5 text-chrome-xs', classes.action)}
          disabled={action.disabled}
          onClick={action.onClick}
        >
          {action.label}
        </Button>
      )}
    </div>
  )
}

export function EnvStatusLine({ tone, children }: { tone: EnvTone; children: ReactNode }) {
  return (
    <p data-tone={tone} className={cn('text-pretty text-chrome-xs', ENV_TONE[tone].text)}>
      {children}
    </p>
  )
}

// What a press has opened may lie below the edge.
export function bringIntoView(element: HTMLElement | null): void {
  element?.scrollIntoView({ block: 'nearest' })
}
