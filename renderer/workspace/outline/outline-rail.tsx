/*
 * Draws a page's headings as a column of marks at the edge and, beside it, as a list in a panel.
 * The panel shows while the host's `open` or the local hover state holds, so closing has to reset
 * both. Clicks on a mark or a row end in the host's `onJump`, with an index into `entries`;
 * nothing here scrolls the page itself. The measured height of the root decides through `fitMarks`
 * which marks are drawn and how tall they are, and a click is turned back into a mark with that
 * same step.
 */
import { Link } from 'lucide-react'
import {
  type KeyboardEvent,
  type PointerEvent,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import { hotkeyLabel } from '../../shell'
import {
  cn,
  FLOATING_CLASS,
  FLOATING_POPOVER_ATTR,
  ICON_SM,
  isAnyModalOpen,
  isInsideFloatingPopover,
  Kbd,
  MENU_ITEM_CLASS,
  MENU_SELECTED_CLASS,
  PointMenu,
  SectionLabel,
  setDomTip,
  useT,
} from '../../ui'
import { hasOutline } from './outline-panes'
import './outline.css'

/**
 * `target` is also the React key of the rows, so no two entries of one list may share it.
 */
export interface OutlineRailEntry {
  level: number
  text: string
  // For the host alone.
  target: number
}

interface OutlineRailProps {
  // The same list as long as nothing in it changes.
  entries: readonly OutlineRailEntry[]
  // The section in view; -1: none.
  activeIndex: number
  /**
   * Held by the host. The panel can show without it, while the pointer hovers.
   */
  open: boolean
  onOpenChange(open: boolean): void
  /**
   * The index counts in `entries`, also for a mark, though some marks can be left out.
   */
  onJump(index: number): void
  // Too narrow for the marks; the panel can still be opened.
  railHidden?: boolean
  /**
   * Without it the rows have no link button, and no menu is drawn.
   */
  onCopyLink?(index: number): void
}

/**
 * Applies to coming and to leaving, so a pointer that strays out for a moment doesn't lose the
 * panel.
 */
const HOVER_DELAY_MS = 300
const MARK_STEP_PX = 12
const MARK_STEP_COMPACT_PX = 6
/**
 * Taken off the height twice, for the top and the bottom.
 */
const RAIL_PAD_PX = 16

// The page's headings as marks at its edge, and as a list when one comes near.
export function OutlineRail(props: OutlineRailProps) {
  const { entries, activeIndex, open, onOpenChange, onJump, railHidden = false } = props
  const t = useT()
  const root = useRef<HTMLDivElement>(null)
  const stack = useRef<HTMLDivElement>(null)
  // One timer for both directions: starting to leave cancels a pending arrival, and the other way
  // round.
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const pressedBy = useRef('mouse')
  const [isHovered, setIsHovered] = useState(false)
  const [height, setHeight] = useState(0)
  const isShown = open || isHovered

  useEffect(() => () => clearTimeout(timer.current), [])
  useLayoutEffect(() => {
    if (!root.current || railHidden) return
    // The observer reports once as soon as it starts, which gives the first height. Until then it
    // is 0, which `fitMarks` takes as room for everything.
    const observer = new ResizeObserver(() => setHeight(root.current?.clientHeight ?? 0))
    observer.observe(root.current)
    return () => observer.disconnect()
  }, [railHidden])

  // The pending timer goes too, or a hover that began just before would open the panel again.
  function close() {
    clearTimeout(timer.current)
    setIsHovered(false)
    onOpenChange(false)
  }

  // Without a dependency list the listeners are renewed after each render, so they see the current
  // `open` and `onOpenChange`.
  useEffect(() => {
    if (!isShown) return
    const onKey = (event: globalThis.KeyboardEvent) => {
      // With a modal open, Escape belongs to that.
      if (event.key !== 'Escape' || isAnyModalOpen()) return
      event.preventDefault()
      // Caught on the way down from the document, the key doesn't reach the elements below, such
      // as an editor with its own use for Escape.
      event.stopPropagation()
      close()
    }
    const onPress = ({ target }: globalThis.PointerEvent) => {
      // The menu of a row is drawn under the body, outside the root, so `contains` alone would
      // take a press in it for one outside.
      const isInside = root.current?.contains(target as Node) || isInsideFloatingPopover(target)
      if (open && !isInside && !isAnyModalOpen()) close()
    }
    document.addEventListener('keydown', onKey, true)
    document.addEventListener('pointerdown', onPress, true)
    return () => {
      document.removeEventListener('keydown', onKey, true)
      document.removeEventListener('pointerdown', onPress, true)
    }
  })

  // This return must stay below the hooks, which React needs in the same order at each render. A
  // hidden rail still draws its root while the panel is shown.
  if (!hasOutline(entries.length) || (railHidden && !isShown)) return null
  const { marks, step } = fitMarks(entries, height)

  const hoverSoon = (next: boolean) => {
    clearTimeout(timer.current)
    // Coming back within the delay only cancels the pending change, as the state is already the
    // wanted one.
    if (next !== isHovered) timer.current = setTimeout(() => setIsHovered(next), HOVER_DELAY_MS)
  }
  const onEnter = ({ pointerType, buttons }: PointerEvent) => {
    // A pointer with a button down is in the middle of a drag, and touch has no hover.
    if (pointerType === 'mouse' && buttons === 0) hoverSoon(true)
  }

  return (
    <div
      ref={root}
      className="pointer-events-none absolute inset-y-0 right-2 z-10 w-5"
      onPointerEnter={onEnter}
      onPointerLeave={() => hoverSoon(false)}
    >
      {!railHidden && (
        <button
          type="button"
          aria-label={t('outline.title')}
          aria-expanded={isShown}
          className="outline-rail"
          onPointerDown={event => {
            pressedBy.current = event.pointerType
          }}
          onClick={event => {
            const top = stack.current?.getBoundingClientRect().top ?? 0
            // With a step of 12, a click 30 px below the top gives 2, the third mark. Its value is
            // the heading's index, which is higher than 2 if a deep heading before it was left
            // out.
            const mark = marks[Math.floor((event.clientY - top) / step)]
            clearTimeout(timer.current)
            // A click made by a key carries clientY 0, as a rule above the marks, and so toggles
            // the panel like a touch does.
            if (pressedBy.current !== 'touch' && event.clientY >= top && mark !== undefined) {
              onJump(mark)
            } else {
              // From here on `open` alone decides, so that a second click really closes.
              setIsHovered(false)
              onOpenChange(!open)
            }
          }}
        >
          <div ref={stack}>
            {marks.map(index => (
              <div
                key={index}
                style={{ height: step }}
                data-level={Math.min(3, entries[index]?.level ?? 1)}
                data-active={index === activeIndex || undefined}
                className="outline-rail-mark"
              />
            ))}
          </div>
        </button>
      )}
      {isShown && (
        <OutlinePanel
          {...props}
          onJump={index => {
            close()
            onJump(index)
          }}
        />
      )}
    </div>
  )
}

function OutlinePanel({ entries, activeIndex, open, onJump, onCopyLink }: OutlineRailProps) {
  const t = useT()
  const list = useRef<HTMLDivElement>(null)
  const [focused, setFocused] = useState(Math.max(0, activeIndex))
  // Lets the effect that scrolls read the latest section without depending on it. As a dependency
  // it would scroll and take the focus again at each new section.
  const reading = useRef(activeIndex)
  const [menu, setMenu] = useState<{ index: number; x: number; y: number } | null>(null)

  // A label that doesn't fit is told by its tip.
  useLayoutEffect(() => {
    // Layout effects run in the order written, so the next one finds this value already set.
    reading.current = activeIndex
    for (const row of rowsOf(list.current)) {
      const label = row.querySelector<HTMLElement>('[data-label]')
      const isCut = label && label.scrollWidth > label.clientWidth
      if (label) setDomTip(label, isCut ? (label.textContent ?? '') : '')
    }
  })
  // The cleanup of a layout effect runs before React removes the rows, so the focus can still be
  // found in them.
  useLayoutEffect(() => {
    const rows = list.current
    const row = rowsOf(rows)[Math.max(0, reading.current)]
    row?.scrollIntoView({ block: 'nearest' })
    if (!open) return
    // An outline opened by a key takes the keys, and afterwards they are where they were.
    const before = document.activeElement
    row?.focus()
    return () => {
      // If the focus has moved out of the list meanwhile, say through a jump, it stays there.
      if (!(rows?.contains(document.activeElement) && before instanceof HTMLElement)) return
      // React would still give it back to the row, when that stays.
      queueMicrotask(() => before.focus({ preventScroll: true }))
    }
  }, [open])

  // Moves the focus only; `onFocus` of the row then updates `focused`. It stops at the ends: of
  // five rows, ArrowDown on index 4 stays at 4. Other keys pass through.
  const onKeyDown = (event: KeyboardEvent) => {
    const last = entries.length - 1
    const aims: Record<string, number> = {
      ArrowDown: Math.min(last, focused + 1),
      ArrowUp: Math.max(0, focused - 1),
      Home: 0,
      End: last,
    }
    const next = aims[event.key]
    if (next === undefined) return
    event.preventDefault()
    rowsOf(list.current)[next]?.focus()
  }

  return (
    <nav
      aria-label={t('outline.title')}
      {...{ [FLOATING_POPOVER_ATTR]: '' }}
      className={cn(
        FLOATING_CLASS,
        'pointer-events-auto absolute top-1/2 right-full flex max-h-[70%] w-64 -translate-y-1/2 flex-col p-1 text-chrome-sm',
      )}
    >
      <div className="flex items-center justify-between px-2 py-1">
        <SectionLabel density="menu">{t('outline.panelTitle')}</SectionLabel>
        <Kbd>{hotkeyLabel('hotkeys.global.outline')}</Kbd>
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys of the rows in it */}
      <div ref={list} className="min-h-0 overflow-y-auto" onKeyDown={onKeyDown}>
        {entries.map((entry, index) => (
          // biome-ignore lint/a11y/noStaticElementInteractions: the button in it does the same
          <div
            key={entry.target}
            className="group relative"
            onContextMenu={event => {
              event.preventDefault()
              setMenu({ index, x: event.clientX, y: event.clientY })
            }}
          >
            <button
              type="button"
              data-row=""
              tabIndex={index === focused ? 0 : -1}
              aria-current={index === activeIndex}
              style={{ paddingLeft: 8 + 12 * (Math.min(3, entry.level) - 1) }}
              className={cn(
                MENU_ITEM_CLASS,
                'w-full',
                onCopyLink && 'pr-7',
                index === activeIndex && MENU_SELECTED_CLASS,
              )}
              onFocus={() => setFocused(index)}
              onClick={() => onJump(index)}
            >
              <span data-label="" className="truncate">
                {entry.text}
              </span>
            </button>
            {onCopyLink && (
              <button
                type="button"
                tabIndex={-1}
                aria-label={t('outline.copyHeadingLink')}
                data-tip={t('outline.copyHeadingLink')}
                className="absolute inset-y-0 right-1 grid w-6 place-items-center text-subtle opacity-0 hover:text-fg focus-visible:opacity-100 group-hover:opacity-100"
                onClick={() => onCopyLink(index)}
              >
                <Link size={ICON_SM} />
              </button>
            )}
          </div>
        ))}
      </div>
      {menu &&
        onCopyLink &&
        createPortal(
          <div className="contents" {...{ [FLOATING_POPOVER_ATTR]: '' }}>
            <PointMenu anchor={menu} layers={[1000, 1000]} onClose={() => setMenu(null)}>
              <button
                type="button"
                role="menuitem"
                className={MENU_ITEM_CLASS}
                onClick={() => {
                  onCopyLink(menu.index)
                  setMenu(null)
                }}
              >
                {t('outline.copyHeadingLink')}
              </button>
            </PointMenu>
          </div>,
          document.body,
        )}
    </nav>
  )
}

/**
 * In document order with one `data-row` per entry, so a position here equals the index in
 * `entries`.
 */
function rowsOf(list: HTMLElement | null): HTMLElement[] {
  return [...(list?.querySelectorAll<HTMLElement>('[data-row]') ?? [])]
}

// When not all fit, the deep ones go first.
function fitMarks(entries: readonly OutlineRailEntry[], height: number) {
  // A height of 300 leaves 268: 22 marks at 12 px, or 44 at 6 px.
  const room = Math.max(0, height - 2 * RAIL_PAD_PX)
  const all = entries.map((_, index) => index)
  // No room means not measured yet, or too low for the padding; then everything counts as fitting.
  const fits = (marks: readonly number[], step: number) => room === 0 || marks.length * step <= room
  if (fits(all, MARK_STEP_PX)) return { marks: all, step: MARK_STEP_PX }
  if (fits(all, MARK_STEP_COMPACT_PX)) return { marks: all, step: MARK_STEP_COMPACT_PX }
  // The indices keep their gaps: levels 1, 2, 3, 2 give 0, 1, 3. If all headings are deeper than 2
  // no mark is left, and a click on the rail toggles the panel.
  const marks = all.filter(index => (entries[index]?.level ?? 1) <= 2)
  return { marks, step: fits(marks, MARK_STEP_PX) ? MARK_STEP_PX : MARK_STEP_COMPACT_PX }
}
