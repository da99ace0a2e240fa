import { X } from 'lucide-react'
import {
  type ReactNode,
  type RefObject,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import { cn } from '../cn'
import { Button } from '../controls'
import { DIALOG_BAR_ATTR, useFocusTrap } from '../focus-trap'
import { ICON_MD } from '../recipes'
import { useT } from '../texts/translate'
import { isAnyPopoverOpen, isInsideEscOwner, useScreenOverlayEntry } from './escape-stack'
import { isInsideFloatingPopover } from './popover-position'

export interface ModalShellProps {
  open: boolean
  onClose(): void
  children: ReactNode
  className?: string
  backdropClassName?: string
  title?: string
  // Draws the title as a bar with icon, actions and a close button.
  titleBar?: boolean
  titleIcon?: ReactNode
  headerActions?: ReactNode
  // Neither Escape nor backdrop nor button closes the dialog.
  closeDisabled?: boolean
  // Name the dialog when there is no title: an element's id, or a text.
  labelledBy?: string
  label?: string
  testId?: string
  closeOnBackdrop?: boolean
  // A key for which it answers true closes the dialog like Escape.
  closeOnKey?(event: KeyboardEvent): boolean
}

export function ModalShell({ open, ...props }: ModalShellProps) {
  const panel = useFocusTrap<HTMLDivElement>(open)
  const isTop = useScreenOverlayEntry(open)
  const { onClose, closeDisabled, closeOnKey } = props

  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const isEscape = event.key === 'Escape' && !event.isComposing
    if (!(isEscape || closeOnKey?.(event)) || !isTop()) return
    if (isInsideFloatingPopover(event.target) || isInsideEscOwner(event.target)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    // A key held down closes one dialog, not all that lie below.
    if (!closeDisabled && !event.repeat) onClose()
  })
  // Escape may follow at once.
  useLayoutEffect(() => {
    if (!open) return
    const listen = (event: KeyboardEvent) => onKey(event)
    document.addEventListener('keydown', listen, true)
    return () => {
      document.removeEventListener('keydown', listen, true)
      ignoreHeldKey()
    }
  }, [open])

  return open && createPortal(<Frame panel={panel} {...props} />, document.body)
}

// An Enter that chose something in a dialog and is still down would write lines into the page below.
function ignoreHeldKey(): void {
  const follow = (event: KeyboardEvent) => {
    if (event.type === 'keydown' && event.repeat) {
      event.preventDefault()
      event.stopImmediatePropagation()
      return
    }
    window.removeEventListener('keydown', follow, true)
    window.removeEventListener('keyup', follow, true)
  }
  window.addEventListener('keydown', follow, true)
  window.addEventListener('keyup', follow, true)
}

interface FrameProps extends Omit<ModalShellProps, 'open' | 'closeOnKey'> {
  panel: RefObject<HTMLDivElement | null>
}

function Frame({
  panel,
  onClose,
  children,
  className,
  backdropClassName,
  title,
  titleBar = false,
  titleIcon,
  headerActions,
  closeDisabled = false,
  labelledBy,
  label,
  testId,
  closeOnBackdrop = false,
}: FrameProps) {
  const t = useT()
  const titleId = useId()
  // A selection dragged out of the panel ends in a click on the backdrop.
  const isPressedOnBackdrop = useRef(false)
  const closesOnPress = closeOnBackdrop && !closeDisabled
  const hasBar = titleBar && title !== undefined
  // One that stays open lies over all other dialogs, but not over the one that it asks by.
  const [isOverPopover, setOverPopover] = useState(false)
  useLayoutEffect(() => setOverPopover(isAnyPopoverOpen()), [])

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape does the same
    // biome-ignore lint/a11y/useKeyWithClickEvents: Escape does the same
    <div
      className={cn(
        'backdrop zelkora-backdrop-in fixed inset-0 z-200 flex items-center justify-center p-4',
        backdropClassName,
        isOverPopover && 'z-1000',
      )}
      onMouseDown={event => {
        isPressedOnBackdrop.current = event.target === event.currentTarget
        // One that stays open keeps the keyboard.
        if (isPressedOnBackdrop.current && !closesOnPress) event.preventDefault()
      }}
      onClick={event => {
        // The dialog may belong to a row that opens on a click.
        event.stopPropagation()
        const isOnBackdrop = event.target === event.currentTarget && isPressedOnBackdrop.current
        if (isOnBackdrop && closesOnPress) onClose()
      }}
    >
      <div
        ref={panel}
        role="dialog"
        aria-modal
        aria-labelledby={title === undefined ? labelledBy : titleId}
        aria-label={label}
        data-testid={testId}
        // A press on its empty space keeps the keyboard inside.
        tabIndex={-1}
        className={cn(
          'zelkora-panel-in max-h-full w-full max-w-[24rem] overflow-y-auto overflow-x-hidden',
          'rounded-xl bg-raised text-chrome-md text-fg shadow-dialog outline-none',
          !hasBar && 'p-5',
          className,
        )}
      >
        {hasBar && (
          <div
            {...{ [DIALOG_BAR_ATTR]: '' }}
            className="flex h-12 shrink-0 items-center gap-2 border-surface-border border-b pr-3 pl-5"
          >
            {titleIcon}
            <h2 id={titleId} className="min-w-0 flex-1 truncate font-strong text-chrome-lg">
              {title}
            </h2>
            {headerActions}
            <Button
              size="xs"
              aria-label={t('common.close')}
              data-testid="modal-close"
              disabled={closeDisabled}
              onClick={onClose}
            >
              <X aria-hidden size={ICON_MD} />
            </Button>
          </div>
        )}
        {!hasBar && title !== undefined && (
          <h2 id={titleId} className="mb-1.5 font-strong text-chrome-lg wrap-anywhere">
            {title}
          </h2>
        )}
        {children}
      </div>
    </div>
  )
}
