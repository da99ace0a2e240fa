/*
 * Catches what the children throw while they are drawn and shows a message in their place. React
 * first has `getDerivedStateFromError` put the fault into the state, then calls
 * `componentDidCatch`, which notes the time, asks for the build and records the event. `render`
 * goes by the state and the props: the children, the fallback, the message in place, or the
 * message in a modal shell when it can be closed. Retry and close clear the error, which draws the
 * children anew; without a label the main button saves and reloads the page instead.
 */
import { Component, type ErrorInfo, type ReactNode } from 'react'
import type { BuildInfo } from '../../shared/app/build-info'
import {
  Button,
  DIALOG_BUTTON_CLASS,
  invoke,
  ModalShell,
  pageBridge,
  translateCached as t,
} from '../ui'
import { buildErrorReport, type ErrorZone } from './error-report'
import { recordRendererEvent } from './telemetry'
import { workspacePorts } from './workspace-ports'

interface ErrorBoundaryProps {
  // Of a part that fails on its own. Without it the boundary stands for the whole window.
  label?: ErrorZone
  // Shown in place of the built-in message.
  fallback?: ReactNode
  // Of something that lies over the window: its message does too, and can be closed.
  onClose?(): void
  children: ReactNode
}

interface ErrorBoundaryState {
  error: Error | null
  copyState: 'idle' | 'ok' | 'err'
  // The window failed once more after its message was closed: it stays away, or that would never
  // end.
  isGivenUp: boolean
}

const COPY_STATE_MS = 1500

const COPY_LABEL = {
  idle: 'errorBoundary.copyDetails',
  ok: 'errorBoundary.copied',
  err: 'errorBoundary.copyFailed',
} as const

export class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state: ErrorBoundaryState = { error: null, copyState: 'idle', isGivenUp: false }

  /**
   * Plain fields, not state: drawing reads none of them, so a change needs no new drawing.
   */
  private caughtAt = 0
  private build: BuildInfo | null = null
  /**
   * True from a close until an update without an error. A fault caught in between means that the
   * children failed again.
   */
  private isClosing = false
  private copyTimer: ReturnType<typeof setTimeout> | undefined

  static getDerivedStateFromError(thrown: unknown): Partial<ErrorBoundaryState> {
    // Anything can be thrown. A thrown null would look like no fault in the state, so it becomes
    // an Error with the text "null".
    const error = thrown instanceof Error ? thrown : new Error(String(thrown))
    return { error, copyState: 'idle' }
  }

  override componentDidCatch(thrown: unknown, { componentStack }: ErrorInfo): void {
    const { label } = this.props
    const error = thrown instanceof Error ? thrown : new Error(String(thrown))
    this.caughtAt = Date.now()
    // Nothing here takes this back: a new mount is needed before this boundary shows a dialog
    // again.
    if (this.isClosing) this.setState({ isGivenUp: true })
    invoke('app:about').then(
      build => {
        this.build = build
      },
      // Unhandled, it would be reported as a fault of its own.
      () => {},
    )
    console.error(`Renderer error${label ? ` [${label}]` : ''}:`, error, componentStack)
    recordRendererEvent({
      kind: 'renderer-error',
      scope: label ? `ErrorBoundary:${label}` : 'ErrorBoundary',
      msg: error.message,
      ...(error.stack && { stack: error.stack }),
      ...(componentStack && { componentStack }),
    })
  }

  override componentDidUpdate(): void {
    // The children were drawn, so the closing is over and a later fault gets its message. While an
    // error stands the flag must stay, for `componentDidCatch` reads it.
    if (!this.state.error) this.isClosing = false
  }

  override componentWillUnmount(): void {
    clearTimeout(this.copyTimer)
  }

  // The language comes from the page's storage: the window's boundary stands above all
  // that could hand it down.
  override render(): ReactNode {
    const { fallback, onClose, children } = this.props
    const { error, isGivenUp } = this.state
    if (!error) return children
    // Null is a fallback too and shows nothing; only an absent one leads to the built-in message.
    if (fallback !== undefined) return fallback
    if (!onClose) return this.message(error)
    return (
      <ModalShell
        open={!isGivenUp}
        onClose={this.close}
        label={t('errorBoundary.dialogTitle')}
        className="max-w-[36rem]"
      >
        {this.message(error)}
      </ModalShell>
    )
  }

  private message(error: Error): ReactNode {
    const { label, onClose } = this.props
    const { copyState } = this.state
    return (
      <div
        role="alert"
        className={`flex flex-col items-center justify-center gap-3 p-6 text-center text-chrome-md text-fg ${onClose ? '' : 'bg-surface'} ${label ? 'size-full' : 'h-screen'}`}
      >
        {label ? (
          <p className="font-strong text-chrome-lg">
            {onClose
              ? t('errorBoundary.dialogTitle')
              : t('errorBoundary.zoneTitle', { label: t(label) })}
          </p>
        ) : (
          <h1 className="font-strong text-chrome-lg">{t('errorBoundary.rootTitle')}</h1>
        )}
        <p className="max-w-xl text-muted wrap-anywhere">{error.message}</p>
        {!label && !pageBridge() && (
          <p className="text-warning">{t('errorBoundary.bridgeMissing')}</p>
        )}
        <div className="mt-2 flex flex-wrap justify-center gap-2">
          <Button
            variant="primary"
            className={DIALOG_BUTTON_CLASS}
            onClick={label ? this.retry : saveAndReload}
          >
            {t(label ? 'errorBoundary.retry' : 'errorBoundary.reload')}
          </Button>
          <Button variant="outline" className={DIALOG_BUTTON_CLASS} onClick={this.copy}>
            {t(COPY_LABEL[copyState])}
          </Button>
          {onClose && (
            <Button variant="outline" className={DIALOG_BUTTON_CLASS} onClick={this.close}>
              {t('common.close')}
            </Button>
          )}
        </div>
      </div>
    )
  }

  /**
   * If the cause is still there, the children throw again and the message returns.
   */
  private readonly retry = () => this.setState({ error: null })

  private readonly close = () => {
    // Set before the error is cleared, as that draws the children again and a new fault must find
    // the flag. The owner is told first, so that it can take its dialog away before that drawing.
    this.isClosing = true
    this.props.onClose?.()
    this.setState({ error: null })
  }

  private readonly copy = async () => {
    // Put together at the click: if the build hasn't arrived by then, the report says that it is
    // unavailable.
    const report = buildErrorReport({
      errorName: this.state.error?.name ?? '',
      scope: this.props.label ?? null,
      at: this.caughtAt,
      build: this.build,
    })
    try {
      await navigator.clipboard.writeText(report)
      this.flash('ok')
    } catch {
      this.flash('err')
    }
  }

  private flash(copyState: 'ok' | 'err'): void {
    // A second click starts the time anew: after clicks at 0 and 1000 ms the label goes back at
    // 2500, not at 1500.
    clearTimeout(this.copyTimer)
    this.setState({ copyState })
    this.copyTimer = setTimeout(() => this.setState({ copyState: 'idle' }), COPY_STATE_MS)
  }
}

// The tabs outlive what drew them: what was typed into them is stored first.
async function saveAndReload(): Promise<void> {
  // A failed save is swallowed, or the reload would not be reached and the button would seem dead.
  await workspacePorts.flushAndSaveAll().catch(() => {})
  location.reload()
}
