/*
 * Shows a floating panel that edits the filter of one table column and reports each change at once
 * as a needle string. The needle is parsed into an operator and values when the panel opens; from
 * then on the panel's own state leads, and every edit builds a new needle from it. The operator
 * decides between a checklist, a number field and a text field. The panel is first drawn hidden,
 * then measured and placed, and only then given the focus. A press outside or Escape closes it,
 * with nothing left to save.
 */
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import type { MessageKey } from '../../../../shared/messages'
import { foldCase } from '../../../../shared/text/fold-letters'
import { holdsSought } from '../../../../shared/text/parted-thousands'
import {
  type AnchorRect,
  Button,
  Checkbox,
  cn,
  computePopoverPositionFromRect,
  cycleFocus,
  FLOATING_CLASS,
  FLOATING_POPOVER_ATTR,
  Input,
  isInsideFloatingPopover,
  MENU_NOTE_CLASS,
  type PanelPosition,
  Select,
  usePopoverEntry,
  useT,
} from '../../../ui'
import {
  buildFilterNeedle,
  type FilterOp,
  isNumericOp,
  parseFilterNeedle,
} from '../contents/filters'

// A column with more values has a field to look for one.
const VALUE_SEARCH_THRESHOLD = 8

/**
 * The order here is the order in the list.
 */
const OPERATORS: readonly { value: FilterOp; label: MessageKey }[] = [
  { value: 'contains', label: 'tableFilter.opContains' },
  { value: 'ncontains', label: 'tableFilter.opNotContains' },
  { value: 'eq', label: 'tableFilter.opEqAny' },
  { value: 'neq', label: 'tableFilter.opNeq' },
  { value: 'gt', label: 'tableFilter.opGt' },
  { value: 'gte', label: 'tableFilter.opGte' },
  { value: 'lt', label: 'tableFilter.opLt' },
  { value: 'lte', label: 'tableFilter.opLte' },
]

/**
 * Operators of one family share their input, so going from `gt` to `lte` keeps the number.
 */
type Family = 'checklist' | 'number' | 'text'

function familyOf(op: FilterOp): Family {
  if (op === 'eq' || op === 'neq') return 'checklist'
  return isNumericOp(op) ? 'number' : 'text'
}

interface FilterPopoverProps {
  anchor: AnchorRect
  /**
   * The needle in force, read only when the panel mounts: a later change of this prop doesn't
   * reach the fields.
   */
  current: string
  // What the column held when the panel opened.
  values: readonly string[]
  /**
   * An empty string is what a reset sends.
   */
  onApply(needle: string): void
  onClose(): void
}

// The filter of one column. Every change holds at once.
export function NoteTableFilterPopover(props: FilterPopoverProps) {
  const { anchor, current, values, onApply, onClose } = props
  const t = useT()
  const [op, setOp] = useState(() => parseFilterNeedle(current).op)
  // Each kind of input keeps what it was given while another one is used.
  const [inputs, setInputs] = useState<Record<Family, readonly string[]>>(() => {
    const parsed = parseFilterNeedle(current)
    // The computed key comes last and replaces one of the empty lists: an operator `gt` with the
    // value 5 gives `number: ['5']` and leaves the other two empty.
    return { checklist: [], number: [], text: [], [familyOf(parsed.op)]: parsed.values }
  })
  const family = familyOf(op)
  const entered = inputs[family]

  // The needle is built from `next`, because the state set just above is not readable until the
  // next render.
  const enter = (next: readonly string[]) => {
    setInputs({ ...inputs, [family]: next })
    onApply(buildFilterNeedle(op, next))
  }
  // The values are those of the new operator's family, not of the one on screen. Going from
  // `contains` to `eq` applies what was ticked before, perhaps nothing, and going back applies the
  // typed text again.
  const chooseOp = (next: FilterOp) => {
    setOp(next)
    onApply(buildFilterNeedle(next, inputs[familyOf(next)]))
  }
  // All three families are emptied, else a later change of operator would bring an old value back
  // into force. The operator itself stays.
  const reset = () => {
    setInputs({ checklist: [], number: [], text: [] })
    onApply('')
    // Its button goes.
    takeFocus()
  }

  const panel = useRef<HTMLDivElement>(null)
  const position = usePlace(panel, anchor, family)
  useLeaving(onClose)
  // Short lists of values have none.
  const field = useRef<HTMLInputElement>(null)
  // With no search or text field on screen, the first button in the panel takes the focus, which
  // keeps the keyboard inside.
  const takeFocus = () => (field.current ?? panel.current?.querySelector('button'))?.focus()
  // Not before it is placed: what is hidden takes no focus, and what one types would go into
  // the page.
  const isPlaced = position !== null
  // biome-ignore lint/correctness/useExhaustiveDependencies: a value follows each choice
  useLayoutEffect(() => {
    // Runs again when the position arrives, and after each choice of operator, by which time the
    // new family's field is mounted.
    if (isPlaced) takeFocus()
  }, [isPlaced, op])

  // React events bubble from a portal to the parents in the component tree, not just in the page,
  // so a mouse press is stopped at the panel.
  return createPortal(
    <div
      ref={panel}
      role="dialog"
      aria-label={t('tableFilter.dialogAria')}
      {...{ [FLOATING_POPOVER_ATTR]: '' }}
      className={cn(FLOATING_CLASS, 'zelkora-menu-in fixed z-1000 flex w-64 flex-col gap-2 p-2')}
      style={position ?? { top: -9999, left: -9999, visibility: 'hidden' }}
      onMouseDown={event => event.stopPropagation()}
      onKeyDown={event => cycleFocus(event, panel.current)}
    >
      <Select
        variant="subtle"
        inputSize="sm"
        ariaLabel={t('tableFilter.opAria')}
        value={op}
        onChange={chooseOp}
        options={OPERATORS.map(({ value, label }) => ({ value, label: t(label) }))}
      />
      {family === 'checklist' ? (
        <ValueList searchRef={field} values={values} chosen={entered} onChange={enter} />
      ) : (
        <Input
          key={family}
          ref={field}
          variant="subtle"
          inputSize="sm"
          inputMode={family === 'number' ? 'decimal' : 'text'}
          aria-label={t('tableFilter.valueAria')}
          placeholder={t(
            family === 'number' ? 'tableFilter.numberPlaceholder' : 'tableFilter.valuePlaceholder',
          )}
          value={entered[0] ?? ''}
          onChange={event => enter([event.target.value])}
        />
      )}
      {entered.some(value => value.trim() !== '') && (
        <Button size="sm" variant="outline" className="w-full justify-center" onClick={reset}>
          {t('tableFilter.reset')}
        </Button>
      )}
    </div>,
    document.body,
  )
}

interface ValueListProps {
  searchRef: React.RefObject<HTMLInputElement | null>
  values: readonly string[]
  chosen: readonly string[]
  onChange(chosen: readonly string[]): void
}

function ValueList({ searchRef, values, chosen, onChange }: ValueListProps) {
  const t = useT()
  const [query, setQuery] = useState('')
  // Query and values are folded alike, so case makes no difference. The values themselves are
  // shown and reported as they were.
  const wanted = foldCase(query.trim())
  const shown = values.filter(value => holdsSought(foldCase(value), wanted))
  // Works on all that is chosen and not on what the search shows, so ticked values that the search
  // hides stay ticked. With a and b chosen, a press on a leaves b, and a press on c adds it at the
  // end.
  const toggle = (value: string) =>
    onChange(chosen.includes(value) ? chosen.filter(each => each !== value) : [...chosen, value])
  return (
    <>
      {values.length > VALUE_SEARCH_THRESHOLD && (
        <Input
          ref={searchRef}
          variant="subtle"
          inputSize="sm"
          aria-label={t('tableFilter.valueSearchAria')}
          placeholder={t('tableFilter.valueSearchPlaceholder')}
          value={query}
          onChange={event => setQuery(event.target.value)}
        />
      )}
      {shown.length === 0 ? (
        <p className={cn(MENU_NOTE_CLASS, 'px-2 py-1')}>
          {t(values.length === 0 ? 'tableFilter.noValues' : 'tableFilter.nothingFound')}
        </p>
      ) : (
        <div className="max-h-56 overflow-y-auto">
          {shown.map(value => (
            // biome-ignore lint/a11y/noLabelWithoutControl: the box is inside
            <label key={value} className="menu-item">
              <Checkbox checked={chosen.includes(value)} onChange={() => toggle(value)} />
              <span className="truncate">{value}</span>
            </label>
          ))}
        </div>
      )}
    </>
  )
}

// The popover's height depends on the kind of input.
function usePlace(
  panel: React.RefObject<HTMLElement | null>,
  anchor: AnchorRect,
  family: Family,
): PanelPosition | null {
  // Null until the first measurement, which the panel takes as the sign to stay hidden.
  const [position, setPosition] = useState<PanelPosition | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useLayoutEffect(() => {
    // A layout effect measures the panel once it is in the page and sets the position before the
    // browser paints, so no frame shows it in the wrong place.
    if (panel.current) setPosition(computePopoverPositionFromRect(anchor, panel.current))
  }, [panel, anchor, family])
  return position
}

function useLeaving(onClose: () => void): void {
  const { isTop } = usePopoverEntry(true)
  // Effect events see the `onClose` of the latest render, which lets the listeners below be added
  // once and stay for the life of the panel.
  const onPress = useEffectEvent((event: PointerEvent) => {
    // A press in another floating popover doesn't count as leaving, even though it lies outside
    // this panel.
    if (!isInsideFloatingPopover(event.target)) onClose()
  })
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    // An open list of the panel closes first.
    if (event.key !== 'Escape' || event.isComposing || !isTop()) return
    event.preventDefault()
    // Other listeners that come later would otherwise act on the same Escape and close more than
    // this panel.
    event.stopImmediatePropagation()
    onClose()
  })
  useEffect(() => {
    const press = (event: PointerEvent) => onPress(event)
    const key = (event: KeyboardEvent) => onKey(event)
    // In the capture phase these run before handlers inside the page, so a stopped event there
    // can't keep the panel open.
    document.addEventListener('pointerdown', press, true)
    document.addEventListener('keydown', key, true)
    return () => {
      // The capture flag has to match the one used for adding, or the listener would stay.
      document.removeEventListener('pointerdown', press, true)
      document.removeEventListener('keydown', key, true)
    }
  }, [])
}
