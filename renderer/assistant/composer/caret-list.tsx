/*
 * Draws the suggestions for what is typed at the caret as a floating list in the document's body.
 * The parent holds the state: it passes the suggestions and the active index, and hears of
 * hovering and picking through callbacks. The first suggestion's kind sets the size and the label
 * of the whole list, while each row is drawn by its own kind. The place is measured from the
 * rendered list and the field, then worked out by caretCoords and placeAtCaret.
 */
import {
  Eraser,
  Lock,
  type LucideIcon,
  Search,
  SlidersHorizontal,
  Sparkles,
  Zap,
} from 'lucide-react'
import { type CSSProperties, type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { PAGE_ICON, TYPE_ICONS } from '../../items'
import {
  CutText,
  cn,
  FLOATING_CLASS,
  FLOATING_POPOVER_ATTR,
  ICON_SM,
  MENU_HINT_CLASS,
  MENU_ITEM_CLASS,
  MENU_SELECTED_CLASS,
  MenuSeparator,
  useLocaleTag,
  useT,
} from '../../ui'
import { commandWord, isDeterministic, type SlashCommand } from '../commands/slash-commands'
import { caretCoords, placeAtCaret } from './caret-coords'
import type { Suggestion } from './suggestions'

/**
 * The Record type makes a new command kind without an icon a type error.
 */
const KIND_ICON: Record<SlashCommand['kind'], LucideIcon> = {
  'create-note': TYPE_ICONS.note,
  'create-task': TYPE_ICONS.task,
  search: Search,
  clear: Eraser,
  mode: SlidersHorizontal,
  prompt: Sparkles,
}

/**
 * In pixels. The height is an upper bound, which placeAtCaret lowers when the chosen side has less
 * room.
 */
const SIZE = {
  command: { minWidth: 300, maxHeight: 320 },
  item: { minWidth: 220, maxHeight: 288 },
}

interface CaretListProps {
  /**
   * Also the prefix of the row ids, "id-0" for the first, by which the field can name the active
   * row.
   */
  id: string
  field: RefObject<HTMLTextAreaElement | null>
  caret: number
  suggestions: readonly Suggestion[]
  activeIndex: number
  onHover(index: number): void
  onPick(suggestion: Suggestion): void
}

// Hangs on the caret. The field keeps the focus and the keys.
export function CaretList(props: CaretListProps) {
  const { activeIndex, caret, field, id, onHover, onPick, suggestions } = props
  const t = useT()
  const list = useRef<HTMLDivElement>(null)
  // An empty list has no first suggestion and is sized and labelled as one of items.
  const kind = suggestions[0]?.kind ?? 'item'
  const place = usePlaceAtCaret(field, caret, list, kind, suggestions)

  // With "nearest" the list scrolls only as far as needed, and not at all while the active row is
  // in full view.
  useLayoutEffect(() => {
    list.current
      ?.querySelector(`[data-place="${activeIndex}"]`)
      ?.scrollIntoView({ block: 'nearest' })
  }, [activeIndex])

  return createPortal(
    <div
      ref={list}
      id={id}
      role="listbox"
      aria-label={t(kind === 'command' ? 'slash.ariaLabel' : 'chat.mentionAria')}
      {...{ [FLOATING_POPOVER_ATTR]: '' }}
      className={cn(
        FLOATING_CLASS,
        'zelkora-menu-in fixed z-120 max-w-[calc(100vw-16px)] overflow-y-auto p-1',
      )}
      style={{ minWidth: SIZE[kind].minWidth, ...place }}
    >
      {suggestions.map((suggestion, index) => (
        <div key={keyOf(suggestion)}>
          {needsSeparator(suggestions, index) && <MenuSeparator />}
          {/* biome-ignore lint/a11y/useFocusableInteractive: the field names the active one */}
          <div
            role="option"
            id={`${id}-${index}`}
            data-place={index}
            aria-selected={index === activeIndex}
            className={cn(MENU_ITEM_CLASS, index === activeIndex && MENU_SELECTED_CLASS)}
            onMouseMove={() => index !== activeIndex && onHover(index)}
            onMouseDown={event => {
              // Pressing the mouse would take the focus from the field. That is prevented for
              // every button, but only the main one picks.
              event.preventDefault()
              if (event.button === 0) onPick(suggestion)
            }}
          >
            <Row suggestion={suggestion} />
          </div>
        </div>
      ))}
    </div>,
    document.body,
  )
}

function Row({ suggestion }: { suggestion: Suggestion }) {
  const t = useT()
  const locale = useLocaleTag()
  if (suggestion.kind === 'item') {
    const { locked, title } = suggestion.item
    const Icon = locked ? Lock : PAGE_ICON
    return (
      <>
        <Icon aria-hidden size={ICON_SM} />
        <CutText className="max-w-80">{title}</CutText>
      </>
    )
  }
  const { command } = suggestion
  const Icon = KIND_ICON[command.kind]
  return (
    <>
      <Icon aria-hidden size={ICON_SM} />
      <code className="text-fg">{commandWord(command, locale)}</code>
      <span>{t(command.descriptionKey)}</span>
      {isDeterministic(command) && (
        <span className={cn(MENU_HINT_CLASS, 'flex items-center gap-1')}>
          <Zap aria-hidden size={12} />
          {t('slash.noAi')}
        </span>
      )}
    </>
  )
}

// Between what runs here and what goes to the model.
function needsSeparator(suggestions: readonly Suggestion[], index: number): boolean {
  // Above the first row there is nothing, so it gets no line. With all commands listed in their
  // order, the one line falls between /режим and /поясни.
  const [above, row] = [suggestions[index - 1], suggestions[index]]
  return (
    above?.kind === 'command' &&
    row?.kind === 'command' &&
    isDeterministic(above.command) &&
    !isDeterministic(row.command)
  )
}

/**
 * Keyed by what the row shows and not by its index, so that a row keeps its element when the
 * suggestions above it drop out.
 */
function keyOf(suggestion: Suggestion): string {
  return suggestion.kind === 'item' ? suggestion.item.id : suggestion.command.trigger
}

// Measured before it is painted.
function usePlaceAtCaret(
  field: RefObject<HTMLTextAreaElement | null>,
  caret: number,
  list: RefObject<HTMLElement | null>,
  kind: Suggestion['kind'],
  suggestions: readonly Suggestion[],
): CSSProperties {
  // Hidden and not left out: a hidden list still has a layout, and its width is needed to place
  // it.
  const [place, setPlace] = useState<CSSProperties>({ visibility: 'hidden' })
  // biome-ignore lint/correctness/useExhaustiveDependencies: other rows have another width
  useLayoutEffect(() => {
    const follow = () => {
      if (!field.current || !list.current) return
      // The height is the limit for the kind and not what is drawn now. Otherwise a list already
      // shortened by its last placement would affect the next choice of side.
      const size = { width: list.current.offsetWidth, maxHeight: SIZE[kind].maxHeight }
      const view = { width: innerWidth, height: innerHeight }
      setPlace(placeAtCaret(caretCoords(field.current, caret), size, view))
    }
    // State set inside a layout effect is rendered again before the browser paints, so the list
    // isn't seen at a wrong place first.
    follow()
    window.addEventListener('resize', follow)
    return () => window.removeEventListener('resize', follow)
  }, [field, caret, list, kind, suggestions.length])
  return place
}
