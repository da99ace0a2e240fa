/*
 * Renders a choice as a button with the chosen label and a popover that holds the list of options.
 * The outer component keeps whether it is open and counts the openings; the count is the list's
 * key, so each opening mounts a new list whose active row starts at the current value. Keys and
 * pointer only move that active row. A pick hands the value to the parent, which owns it, and
 * closes the popover.
 */
import { Check, ChevronDown } from 'lucide-react'
import {
  type KeyboardEvent as ReactKeyboardEvent,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { cn } from './cn'
import { PANEL_AUTOFOCUS_ATTR } from './focus'
import { Popover } from './overlays/popover'
import type { PopoverAlign } from './overlays/popover-position'
import { ICON_SM, type InputVariants, inputVariants, MENU_CHECK_SIZE } from './recipes'
import { isTypeAheadKey, moveActiveIndex, typeAheadMatch } from './select-keys'
import { useT } from './texts/translate'

export interface SelectOption<Value extends string> {
  value: Value
  label: string
  description?: string
}

export interface SelectProps<Value extends string> extends InputVariants {
  value: Value
  /**
   * NoInfer lets the value alone decide the type. An option or handler that does not fit it is
   * then an error instead of widening the type.
   */
  onChange(value: NoInfer<Value>): void
  options: readonly SelectOption<NoInfer<Value>>[]
  disabled?: boolean
  title?: string
  ariaLabel?: string
  placeholder?: string
  className?: string
  contentClassName?: string
  align?: PopoverAlign
  // False lets the trigger take the width of its content.
  fullWidth?: boolean
  testId?: string
}

export function Select<Value extends string>({
  value,
  onChange,
  options,
  disabled = false,
  title,
  ariaLabel,
  placeholder,
  className,
  contentClassName,
  align,
  variant,
  inputSize,
  fullWidth = true,
  testId,
}: SelectProps<Value>) {
  const t = useT()
  // Prefix for the ids of the value and the options, so that several selects on a page do not
  // clash.
  const id = useId()
  const trigger = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(false)
  // Each opening starts a new list, also while the last one still fades.
  const [opening, setOpening] = useState({ count: 0, minWidth: 0 })
  // Undefined when the value is not among the options: the button then shows the placeholder and
  // no row is checked.
  const chosen = options.find(option => option.value === value)
  const listName = ariaLabel ?? placeholder ?? t('common.choice')

  function changeOpen(next: boolean) {
    // Measured at each opening, because the button's width may have changed since. Closing leaves
    // count and width alone, so a fading list is neither mounted anew nor resized.
    const minWidth = trigger.current?.offsetWidth ?? 0
    if (next) setOpening(({ count }) => ({ count: count + 1, minWidth }))
    setIsOpen(next)
  }

  return (
    <Popover
      label={listName}
      align={align}
      open={isOpen}
      onOpenChange={changeOpen}
      rootClassName={fullWidth ? 'w-full' : undefined}
      // A long list leaves the trigger in sight.
      contentClassName={cn('max-h-80', contentClassName)}
      contentStyle={{ minWidth: opening.minWidth }}
      trigger={
        <button
          ref={trigger}
          type="button"
          aria-haspopup="listbox"
          aria-label={ariaLabel}
          // The name alone would not tell what is chosen.
          aria-describedby={ariaLabel && `${id}-value`}
          title={title}
          disabled={disabled}
          data-testid={testId}
          className={cn(
            inputVariants({ variant, inputSize }),
            'flex items-center gap-1.5 text-left',
            !fullWidth && 'w-auto',
            className,
          )}
          onKeyDown={event => {
            // While open, another arrow key must not get through: it would raise the count and
            // throw away the list with its active row. Enter and Space need no case, since they
            // click a button by themselves.
            if (isOpen || (event.key !== 'ArrowDown' && event.key !== 'ArrowUp')) return
            event.preventDefault()
            changeOpen(true)
          }}
        >
          <span
            id={`${id}-value`}
            className={cn('min-w-0 flex-1 truncate', !chosen && 'text-subtle')}
          >
            {chosen?.label ?? placeholder}
          </span>
          <ChevronDown aria-hidden size={ICON_SM} className="-mr-0.5 text-subtle" />
        </button>
      }
    >
      <OptionList
        key={opening.count}
        id={id}
        name={listName}
        options={options}
        chosenIndex={chosen ? options.indexOf(chosen) : -1}
        testId={testId && `${testId}-listbox`}
        onPick={picked => {
          // Also runs when the chosen option is picked again, so the parent may receive the value
          // it already has.
          onChange(picked)
          setIsOpen(false)
        }}
        onClose={() => setIsOpen(false)}
      />
    </Popover>
  )
}

interface OptionListProps<Value extends string> {
  id: string
  name: string
  options: readonly SelectOption<Value>[]
  chosenIndex: number
  testId?: string
  onPick(value: Value): void
  onClose(): void
}

function OptionList<Value extends string>({
  id,
  name,
  options,
  chosenIndex,
  testId,
  onPick,
  onClose,
}: OptionListProps<Value>) {
  const list = useRef<HTMLDivElement>(null)
  // With nothing chosen, -1 becomes 0 and the first row is active, though not checked. This start
  // value is read only on mounting, which is why each opening needs a new key. In an empty list 0
  // points at no option, so every use of options[activeIndex] allows for undefined.
  const [activeIndex, setActiveIndex] = useState(Math.max(chosenIndex, 0))
  const findByTyping = useTypeAhead()

  useLayoutEffect(() => {
    // Relies on the options being the only children of the list: a heading or separator among them
    // would shift the index. As a layout effect it runs before painting, so a long list appears
    // already scrolled to the chosen row.
    list.current?.children[activeIndex]?.scrollIntoView({ block: 'nearest' })
  }, [activeIndex])

  function onKeyDown(event: ReactKeyboardEvent) {
    const moved = moveActiveIndex(activeIndex, event.key, options.length)
    if (moved !== undefined) {
      event.preventDefault()
      setActiveIndex(moved)
    } else if (event.key === 'Enter' || event.key === ' ') {
      // Keeps Space from scrolling the list and either key from also clicking a button that has
      // the focus.
      event.preventDefault()
      const active = options[activeIndex]
      if (active) onPick(active.value)
    } else if (event.key === 'Tab') {
      // Tab closes without picking and does not move the focus on by itself.
      event.preventDefault()
      onClose()
    } else if (isTypeAheadKey(event)) {
      const found = findByTyping(
        event.key,
        options.map(option => option.label),
      )
      // Typing only moves the active row; Enter or Space must still pick it. Without a match the
      // row stays where it was.
      if (found >= 0) setActiveIndex(found)
    }
  }

  return (
    <div
      ref={list}
      role="listbox"
      aria-label={name}
      aria-activedescendant={options[activeIndex] && `${id}-${activeIndex}`}
      tabIndex={-1}
      {...{ [PANEL_AUTOFOCUS_ATTR]: '' }}
      data-testid={testId}
      className="outline-none"
      onKeyDown={onKeyDown}
    >
      {options.map((option, index) => (
        <button
          key={option.value}
          id={`${id}-${index}`}
          type="button"
          role="option"
          tabIndex={-1}
          aria-selected={index === chosenIndex}
          data-active={index === activeIndex}
          className="option"
          // Not on entering: a list that scrolls under a resting pointer moves nothing.
          onPointerMove={() => setActiveIndex(index)}
          onMouseDown={event => event.preventDefault()}
          onClick={() => onPick(option.value)}
        >
          <span className="min-w-0 flex-1">
            <span className="block truncate">{option.label}</span>
            {option.description && (
              <span className="block truncate text-chrome-xs text-subtle">
                {option.description}
              </span>
            )}
          </span>
          {index === chosenIndex && (
            <Check aria-hidden size={MENU_CHECK_SIZE} className="text-accent" />
          )}
        </button>
      ))}
    </div>
  )
}

// Letters typed in quick succession search together.
function useTypeAhead() {
  // Refs, because the letters are never drawn and must outlast the render that each move of the
  // active row causes.
  const buffer = useRef('')
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  // Closing may unmount the list while the timer still runs.
  useEffect(() => () => clearTimeout(timer.current), [])
  return (key: string, labels: readonly string[]): number => {
    // Every letter starts the pause anew, so a long word can be typed as long as no gap reaches
    // the limit.
    clearTimeout(timer.current)
    timer.current = setTimeout(() => {
      buffer.current = ''
    }, TYPE_AHEAD_MS)
    // "s" and then "a" in time search for "sa"; after the pause "a" searches alone. Letters that
    // match nothing stay in the buffer too, so a mistyped one blocks the search until the pause.
    buffer.current += key.toLowerCase()
    return typeAheadMatch(labels, buffer.current)
  }
}

/**
 * Milliseconds without a letter after which the search starts over.
 */
const TYPE_AHEAD_MS = 500
