import { LoaderCircle } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useState } from 'react'
import {
  Button,
  type ButtonProps,
  Checkbox,
  cn,
  DIALOG_BUTTON_CLASS,
  ICON_SM,
  Input,
  Labelled,
  ModalShell,
  useT,
} from '../ui'

// What the dialogs about the password are made of. They hold no state of their own.

interface ProtectionModalShellProps {
  title: string
  busy: boolean
  onClose(): void
  canClose?: boolean
  children: ReactNode
}

export function ProtectionModalShell({
  title,
  busy,
  onClose,
  canClose = true,
  children,
}: ProtectionModalShellProps) {
  return (
    <ModalShell
      open
      titleBar
      title={title}
      closeOnBackdrop
      closeDisabled={busy || !canClose}
      // Above the settings, which open it.
      backdropClassName="z-210"
      className="flex max-w-[28rem] flex-col overflow-hidden"
      onClose={onClose}
    >
      <div className="min-h-0 flex-1 overflow-y-auto p-5">{children}</div>
    </ModalShell>
  )
}

interface PasswordInputProps {
  value: string
  onChange(value: string): void
  // One that is being chosen: no stored one is offered for it.
  isNew?: boolean
  autoFocus?: boolean
  readOnly?: boolean
}

export function PasswordField({ label, ...props }: PasswordInputProps & { label: string }) {
  return (
    <Labelled label={label} className="mt-3.5">
      <PasswordInput {...props} />
    </Labelled>
  )
}

export function PasswordInput({
  isNew = false,
  onChange,
  ...props
}: PasswordInputProps & { placeholder?: string; 'aria-label'?: string }) {
  const t = useT()
  // A user who doesn't see what he types is told of Caps Lock.
  const [isCapsLockOn, setCapsLockOn] = useState(false)
  const follow = (event: KeyboardEvent) => setCapsLockOn(event.getModifierState('CapsLock'))
  return (
    <span className="relative block">
      <Input
        type="password"
        autoComplete={isNew ? 'new-password' : 'current-password'}
        className={cn('w-full', isCapsLockOn && 'pr-22')}
        onChange={event => onChange(event.target.value)}
        onKeyDown={follow}
        onKeyUp={follow}
        onBlur={() => setCapsLockOn(false)}
        {...props}
      />
      <span
        role="status"
        className="pointer-events-none absolute inset-y-0 right-2.5 flex items-center text-chrome-xs text-warning"
      >
        {isCapsLockOn && t('unlock.capsLock')}
      </span>
    </span>
  )
}

// The note's line is there from the beginning: nothing below it moves while the user types.
export function FieldNote({ children }: { children: ReactNode }) {
  return (
    <p aria-live="polite" className="mt-1 min-h-4 text-chrome-xs text-danger wrap-anywhere">
      {children}
    </p>
  )
}

export function CheckRow({
  label,
  checked,
  onChange,
}: {
  label: string
  checked: boolean
  onChange(checked: boolean): void
}) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the box inside is an input
    <label className="flex items-start gap-2">
      <Checkbox
        className="mt-0.5"
        checked={checked}
        onChange={event => onChange(event.target.checked)}
      />
      <span className="min-w-0 text-pretty">{label}</span>
    </label>
  )
}

// In sight however much stands above them. Sticky places are counted from inside the padding.
export function DialogButtons({ children }: { children: ReactNode }) {
  return (
    <div className="rest-fade sticky -bottom-5 -mx-5 -mb-5 flex flex-wrap justify-end gap-2 bg-raised px-5 pt-4 pb-5">
      {children}
    </div>
  )
}

export function CancelButton({ disabled, onClick }: Pick<ButtonProps, 'disabled' | 'onClick'>) {
  const t = useT()
  return (
    <Button className={DIALOG_BUTTON_CLASS} disabled={disabled} onClick={onClick}>
      {t('confirm.cancel')}
    </Button>
  )
}

interface SubmitButtonProps extends Omit<ButtonProps, 'children'> {
  label: string
  busyLabel?: string
  busy: boolean
}

// As wide as it will ever be. Busy, it only looks disabled: it would lose the focus.
export function SubmitButton({
  label,
  busyLabel = label,
  busy,
  disabled,
  className,
  ...props
}: SubmitButtonProps) {
  return (
    <Button
      type="submit"
      variant="primary"
      className={cn(DIALOG_BUTTON_CLASS, 'px-6', className)}
      disabled={disabled}
      aria-disabled={busy || undefined}
      {...props}
    >
      <span className="grid place-items-center">
        <span className={cn('col-start-1 row-start-1', busy && 'invisible')}>{label}</span>
        <span className={cn('relative col-start-1 row-start-1', !busy && 'invisible')}>
          <LoaderCircle
            aria-hidden
            size={ICON_SM}
            className="absolute top-0.5 right-full mr-1 animate-spin"
          />
          {busyLabel}
        </span>
      </span>
    </Button>
  )
}

// For what takes the place of a form, and of the field or button that had the focus.
export function focusDialog(part: HTMLElement | null): void {
  part?.closest<HTMLElement>('[role=dialog]')?.focus({ preventScroll: true })
}

// What the backend says to the user, in his language, else the words of the one who asked.
export function refusalText(error: unknown, fallback: string): string {
  return (error instanceof Error && error.message) || fallback
}
