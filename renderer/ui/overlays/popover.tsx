import {
  type CSSProperties,
  cloneElement,
  createContext,
  isValidElement,
  type ReactElement,
  type KeyboardEvent as ReactKeyboardEvent,
  type MouseEvent as ReactMouseEvent,
  type ReactNode,
  type RefObject,
  useContext,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import { cn } from '../cn'
import {
  focusableIn,
  focusedText,
  focusHeir,
  reachedIn,
  rememberHeir,
  usePanelInitialFocus,
} from '../focus'
import { keepFocusIn } from '../focus-trap'
import { observeSize } from '../observe-size'
import { FLOATING_CLASS, MENU_SELECTED_CLASS } from '../recipes'
import { moveActiveIndex } from '../select-keys'
import { isInsideEscOwner, MENU_EXIT_MS, useDelayedUnmount, usePopoverEntry } from './escape-stack'
import {
  computePopoverPosition,
  FLOATING_POPOVER_ATTR,
  isInsideFloatingPopover,
  keepInWindow,
  type PanelPosition,
  type PopoverAlign,
} from './popover-position'
import { describeTrigger, type TriggerProps } from './popover-trigger'
import { Tip, TooltipProvider } from './tip'

export interface PopoverProps {
  trigger: ReactNode
  children: ReactNode
  // Names the panel for its trigger: accessible name and fallback tooltip.
  label: string
  tip?: ReactNode
  align?: PopoverAlign
  contentClassName?: string
  contentStyle?: CSSProperties
  rootClassName?: string
  // When given, the open state is the caller's.
  open?: boolean
  onOpenChange?(open: boolean): void
}

export function Popover({
  trigger,
  children,
  label,
  tip,
  align = 'left',
  contentClassName,
  contentStyle,
  rootClassName,
  open,
  onOpenChange,
}: PopoverProps) {
  const [isOwnOpen, setIsOwnOpen] = useState(false)
  const isOpen = open ?? isOwnOpen
  const root = useRef<HTMLSpanElement>(null)
  const panel = useRef<HTMLDivElement>(null)

  function request(next: boolean) {
    onOpenChange?.(next)
    if (open === undefined) setIsOwnOpen(next)
  }

  const isDrawn = useDelayedUnmount(isOpen, MENU_EXIT_MS)
  const position = usePanelPosition(isDrawn, root, panel, align)
  usePanelInitialFocus(isOpen && position !== null, panel)
  useFocusReturn(isOpen, root, panel)
  useDismissal(isOpen, root, () => request(false))
  useArrowsFromText(isOpen, panel)
  useGoingAlong(isOpen, root, panel, () => request(false))
  const holdOwner = useContext(OwnerOfPopovers)
  // The focus is back at the trigger before that may go elsewhere.
  useEffect(() => (isOpen ? holdOwner?.() : undefined), [isOpen, holdOwner])

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it leads from the trigger to its panel
    <span
      ref={root}
      className={cn('relative inline-flex min-w-0 max-w-full items-center', rootClassName)}
      onKeyDown={event => isOpen && enterPanel(event, panel.current)}
    >
      {isValidElement(trigger) ? (
        <PopoverTrigger
          // What `trigger` may be besides a button is for the caller to know.
          trigger={trigger as ReactElement<ButtonLikeProps>}
          label={label}
          tip={tip}
          isOpen={isOpen}
          onToggle={() => request(!isOpen)}
        />
      ) : (
        trigger
      )}
      {isDrawn &&
        createPortal(
          // biome-ignore lint/a11y/noStaticElementInteractions: keys and presses of its content pass here
          <div
            ref={panel}
            {...{ [FLOATING_POPOVER_ATTR]: '' }}
            className={cn(
              FLOATING_CLASS,
              'fixed z-1000 max-h-[calc(100vh-16px)] min-w-[140px] overflow-y-auto p-1',
              isOpen ? 'zelkora-menu-in' : 'zelkora-menu-out',
              contentClassName,
            )}
            style={{ ...contentStyle, ...(position ?? UNPLACED) }}
            onMouseDown={event => event.stopPropagation()}
            onKeyDown={event => {
              if (!isOpen) return
              moveAlongRows(event, panel.current)
              cycleFocus(event, panel.current)
            }}
          >
            {children}
          </div>,
          document.body,
        )}
    </span>
  )
}

// What the popovers inside belong to is told when one opens, and by the answer when it closes. If it went
// elsewhere in between, they would go with it, under the hand of whoever types there.
export const OwnerOfPopovers = createContext<(() => () => void) | null>(null)

const OUT_OF_SIGHT = 'zelkora-out-of-sight'

// For a part of the window that stays mounted while something else stands in its place: its popovers lie
// at the end of the page, and would stay over that.
export function closePopoversOf(part: Element): void {
  part.dispatchEvent(new Event(OUT_OF_SIGHT, { bubbles: true }))
}

const UNPLACED: CSSProperties = { top: -9999, left: -9999, visibility: 'hidden' }

interface ButtonLikeProps extends TriggerProps {
  'aria-expanded'?: boolean
  onMouseDown?(event: ReactMouseEvent): void
  onClick?(event: ReactMouseEvent): void
}

interface PopoverTriggerProps {
  trigger: ReactElement<ButtonLikeProps>
  label: string
  tip: ReactNode
  isOpen: boolean
  onToggle(): void
}

function PopoverTrigger({ trigger, label, tip, isOpen, onToggle }: PopoverTriggerProps) {
  const { props } = trigger
  const described = describeTrigger(props, label, tip)
  return (
    <TooltipProvider>
      <Tip content={described.tip} wrapDisabled={props.disabled} wrapClassName="grow">
        {cloneElement(trigger, {
          title: undefined,
          'aria-label': described.name,
          'aria-expanded': isOpen,
          onMouseDown: event => {
            props.onMouseDown?.(event)
            // The focus stays where it is.
            event.preventDefault()
          },
          onClick: event => {
            props.onClick?.(event)
            // Many people press twice.
            if (event.detail !== 2) onToggle()
          },
        })}
      </Tip>
    </TooltipProvider>
  )
}

// Null until the panel has been measured. It follows the window and whatever scrolls its trigger, and
// its own content until somebody presses there: the next press is meant for what lies there now.
function usePanelPosition(
  isDrawn: boolean,
  root: RefObject<HTMLElement | null>,
  panel: RefObject<HTMLElement | null>,
  align: PopoverAlign,
): PanelPosition | null {
  const [position, setPosition] = useState<PanelPosition | null>(null)
  useLayoutEffect(() => {
    const [anchorElement, panelElement] = [root.current, panel.current]
    if (!isDrawn || !anchorElement || !panelElement) {
      setPosition(null)
      return
    }
    const unlessSame = (now: PanelPosition | null, next: PanelPosition) =>
      now?.top === next.top && now.left === next.left ? now : next
    const place = () => {
      const next = computePopoverPosition(anchorElement, panelElement, align)
      setPosition(now => unlessSame(now, next))
    }
    let isPressed = false
    const press = () => {
      isPressed = true
    }
    const fit = () => {
      if (isPressed) setPosition(now => now && unlessSame(now, keepInWindow(now, panelElement)))
      else place()
    }
    const scroll = ({ target }: Event) => {
      if (target instanceof Node && target.contains(anchorElement)) place()
    }
    place()
    showChosenRow(panelElement)
    const stopObserving = observeSize([anchorElement, panelElement], fit)
    panelElement.addEventListener('pointerdown', press, true)
    window.addEventListener('resize', place)
    window.addEventListener('scroll', scroll, { capture: true, passive: true })
    return () => {
      stopObserving()
      panelElement.removeEventListener('pointerdown', press, true)
      window.removeEventListener('resize', place)
      window.removeEventListener('scroll', scroll, { capture: true })
    }
  }, [isDrawn, align, root, panel])
  return position
}

// A panel that had the focus gives it back when it closes, unless the user has put it somewhere else:
// to the text that was being written, or to the trigger.
function useFocusReturn(
  isOpen: boolean,
  root: RefObject<HTMLElement | null>,
  panel: RefObject<HTMLElement | null>,
) {
  const opener = useRef<Element>(null)
  const wasOpen = useRef(false)
  // During the render: what opens takes the focus at once.
  if (isOpen !== wasOpen.current) {
    wasOpen.current = isOpen
    opener.current = isOpen ? focusedText() : null
  }
  // Not a layout effect: React puts the focus back where it was after their cleanup.
  useEffect(() => {
    const panelElement = panel.current
    const rootElement = root.current
    if (!isOpen || !panelElement || !rootElement) return
    const text = opener.current
    const trigger = () => rootElement.querySelector('button:not(:disabled), [tabindex]')
    rememberHeir(panelElement, () => (text?.isConnected ? text : trigger()), rootElement)
    let hadFocus = panelElement.contains(document.activeElement)
    const remember = () => {
      hadFocus = true
    }
    panelElement.addEventListener('focusin', remember)
    const stopKeeping = keepFocusIn(panelElement)
    return () => {
      stopKeeping()
      panelElement.removeEventListener('focusin', remember)
      const focused = document.activeElement
      const isElsewhere = focused && focused !== document.body && !panelElement.contains(focused)
      if (hadFocus && !isElsewhere) focusHeir(panelElement)
    }
  }, [isOpen, root, panel])
}

function useDismissal(isOpen: boolean, root: RefObject<HTMLElement | null>, close: () => void) {
  const { isTop, isCovered } = usePopoverEntry(isOpen)
  const onPress = useEffectEvent((event: PointerEvent) => {
    // A press on the trigger is the trigger's: its click toggles.
    const isInside = event.target instanceof Node && root.current?.contains(event.target)
    if (!isInside && !isInsideFloatingPopover(event.target) && !isCovered()) close()
  })
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.isComposing || !isTop()) return
    // What lies behind the popover comes after it, also when it has the focus.
    if (isInsideFloatingPopover(event.target) && isInsideEscOwner(event.target)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    close()
  })
  useEffect(() => {
    if (!isOpen) return
    const press = (event: PointerEvent) => onPress(event)
    const key = (event: KeyboardEvent) => onKey(event)
    document.addEventListener('pointerdown', press, true)
    document.addEventListener('keydown', key, true)
    return () => {
      document.removeEventListener('pointerdown', press, true)
      document.removeEventListener('keydown', key, true)
    }
  }, [isOpen])
}

function useGoingAlong(
  isOpen: boolean,
  root: RefObject<HTMLElement | null>,
  panel: RefObject<HTMLElement | null>,
  close: () => void,
) {
  const onHidden = useEffectEvent(({ target }: Event) => {
    if (!(target instanceof Node) || !target.contains(root.current)) return
    // Its field takes over what was typed, and whatever comes to the front can have the keyboard.
    const focused = document.activeElement
    if (focused instanceof HTMLElement && panel.current?.contains(focused)) focused.blur()
    close()
  })
  useEffect(() => {
    if (!isOpen) return
    const hide = (event: Event) => onHidden(event)
    document.addEventListener(OUT_OF_SIGHT, hide)
    return () => document.removeEventListener(OUT_OF_SIGHT, hide)
  }, [isOpen])
}

// The last one: a choice can stand below that of its group.
function chosenRow(panel: HTMLElement): HTMLElement | undefined {
  const rows = `button.${MENU_SELECTED_CLASS}, [role=menuitemradio][aria-checked=true]`
  return [...panel.querySelectorAll<HTMLElement>(rows)].at(-1)
}

// A long list opens where its choice is.
function showChosenRow(panel: HTMLElement): void {
  const row = chosenRow(panel)
  let list = row?.parentElement
  while (list && list !== panel && list.scrollHeight <= list.clientHeight) list = list.parentElement
  if (!row || !list) return
  const fromTop = row.getBoundingClientRect().top - list.getBoundingClientRect().top
  list.scrollTop += fromTop - (list.clientHeight - row.offsetHeight) / 2
}

// Whoever opens it while he writes has the keyboard still in his text. An arrow leads from there into the
// panel if it is the next thing that he does.
function useArrowsFromText(isOpen: boolean, panel: RefObject<HTMLElement | null>) {
  useEffect(() => {
    if (!isOpen) return
    const next = new AbortController()
    const options = { capture: true, signal: next.signal }
    const key = (event: KeyboardEvent) => {
      next.abort()
      const isPlain = !event.shiftKey && !event.ctrlKey && !event.metaKey && !event.altKey
      const leadsIn = isPlain && (event.key === 'ArrowDown' || event.key === 'ArrowUp')
      const text = focusedText()
      const first = leadsIn && text && !panel.current?.contains(text) && firstChoice(panel.current)
      if (!first) return
      event.preventDefault()
      event.stopImmediatePropagation()
      first.focus()
    }
    document.addEventListener('keydown', key, options)
    document.addEventListener('pointerdown', () => next.abort(), options)
    return () => next.abort()
  }, [isOpen, panel])
}

function firstChoice(panel: HTMLElement | null): HTMLElement | null | undefined {
  return panel && (chosenRow(panel) ?? focusableIn(panel)[0])
}

// The panel lies at the end of the page, far from its trigger in the order of Tab.
function enterPanel(event: ReactKeyboardEvent, panel: HTMLElement | null) {
  const isOnTrigger = event.currentTarget.contains(event.target as Element) // keys go to elements
  const leadsIn = event.key === 'ArrowDown' || (event.key === 'Tab' && !event.shiftKey)
  if (!leadsIn || event.defaultPrevented || !isOnTrigger) return
  const first = firstChoice(panel)
  if (!first) return
  event.preventDefault()
  first.focus()
}

// For menus whose rows have no keys of their own. Buttons that lie side by side are rows too.
function moveAlongRows(event: ReactKeyboardEvent, panel: HTMLElement | null) {
  if (event.defaultPrevented || !panel) return
  const rows = reachedIn(panel).filter(control => control.matches('button, [type=checkbox]'))
  const target = event.target as HTMLElement // keys go to elements
  const place = rows.indexOf(target)
  // The menu itself has the keyboard once a name in it was changed.
  const leads = place >= 0 || target.matches('[role=menu]')
  const moved = leads ? moveActiveIndex(place, event.key, rows.length) : undefined
  if (moved === undefined) return
  event.preventDefault()
  rows[moved]?.focus()
}

// The browser moves the focus inside the panel; past its ends it goes round.
export function cycleFocus(event: ReactKeyboardEvent, panel: HTMLElement | null) {
  const target = event.target as Element // keys go to elements
  if (event.key !== 'Tab' || event.defaultPrevented || !panel?.contains(target)) return
  const elements = focusableIn(panel)
  const onward = event.shiftKey
    ? Node.DOCUMENT_POSITION_PRECEDING
    : Node.DOCUMENT_POSITION_FOLLOWING
  if (elements.some(element => target.compareDocumentPosition(element) & onward)) return
  const next = event.shiftKey ? elements.at(-1) : elements[0]
  if (!next) return
  event.preventDefault()
  next.focus()
}
