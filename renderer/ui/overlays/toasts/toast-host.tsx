import { Info, OctagonAlert, TriangleAlert, X } from 'lucide-react'
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { cn } from '../../cn'
import { Button } from '../../controls'
import { PART_ATTR, rememberHeir } from '../../focus'
import { FLOATING_CLASS, ICON_MD, ICON_SM } from '../../recipes'
import { useT } from '../../texts/translate'
import { setDomTip } from '../dom-tips'
import { prefersReducedMotion, TOAST_EXIT_MS } from '../escape-stack'
import { FIRST_BAND, measureBand, useToastLayoutStore } from './layout-store'
import { hasDismissButton, seqOf, type Toast, useToastStore } from './toast-store'

export const TOAST_BAND_ATTR = 'data-toast-band'

// Mounted once in each window. The band is a live region and stands there before
// the first toast: assistive technology reads only what changes inside of one.
export function ToastHost() {
  const toasts = useToastStore(state => state.toasts)
  const { leaving, drop } = useLeavingToasts(toasts)
  const { left, bottom, maxWidth } = useBand()
  const band = useRef<HTMLDivElement>(null)
  useEffect(() => letThroughWhatIsHeld(band.current!), [])
  const drawn = [...toasts, ...leaving].sort((a, b) => seqOf(a) - seqOf(b))

  return createPortal(
    <div
      {...{ [TOAST_BAND_ATTR]: '' }}
      {...{ [PART_ATTR]: '' }}
      role="status"
      aria-live="polite"
      aria-atomic="false"
      ref={band}
      className="pointer-events-none fixed z-400 flex w-[28rem] flex-col gap-2 data-letting-through:*:pointer-events-none"
      style={{ left, bottom, maxWidth }}
      onFocus={({ currentTarget: band, relatedTarget: before }) => {
        if (!band.contains(before)) rememberHeir(band, () => before, before)
      }}
    >
      {drawn.map(toast => (
        <ToastItem key={toast.id} toast={toast} isLeaving={!toasts.includes(toast)} onGone={drop} />
      ))}
    </div>,
    document.body,
  )
}

// From a press beside the messages, or a drag that comes into the window, until nothing is held any more:
// what is dropped where they lie is meant for what lies behind them.
function letThroughWhatIsHeld(band: HTMLElement): () => void {
  const listening = new AbortController()
  let ending: ReturnType<typeof setTimeout>
  function letThrough(isHeld: boolean) {
    clearTimeout(ending)
    band.toggleAttribute('data-letting-through', isHeld)
  }
  function listen(types: (keyof WindowEventMap)[], follow: (event: PointerEvent) => void) {
    const options = { capture: true, signal: listening.signal }
    for (const type of types) window.addEventListener(type, follow as EventListener, options)
  }
  // One that a frame tells of is over, and only heard here.
  listen(['pointerdown'], ({ isTrusted, target }) =>
    letThrough(isTrusted && !band.contains(target as Node)),
  )
  listen(['dragenter'], () => letThrough(true))
  // Whoever takes the drop looks only now for what lies there.
  listen(['pointerup', 'pointercancel', 'drop', 'dragend'], () => {
    clearTimeout(ending)
    ending = setTimeout(letThrough, 0, false)
  })
  // While the window draws, the next press comes before any timer. A drag may have ended elsewhere. A click
  // without a pointer is that of a key.
  listen(['click', 'pointermove'], ({ buttons, pointerType }) => {
    if (pointerType && buttons === 0) letThrough(false)
  })
  return () => listening.abort()
}

// What left the list stays drawn in its place until it has faded. It is taken over
// while rendering: an effect would come after its element is gone.
function useLeavingToasts(toasts: readonly Toast[]) {
  const [before, setBefore] = useState(toasts)
  const [leaving, setLeaving] = useState<readonly Toast[]>([])
  if (before !== toasts) {
    setBefore(toasts)
    const gone = before.filter(({ id }) => !toasts.some(toast => toast.id === id))
    if (gone.length > 0 && !prefersReducedMotion()) setLeaving([...leaving, ...gone])
  }
  const drop = (id: string) => setLeaving(all => all.filter(toast => toast.id !== id))
  return { leaving, drop }
}

interface ToastItemProps {
  toast: Toast
  isLeaving: boolean
  onGone(id: string): void
}

function ToastItem({ toast, isLeaving, onGone }: ToastItemProps) {
  const { id, revision, level, variant } = toast
  const item = useRef<HTMLDivElement>(null)
  const { pauseTtl, resumeTtl } = useToastStore.getState()

  const leave = useEffectEvent(() => onGone(id))
  useEffect(() => {
    if (!isLeaving) return
    const timer = setTimeout(leave, TOAST_EXIT_MS)
    return () => clearTimeout(timer)
  }, [isLeaving])

  function resumeUnlessHeld() {
    // Pointer and keyboard hold it each on their own. A button that was clicked
    // keeps the focus but not the toast.
    if (!item.current?.matches(':hover, :has(:focus-visible)')) resumeTtl(id)
  }

  // A merge replaces the buttons, and with them the one that had the focus. A new toast may be held
  // by whoever pushed it.
  // biome-ignore lint/correctness/useExhaustiveDependencies: revision tells of the merge
  useEffect(() => {
    if (revision > 0) resumeUnlessHeld()
  }, [revision])

  const pause = hasDismissButton(toast) && !isLeaving ? () => pauseTtl(id) : undefined
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: they only hold its countdown
    <div
      ref={item}
      role={level === 'error' ? 'alert' : undefined}
      inert={isLeaving}
      className={cn(
        toastClass(toast, isLeaving),
        'pointer-events-auto flex items-center gap-1 text-chrome-sm',
        FLOATING_CLASS,
        'transition-[opacity,translate] duration-(--motion-base) ease-in',
        'starting:translate-y-2 starting:opacity-0',
        variant === 'subtle'
          ? 'min-h-8 max-w-full self-start px-3 text-muted'
          : 'min-h-10 flex-wrap justify-end py-1 pr-2 pl-3',
        isLeaving && 'pointer-events-none opacity-0 duration-(--motion-exit) ease-out',
      )}
      onPointerEnter={pause}
      onPointerLeave={resumeUnlessHeld}
      onFocus={pause}
      onBlur={resumeUnlessHeld}
    >
      <ToastBody key={revision} toast={toast} />
    </div>
  )
}

function ToastBody({ toast }: { toast: Toast }) {
  const t = useT()
  const { id, message, level, variant, actions = [] } = toast
  const { dismiss } = useToastStore.getState()
  const { Icon, color } = LEVEL_MARKS[level]
  return (
    <>
      {variant !== 'subtle' && (
        <Icon aria-hidden size={ICON_MD} className={cn('mr-1.5 shrink-0', color)} />
      )}
      <ToastMessage text={message} level={level} />
      {hasDismissButton(toast) && (
        <div className="flex items-center gap-1">
          {actions.map(action => (
            <Button
              key={action.label}
              variant="text"
              size="xs"
              className="shrink-0 px-2"
              title={action.title}
              onClick={() => {
                action.onClick()
                if (!action.keepOpen) dismiss(id)
              }}
            >
              {action.label}
            </Button>
          ))}
          <Button size="xs" aria-label={t('toast.close')} onClick={() => dismiss(id)}>
            <X aria-hidden size={ICON_SM} />
          </Button>
        </div>
      )}
    </>
  )
}

// The word that matters often stands at the end: long buttons go below the text, and a warning is
// seen whole behind a long path. What the lines don't hold is told by the tip.
function ToastMessage({ text, level }: Pick<Toast, 'level'> & { text: string }) {
  const line = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => {
    const element = line.current
    if (element) setDomTip(element, element.scrollHeight > element.clientHeight ? text : null)
  }, [text])
  return (
    <span
      ref={line}
      className={cn(
        'my-1 min-w-0 flex-[1_1_10rem] text-pretty wrap-anywhere',
        level === 'info' ? 'line-clamp-3' : 'line-clamp-12',
      )}
    >
      {text}
    </span>
  )
}

function toastClass({ level, variant }: Toast, isLeaving: boolean): string {
  return cn(
    'toast-item',
    `toast-item--${level}`,
    variant === 'subtle' && 'toast-item--subtle',
    isLeaving && 'toast-item--leaving',
  )
}

const LEVEL_MARKS = {
  info: { Icon: Info, color: 'text-accent' },
  warn: { Icon: TriangleAlert, color: 'text-warning' },
  error: { Icon: OctagonAlert, color: 'text-danger' },
}

function useBand() {
  const area = useToastLayoutStore(state => state.area)
  const insets = useToastLayoutStore(state => state.insets)
  const [band, setBand] = useState(FIRST_BAND)

  useLayoutEffect(() => {
    function measure() {
      const { innerWidth: width, innerHeight: height } = window
      const box = area?.getBoundingClientRect() ?? {
        left: 0,
        top: 0,
        bottom: height,
        width,
        height,
      }
      const bars = insets.map(inset => inset.getBoundingClientRect())
      const next = measureBand(box, bars, height)
      setBand(shown => {
        const isSame =
          shown.left === next.left &&
          shown.bottom === next.bottom &&
          shown.maxWidth === next.maxWidth
        return isSame ? shown : next
      })
    }
    measure()
    const observer = new ResizeObserver(measure)
    for (const element of insets) observer.observe(element)
    if (area) observer.observe(area)
    window.addEventListener('resize', measure)
    return () => {
      observer.disconnect()
      window.removeEventListener('resize', measure)
    }
  }, [area, insets])

  return band
}
