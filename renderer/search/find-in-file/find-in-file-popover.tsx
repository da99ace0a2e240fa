/*
 * Shows the file search as a floating panel in `document.body`, positioned from the rectangle it
 * was opened at. The store decides what is inside: a question about replacing a running search
 * comes first, then a final error, then the progress of reading the file, and otherwise the search
 * form. Escape, a press outside and the cancel or close button share one `close`.
 */
import { type CSSProperties, useEffect, useEffectEvent, useLayoutEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { formatFileSize } from '../../items'
import {
  type AnchorRect,
  Button,
  cn,
  computePopoverPositionFromRect,
  DIALOG_BUTTON_CLASS,
  FLOATING_CLASS,
  invoke,
  isInsideFloatingPopover,
  observeSize,
  useFocusTrap,
  useScreenOverlayEntry,
  useT,
} from '../../ui'
import { useExtractStore } from './extract-store'
import { closeFindInFile, replaceSession } from './open-find-in-file'
import { ProgressBar } from './progress-bar'
import { FileSearch } from './search-form'

export function FindInFilePopover() {
  // A waiting question is enough to show the panel, whatever the phase.
  const isShown = useExtractStore(({ phase, conflict }) => phase !== 'closed' || conflict !== null)
  return isShown && createPortal(<Panel />, document.body)
}

/**
 * While a question is shown, this drops only the question, and the running search goes on.
 */
const close = () => closeFindInFile(invoke)

function Panel() {
  const t = useT()
  const panel = useFocusTrap<HTMLDivElement>(true)
  const isTop = useScreenOverlayEntry(true)
  const name = useExtractStore(({ fileName }) => fileName)
  const sessionId = useExtractStore(store => store.sessionId)
  // The question appears where the second file was asked for. Once it is dismissed, the panel
  // moves back to the anchor of the first.
  const anchor = useExtractStore(store => store.conflict?.anchor ?? store.anchor)
  const position = usePosition(panel, anchor)

  // An effect event sees the values of the latest render without being a dependency, so the
  // listener is added once and not replaced with each render.
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.isComposing || !isTop()) return
    // A list that is open in the panel closes first.
    if (isInsideFloatingPopover(event.target)) return
    event.preventDefault()
    // The listener captures on the document, ahead of handlers on the elements below. Stopping the
    // event here keeps them from acting on the same Escape.
    event.stopImmediatePropagation()
    close()
  })
  useEffect(() => {
    const listen = (event: KeyboardEvent) => onKey(event)
    // `true` has to stand in both calls, or the listener would not be removed.
    document.addEventListener('keydown', listen, true)
    return () => document.removeEventListener('keydown', listen, true)
  }, [])

  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: Escape does the same */}
      <div
        className="fixed inset-0 z-999"
        onMouseDown={event => {
          // What lies below keeps its selection, and the focus comes back to where it was.
          event.preventDefault()
          close()
        }}
      />
      <div
        ref={panel}
        role="dialog"
        aria-label={t('extract.title', { name })}
        tabIndex={-1}
        className={cn(
          FLOATING_CLASS,
          'zelkora-menu-in fixed z-999 flex max-h-[calc(100vh-16px)] w-[420px] max-w-[calc(100vw-16px)] flex-col gap-2.5 overflow-y-auto p-3 text-chrome-sm outline-none',
        )}
        style={position}
      >
        <Content key={sessionId} />
      </div>
    </>
  )
}

// The panel follows the window and its own content.
function usePosition(panel: { current: HTMLElement | null }, anchor: AnchorRect | null) {
  const [position, setPosition] = useState<CSSProperties>(UNPLACED)
  // A layout effect can measure the mounted panel and move it before the browser paints. `place`
  // runs again when the panel or the window changes size, for instance when results make the panel
  // taller.
  useLayoutEffect(() => {
    const element = panel.current
    // Without an anchor the panel keeps the position it has, at first the top left corner.
    if (!element || !anchor) return
    const place = () => setPosition(computePopoverPositionFromRect(anchor, element))
    place()
    const stopObserving = observeSize([element], place)
    window.addEventListener('resize', place)
    return () => {
      stopObserving()
      window.removeEventListener('resize', place)
    }
  }, [anchor, panel])
  return position
}

// Placed before it is painted. Not hidden until then: what is hidden takes no focus.
const UNPLACED: CSSProperties = { top: 0, left: 0 }

/**
 * `FileSearch` stays mounted in all the states and is only told whether to show, which keeps what
 * its fields hold. `Panel` keys this component by session id, so another session starts with a
 * fresh form.
 */
function Content() {
  const t = useT()
  const { conflict, fatal, phase, progress } = useExtractStore()
  // What was typed survives the question.
  const isSearch = !conflict && !fatal && phase !== 'profiling'
  return (
    <>
      {conflict ? (
        <Message
          text={t('extract.conflict', { name: conflict.withName })}
          action={{ text: t('extract.conflictReplace'), run: () => void replaceSession(invoke) }}
        />
      ) : fatal ? (
        <Message text={fatal.message || t('extract.openFailed')} isError />
      ) : (
        phase === 'profiling' && (
          <>
            <ProgressBar progress={progress}>
              {t('extract.profiling', {
                done: formatFileSize(progress.scanned),
                total: formatFileSize(progress.total),
              })}
            </ProgressBar>
            <Button
              variant="outline"
              className={cn(DIALOG_BUTTON_CLASS, 'self-end')}
              onClick={close}
            >
              {t('extract.cancel')}
            </Button>
          </>
        )
      )}
      <FileSearch isShown={isSearch} />
    </>
  )
}

interface MessageProps {
  text: string
  isError?: boolean
  /**
   * Only the question passes one. After a final error there is nothing left but to close.
   */
  action?: { text: string; run(): void }
}

function Message({ text, isError, action }: MessageProps) {
  const t = useT()
  return (
    <>
      <p
        role={isError ? 'alert' : undefined}
        className={cn('wrap-anywhere', isError && 'text-danger')}
      >
        {text}
      </p>
      <div className="flex justify-end gap-2">
        <Button variant="outline" className={DIALOG_BUTTON_CLASS} onClick={close}>
          {t('extract.close')}
        </Button>
        {action && (
          <Button variant="primary" className={DIALOG_BUTTON_CLASS} onClick={action.run}>
            {action.text}
          </Button>
        )}
      </div>
    </>
  )
}
