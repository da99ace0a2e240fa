import { Minus, Square, X } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { cn, ICON_MD, ICON_SM, invoke, NO_DRAG_CLASS, on, pageBridge, Tip, useT } from '../ui'

type WindowRequest = 'window:minimize' | 'window:toggle-maximize' | 'window:close'

// False where the window keeps the frame of the system, which has these controls itself.
function canControlWindow(): boolean {
  const bridge = pageBridge()
  if (!bridge || bridge.nativeWindowControls) return false
  return !bridge.desktopOnlyChannels.has('window:close')
}

// Nothing is told of a failure: the window itself shows what happened.
export function requestWindow(channel: WindowRequest): void {
  if (pageBridge()?.desktopOnlyChannels.has(channel)) return
  invoke(channel).catch(() => {})
}

export function WindowControls() {
  return canControlWindow() && <WindowButtons />
}

function WindowButtons() {
  const t = useT()
  const isMaximized = useWindowMaximized()
  return (
    <div className={cn('flex self-stretch', NO_DRAG_CLASS)}>
      <WindowButton channel="window:minimize" label={t('window.minimize')}>
        <Minus aria-hidden size={ICON_MD} />
      </WindowButton>
      <WindowButton
        channel="window:toggle-maximize"
        label={isMaximized ? t('window.restore') : t('window.maximize')}
      >
        {isMaximized ? <RestoreGlyph /> : <Square aria-hidden size={ICON_SM} />}
      </WindowButton>
      <WindowButton
        channel="window:close"
        label={t('window.close')}
        className="hover:bg-danger-solid hover:text-on-solid"
      >
        <X aria-hidden size={ICON_MD} />
      </WindowButton>
    </div>
  )
}

function WindowButton(props: {
  channel: WindowRequest
  label: string
  className?: string
  children: ReactNode
}) {
  const { channel, label, className, children } = props
  return (
    <Tip side="left" content={label}>
      <button
        type="button"
        aria-label={label}
        className={cn(
          'flex w-11 items-center justify-center text-muted transition-colors duration-120',
          // The window ends here: a ring around the button would be cut off.
          'hover:bg-hover hover:text-fg focus-visible:-outline-offset-2',
          className,
        )}
        onClick={() => requestWindow(channel)}
      >
        {children}
      </button>
    </Tip>
  )
}

// Two outlines, one behind the other; what lies between them shows through.
function RestoreGlyph() {
  return (
    <svg
      aria-hidden="true"
      width={14}
      height={14}
      viewBox="0 0 14 14"
      fill="none"
      stroke="currentColor"
      strokeWidth={1.2}
    >
      <rect x={1.6} y={4.1} width={8.3} height={8.3} rx={1.4} />
      <path d="M4.1 4.1V3A1.4 1.4 0 0 1 5.5 1.6H11A1.4 1.4 0 0 1 12.4 3v5.5A1.4 1.4 0 0 1 11 9.9H9.9" />
    </svg>
  )
}

function useWindowMaximized(): boolean {
  const [isMaximized, setIsMaximized] = useState(false)
  useEffect(() => {
    // An event that comes after the question is newer than its answer.
    let isSettled = false
    const stopListening = on('window:maximized-changed', value => {
      isSettled = true
      setIsMaximized(value)
    })
    invoke('window:is-maximized').then(
      value => {
        if (!isSettled) setIsMaximized(value)
      },
      error => console.error('Whether the window is maximised is not known:', error),
    )
    return () => {
      isSettled = true
      stopListening()
    }
  }, [])
  return isMaximized
}
